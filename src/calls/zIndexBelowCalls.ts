import { computed } from 'vue'
import { isRinging } from '@/media/audio/callTones'
import { isTalking } from './talks'

/**
 * The z-index class for something that covers the whole window for a moment, such as an
 * announcement. It lies above everything else, but below a call, so that the call's buttons can be
 * tapped at once.
 */
export const zIndexBelowCalls = computed(() =>
  isRinging.value || isTalking.value ? 'z-53' : 'z-55',
)
