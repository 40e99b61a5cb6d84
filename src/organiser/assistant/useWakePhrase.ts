import { computed } from 'vue'
import { useHubRecord } from '@/core/useHubRecord'
import { fetchAgentConfig, wakeWords } from './hubAgentConfig'
import { useAgentStore } from './useAgentStore'

/**
 * Returns the wake word as people say it, such as "Hey Yavo". It is requested from the hub, because
 * the hub listens for it, and this device's copy may be outdated.
 */
export function useWakePhrase(isShown: () => boolean) {
  const agent = useAgentStore()
  const wakePhrase = useHubRecord({
    initial: '',
    // Request it whenever it is shown, and after it was changed on this device.
    key: () => isShown() && agent.config.wakeWord,
    async load() {
      const { wakeWord } = await fetchAgentConfig()
      return wakeWords.find(({ value }) => value === wakeWord)?.label ?? wakeWord
    },
  })
  return computed(() => wakePhrase.record)
}
