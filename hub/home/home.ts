import type { Area, Device, DeviceValue, Integration, Room, Scene } from '@/devices/model/types'
import type { User } from '@/core/user'
import type { SceneAction, SceneExecution } from '@/automation/scenes/types'
import type { CameraWithSettings } from '@/cameras/settings/types'
import type { Routine } from '@/automation/routines/types'
import type {
  EnergyConfig,
  EnergySchedule,
  EnergySource,
  EnergyTariff,
} from '@/services/energy/types'
import type { SecurityZone } from '@/services/security/types'
import type { WaterZone } from '@/services/water/types'
import type { TouchPanel } from '@/panel/types'
import { sampleAuditLog } from '../administration/audit'
import { configOfHome, schedulesOfHome, sourcesOfHome, tariffsOfHome } from '../energy/records'
import type { Hub } from '../hub'
import { automations, withAutomations, type SentAutomation } from './automations'
import { createBehaviour } from './behaviour'
import { createBuses, type Buses } from './buses/buses'
import { cameras } from './cameras'
import { boards, type Board } from './dashboards'
import { classPlans, settingsOf, type ClassPlan } from './deviceClasses'
import { createDevices, createExtraDevices, timeOfDayAt, NOON } from './devices'
import { photosOfHome, type Photo } from './photos'
import { reusablePin, panels, type PanelPin } from './panels'
import { accounts, areas, integrations, rooms, scenes } from './initialRecords'
import { routinesOfHome } from './routines'
import { runSceneActions, sceneActions, sceneRuns } from './scenes'
import { securityZones } from './security'
import { irrigationOfHome, poolOfHome } from './water'

export interface HomeOptions {
  /**
   * Lets values change by themselves, as in a real home. Tests turn this off: their home always
   * begins as at noon, and only requests change it.
   */
  simulateActivity?: boolean
  /** Adds this many simple devices to the home, for performance measurements. */
  extraDevices?: number
  /** Gives the KNX wiring this many more group addresses. */
  extraAddresses?: number
  /** How many photos the gallery holds. */
  photos?: number
}

export interface Account extends User {
  username: string
  password: string
  preferences?: Record<string, unknown>
  phone?: string
  bio?: string
  createdAt?: string
  lastLogin?: string
}

/** A record as it is sent in JSON, with dates as text. */
type Sent<T> = { [K in keyof T]: NonNullable<T[K]> extends Date ? string : T[K] }

export type SentValue = Sent<DeviceValue>
/**
 * The hub sends a device's values as `values`, while the client's `Device` calls them
 * `deviceValues`.
 */
export type SentDevice = Omit<Sent<Device>, 'deviceValues'> & { values: SentValue[] }
export type SentRoom = Sent<Room>
export type SentArea = Sent<Area>
export type SentScene = Sent<Scene>
export type SentIntegration = Sent<Integration>

/** What has caused a change of a value, as shown in the value's history. */
export type Source = 'user' | 'automation' | 'scene' | 'api' | 'device'

export interface Change {
  timestamp: string
  before: unknown
  value: unknown
  source: Source
}

export interface Home {
  name: string
  hubId: string
  /** Version of the hub's software. */
  version: string
  users: Account[]
  /**
   * Pictures that users have uploaded, by user id. Null means that the user has deleted the
   * picture.
   */
  userPictures: Map<string, File | null>
  /** The picture of the home. Without `file`, `url` leads to a picture that comes with the hub. */
  picture: { url: string; file?: File } | null
  areas: SentArea[]
  rooms: SentRoom[]
  devices: SentDevice[]
  deviceClasses: ClassPlan[]
  buses: Buses
  scenes: SentScene[]
  /** The actions of each scene, by scene id. */
  sceneActions: Map<string, SceneAction[]>
  /** The past runs of each scene, by scene id, newest first. */
  sceneRuns: Map<string, SceneExecution[]>
  integrations: SentIntegration[]
  cameras: CameraWithSettings[]
  automations: SentAutomation[]
  routines: Routine[]
  securityZones: SecurityZone[]
  irrigationZones: WaterZone[]
  poolZones: WaterZone[]
  energyConfig: EnergyConfig
  energySources: EnergySource[]
  energyTariffs: EnergyTariff[]
  energySchedules: EnergySchedule[]
  dashboards: Board[]
  panels: TouchPanel[]
  /**
   * Returns the name of the zone that a user's phone is in. `presence.ts` provides this function.
   */
  zoneOf: (userId: string) => string | undefined
  /** PINs that pair a tablet as a wall panel. */
  panelPins: Map<string, PanelPin>
  photos: Photo[]
  /** What users did, newest first. */
  auditLog: ReturnType<typeof sampleAuditLog>
  /**
   * Changes since the hub was started, by value id, from which the history of a value is made.
   * Measured numbers aren't recorded here, because their history is calculated.
   */
  changes: Map<string, Change[]>
  /**
   * Changes a value and reports the change to all clients, as if the device had sent the new value.
   */
  setValue: (deviceId: string, valueKey: string, value: unknown, source?: Source) => void
  /**
   * Carries out a command of a user or scene. Its effects are reported as they happen, such as each
   * step of a moving shutter.
   */
  command: (deviceId: string, valueKey: string, value: unknown, source?: Source) => void
  /**
   * Runs a scene and reports the result to all clients. Returns false if one of its actions failed.
   */
  runScene: (scene: SentScene, triggerType?: string) => boolean
  start: (hub: Hub, simulateActivity: boolean) => void
}

