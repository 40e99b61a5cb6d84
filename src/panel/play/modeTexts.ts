import type { MessageKey } from '@/locales'
import type { ArmedMode } from '@/services/security/types'

/** What the modes of a security zone are called on its buttons, and while it is in them. */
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
