/*
 * Derives everything from the zone and the service's record and stores nothing. The clock is the
 * only other input, so a pause can end between two calls without a new report from the hub.
 */
import type { MessageKey } from '@/locales'
import type { Tone, WaterService } from '../service'
import type { WaterZone } from '../types'

export interface ZoneState {
  mode: string
  isRunning: boolean
  hasAlarm: boolean
  isBlocked: boolean
  /**
   * This depends on the end time alone, while the status goes by the mode, so the two can disagree
   * once the time has passed.
   */
  isPaused: boolean
  status: MessageKey
  tone: Tone
}

/** Returns what to show for a zone, from the state that the hub has last reported. */
export function zoneState(zone: WaterZone, service: WaterService): ZoneState {
  const { runtime } = zone
  const { name, alarm, pause, runningTone } = service
  // An empty mode also falls back to the zone's own, which `??` would not do.
  const mode = runtime?.mode || zone.mode
  const isRunning = !!runtime?.running
  const hasAlarm = !!runtime?.[alarm.field]

  // The first row that applies wins, so the order is the priority: a zone with an alarm that runs
  // in AUTO shows the alarm. The last row applies to everything, so `find` can't come back empty.
  const possibleStates: [applies: boolean, status: MessageKey, tone: Tone][] = [
    [hasAlarm, alarm.status, 'bad'],
    [isRunning, `${name}.active`, runningTone],
    [mode === 'AUTO', `${name}.modeAuto`, 'good'],
    [mode === 'MANUAL', `${name}.modeManual`, 'info'],
    [mode === pause.mode, pause.status, pause.tone],
    [true, `${name}.modeOff`, 'muted'],
  ]
  const [, status, tone] = possibleStates.find(([applies]) => applies)!
  return {
    mode,
    isRunning,
    hasAlarm,
    isBlocked: !!runtime && service.isBlocked(runtime),
    isPaused: Date.parse(runtime?.[pause.until] ?? '') > Date.now(),
    status,
    tone,
  }
}
