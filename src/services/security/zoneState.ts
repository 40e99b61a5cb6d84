import type { ArmedMode, ArmMode, SecuritySensor, SecurityZone } from './types'

interface ModeLook {
  /** The mode's name on the button that arms, and in the editor's lists. */
  label: string
  /** The status of a zone that is in this mode. */
  status: string
  icon: string
  /** The mode's colour, as text and as a surface. */
  text: string
  fill: string
}

export const armedModes: Record<ArmedMode, ModeLook> = {
  ARMED_AWAY: {
    label: 'Away',
    status: 'Armed Away',
    icon: 'directions_walk',
    text: 'text-heat',
    fill: 'bg-heat text-on-accent',
  },
  ARMED_STAY: {
    label: 'Stay',
    status: 'Armed Stay',
    icon: 'home',
    text: 'text-info',
    fill: 'bg-info text-on-accent',
  },
  ARMED_NIGHT: {
    label: 'Night',
    status: 'Armed Night',
    icon: 'bedtime',
    text: 'text-violet',
    fill: 'bg-violet text-on-accent',
  },
}

/** In the order in which people read them. */
export const armedModeList = Object.entries(armedModes).map(([mode, look]) => ({
  mode: mode as ArmedMode,
  ...look,
}))

export const isArmedMode = (mode: unknown): mode is ArmedMode =>
  Object.hasOwn(armedModes, String(mode))

/** The mode a zone is in at this moment. */
export const liveMode = ({ runtime, mode }: SecurityZone): ArmMode => runtime?.mode || mode

export const isAlarmActive = ({ runtime, alarmActive }: SecurityZone): boolean =>
  alarmActive || runtime?.alarmActive === true

/** A panic alarm sounds in a disarmed zone too, and whoever forgot the keys can still turn round. */
export const canDisarm = (zone: SecurityZone): boolean =>
  liveMode(zone) !== 'DISARMED' || isAlarmActive(zone) || isArmedMode(zone.runtime?.pendingMode)

export const isArmedIn = ({ modeConfig }: SecuritySensor, mode: ArmMode): boolean =>
  modeConfig?.[mode]?.armed !== false

export const entryDelay = ({ modeConfig }: SecuritySensor, mode: ArmMode): number =>
  modeConfig?.[mode]?.delay ?? 0

export const memberName = ({
  device,
  deviceId,
}: Pick<SecuritySensor, 'device' | 'deviceId'>): string => device?.deviceName || deviceId

/** What a zone is doing while it changes, as long as the hub says that it does. */
export function pendingText({ runtime }: SecurityZone): string | null {
  const pending = runtime?.pendingMode
  if (!pending) return null
  return isArmedMode(pending) ? `Arming ${armedModes[pending].label}…` : 'Disarming…'
}
