import type { ArmedMode, ArmMode, SecuritySensor, SecurityZone } from './types'

interface ModeLook {
  /** The name of the mode on buttons and in lists. */
  label: string
  /** The status text of a zone in this mode. */
  status: string
  icon: string
  /** The classes for the mode's colour, for text and for a background. */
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

/** The modes in the order in which they are shown. */
export const armedModeList = Object.entries(armedModes).map(([mode, look]) => ({
  mode: mode as ArmedMode,
  ...look,
}))

export const isArmedMode = (mode: unknown): mode is ArmedMode =>
  Object.hasOwn(armedModes, String(mode))

/**
 * Returns the current mode. It is in `runtime`, or in the zone itself if the hub sends no
 * `runtime`.
 */
export const liveMode = ({ runtime, mode }: SecurityZone): ArmMode => runtime?.mode || mode

export const isAlarmActive = ({ runtime, alarmActive }: SecurityZone): boolean =>
  alarmActive || runtime?.alarmActive === true

/**
 * True if the user can disarm the zone. That is also possible while the exit delay is still
 * running, and if a panic alarm is active in a disarmed zone.
 */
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

/** Returns a text such as "Arming Away…" while the zone changes its mode, otherwise null. */
export function pendingText({ runtime }: SecurityZone): string | null {
  const pending = runtime?.pendingMode
  if (!pending) return null
  return isArmedMode(pending) ? `Arming ${armedModes[pending].label}…` : 'Disarming…'
}
