import { computed } from 'vue'
import { isRinging } from '@/media/audio/callTones'
import { isTalking } from './floor'

/**
 * The place of what covers the whole window for a moment: above all that is open, save a call, whose
 * buttons can't wait.
 */
export const belowCalls = computed(() => (isRinging.value || isTalking.value ? 'z-53' : 'z-55'))
