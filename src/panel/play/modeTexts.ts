import type { MessageKey } from '@/locales'
import type { ArmedMode } from '@/services/security/types'

/**
 * The texts for each armed mode: `label` for its button, `status` while the zone is in this mode.
 */
export const modeTexts: Record<ArmedMode, { label: MessageKey; status: MessageKey }> = {
  ARMED_AWAY: {
    label: 'views.playSecurity.awayModeLabel',
    status: 'views.playSecurity.armedAwayStatus',
  },
  ARMED_STAY: {
    label: 'views.playSecurity.stayModeLabel',
    status: 'views.playSecurity.armedStayStatus',
  },
  ARMED_NIGHT: {
    label: 'views.playSecurity.nightModeLabel',
    status: 'views.playSecurity.armedNightStatus',
  },
}
