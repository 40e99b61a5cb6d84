/*
 * Builds the security data of the home anew on each call, so a caller may change what it gets
 * without affecting later calls. Zones start from common defaults in newZone, and securityZones
 * overrides what differs. The devices and rooms must exist before the zones, because
 * describeDevice copies their names into the zone members, which therefore keep the names they
 * were built with. The log needs no zones: its times are counted back from the current time.
 */
import type {
  EmergencyContact,
  MemberDevice,
  SecurityLogEntry,
  SecuritySensor,
  SecurityZone,
} from '@/services/security/types'
import type { SentDevice, SentRoom } from './home'

/* The alarm zones of the home, the users' PINs, and the log of past alarms. */

const HOUR = 3_600_000

export interface Pins {
  security: string
  duress: string
}

/** The users' PINs, by user id. Users without a PIN can't arm or disarm. */
export const pinsOfHome = (): Map<string, Pins> =>
  new Map([
    ['anna', { security: '246810', duress: '246811' }],
    ['ana-maria', { security: '190533', duress: '190534' }],
  ])

/**
 * Returns the name and the room of a device, for the lists of a zone's sensors, outputs and panels.
 */
export function describeDevice(
  devices: SentDevice[],
  rooms: SentRoom[],
  deviceId: string,
): MemberDevice | null {
  const device = devices.find(({ id }) => id === deviceId)
  // A device without a room is still returned, with `room` undefined. Only an unknown device id
  // gives null.
  const room = rooms.find(({ id }) => id === device?.roomId)
  return device
    ? { deviceName: device.deviceName, room: room && { roomName: room.roomName } }
    : null
}

export function securityZones(devices: SentDevice[], rooms: SentRoom[]): SecurityZone[] {
  // The id depends on the device alone, so the same device listed twice, even in different zones,
  // would give two members with equal ids.
  const zoneMember = (deviceId: string) => ({
    id: `guard-${deviceId}`,
    deviceId,
    device: describeDevice(devices, rooms, deviceId),
  })
  const sensor = (
    deviceId: string,
    modeConfig: SecuritySensor['modeConfig'] = null,
    bypass = false,
  ): SecuritySensor => ({ ...zoneMember(deviceId), enabled: true, bypass, modeConfig })

  return [
    newZone('house', 'House', 'home', {
      autoArmEnabled: true,
      autoArmMode: 'ARMED_AWAY',
      autoArmOnLeave: true,
      autoArmSchedule: [{ cron: '30 23 * * *', mode: 'ARMED_NIGHT' }],
      sensors: [
        sensor('front-door-contact', {
          ARMED_AWAY: { armed: true, delay: 30 },
          ARMED_STAY: { armed: true, delay: 30 },
          ARMED_NIGHT: { armed: true },
        }),
        sensor('terrace-door'),
        sensor('hall-motion', { ARMED_STAY: { armed: false }, ARMED_NIGHT: { armed: false } }),
        sensor('nursery-window', null, true),
      ],
      outputs: [
        { ...zoneMember('hall-light'), autoShutoffSeconds: 300 },
        { ...zoneMember('path-lights'), autoShutoffSeconds: null },
      ],
      panels: [{ ...zoneMember('hall-panel'), enabled: true }],
      emergencyContacts: [
        contact('CALL', 'Sentinel Watch', '+386 1 555 01 20', 60),
        contact('SMS', 'Ana Maria', '+386 41 555 014', 0),
      ],
    }),
    newZone('garden', 'Garden', 'yard', {
      exitDelaySeconds: 10,
      sensors: [sensor('driveway-motion')],
      outputs: [{ ...zoneMember('terrace-lights'), autoShutoffSeconds: 120 }],
    }),
  ]
}

/**
 * The defaults come first and `extraFields` last, so the caller's fields win. The merge is
 * shallow: passing `sensors` replaces the whole list. A caller that passes `mode` must pass a
 * matching `runtime` too, since that is filled from the disarmed state.
 */
export function newZone(
  id: string,
  zoneName: string,
  icon: string,
  extraFields: Partial<SecurityZone> = {},
): SecurityZone {
  // This state is spread both into the zone and into its `runtime`, so the two start equal but are
  // separate objects.
  const state = {
    mode: 'DISARMED',
    pendingMode: null,
    alarmActive: false,
    alarmTriggeredAt: null,
  } as const
  return {
    id,
    zoneName,
    icon,
    alarmZoneDeviceId: null,
    ...state,
    exitDelaySeconds: 30,
    autoArmEnabled: false,
    autoArmMode: 'ARMED_AWAY',
    autoArmSchedule: [],
    autoArmOnLeave: false,
    autoDisarmOnArrive: false,
    sortOrder: 0,
    enabled: true,
    sensors: [],
    armedValues: [],
    outputs: [],
    panels: [],
    emergencyContacts: [],
    runtime: { ...state },
    ...extraFields,
  }
}

/**
 * The id keeps only the digits of the number, so "+1 23-4" gives `contact-1234`, and contacts need
 * different numbers. The zone is fixed to the house.
 */
const contact = (
  contactType: EmergencyContact['contactType'],
  contactName: string,
  phoneNumber: string,
  callDelaySeconds: number,
): EmergencyContact => ({
  id: `contact-${phoneNumber.replace(/\D/g, '')}`,
  zoneId: 'house',
  contactType,
  contactName,
  phoneNumber,
  apiEndpoint: null,
  autoCall: true,
  callDelaySeconds,
  enabled: true,
})

/** Sample log entries of the last two weeks, newest first. */
export function sampleAlarmLog(): SecurityLogEntry[] {
  const anna = { fullName: 'Anna Novak', username: 'anna' }
  const anaMaria = { fullName: 'Ana Maria Novak', username: 'ana-maria' }
  // The hours must ascend and stay below 24. Then the days don't overlap, and the log is newest
  // first without sorting.
  const dailyEvents: [
    hoursAgo: number,
    eventType: string,
    by?: typeof anna,
    deviceName?: string,
  ][] = [
    [2, 'DISARMED', anaMaria],
    [7, 'ARMED', anna],
    [9, 'AUTO_DISARM'],
    [16, 'AUTO_ARM'],
    [21, 'SENSOR_BYPASS', anna, 'Mia’s Window'],
  ]
  // Repeats the 5 events for 14 days, which gives 70 entries. The second event of the second day
  // lies 24 + 7 = 31 hours back and gets the id `past-6`.
  return Array.from({ length: 14 }, (_, days) => days * 24)
    .flatMap((hoursBefore) =>
      dailyEvents.map(([hours, ...rest]) => [hoursBefore + hours, ...rest] as const),
    )
    .map(([hoursAgo, eventType, triggeredByUser = null, deviceName], index) => ({
      id: `past-${index}`,
      eventType,
      triggeredByUser,
      sensor: deviceName ? { device: { deviceName } } : null,
      createdAt: new Date(Date.now() - hoursAgo * HOUR).toISOString(),
    }))
}