const CHANGES_KEPT = 100

export function createHome({
  simulateActivity = true,
  extraDevices = 0,
  extraAddresses = 0,
  photos = 420,
}: HomeOptions): Home {
  let hub: Hub | undefined
  const homeAutomations = automations()
  const homeRooms = rooms()
  const homeIntegrations = integrations()
  const homeDevices = createDevices(simulateActivity ? timeOfDayAt(new Date()) : NOON)
  const buses = createBuses(homeIntegrations, homeDevices, homeRooms, extraAddresses)
  const devices = [
    ...homeDevices.map((device) => withAutomations(device, homeAutomations)),
    ...createExtraDevices(extraDevices, homeRooms),
  ]
  const deviceClasses = classPlans(devices)
  for (const device of devices) {
    const plan = deviceClasses.find(({ deviceClass }) => deviceClass.classId === device.deviceType)
    if (plan) device.settings = settingsOf(device, plan)
  }

  const home: Home = {
    name: 'Linden House',
    hubId: 'hub-linden-house',
    version: '4.2.0',
    users: accounts(),
    userPictures: new Map(),
    picture: { url: '/pictures/rooms/front-garden' },
    areas: areas(),
    rooms: homeRooms,
    devices,
    deviceClasses,
    buses,
    scenes: scenes(),
    sceneActions: sceneActions(),
    sceneRuns: sceneRuns(),
    integrations: homeIntegrations,
    cameras: cameras(),
    automations: homeAutomations,
    routines: routinesOfHome(devices),
    securityZones: securityZones(devices, homeRooms),
    irrigationZones: irrigationOfHome(),
    poolZones: poolOfHome(),
    energyConfig: configOfHome(),
    energySources: sourcesOfHome(),
    energyTariffs: tariffsOfHome(),
    energySchedules: schedulesOfHome(),
    dashboards: boards(),
    panels: panels(),
    zoneOf: () => undefined,
    panelPins: new Map([reusablePin()]),
    photos: photosOfHome(photos),
    auditLog: sampleAuditLog(),
    changes: new Map(),

    setValue(deviceId, valueKey, newValue, source = 'device') {
      const device = home.devices.find(({ id }) => id === deviceId)
      const value = device?.values.find((item) => item.valueKey === valueKey)
      if (!device || !value) return
      recordChange(home.changes, value, newValue, source)
      const previousValue = value.currentValue
      Object.assign(value, { currentValue: newValue, lastUpdated: new Date().toISOString() })
      hub?.faults.sendValueEvent(() => {
        const change = { deviceId, valueKey, value: newValue }
        hub?.emit('device_value_changed', change)
        hub?.emitTo(`device:${deviceId}`, 'value_changed', change)
      })
      behaviour.updatePower(device, value)
      hub?.internalEvents.emit('value', value, previousValue)
    },

    command(deviceId, valueKey, newValue, source = 'user') {
      hub?.internalEvents.emit('command', deviceId, valueKey, newValue)
      behaviour.command(deviceId, valueKey, newValue, source)
    },

    runScene(scene, triggerType) {
      const success = runSceneActions(home, scene, triggerType).executionStatus === 'success'
      hub?.emit('scene:execution:completed', {
        sceneId: scene.id,
        sceneName: scene.sceneName,
        success,
      })
      return success
    },

    start(running, simulateActivity) {
      hub = running
      behaviour.start(running, simulateActivity)
    },
  }
  const behaviour = createBehaviour(home)
  return home
}

/**
 * Stores a change for the history. All steps of a moving value, such as a closing shutter, count as
 * one change.
 */
function recordChange(all: Home['changes'], value: SentValue, newValue: unknown, source: Source) {
  if (value.loggingType !== 'Digital' && value.loggingType !== 'Setpoint') return
  if (value.currentValue === newValue) return
  const changes = all.get(value.id) ?? []
  const last = changes.at(-1)
  const isMoving = Date.now() - Date.parse(value.lastUpdated ?? '') < 1000
  if (last && typeof newValue === 'number' && isMoving) last.value = newValue
  else
    changes.push({
      timestamp: new Date().toISOString(),
      before: value.currentValue,
      value: newValue,
      source,
    })
  if (changes.length > CHANGES_KEPT) changes.shift()
  all.set(value.id, changes)
}
