import { computed } from 'vue'
import { useHubRecord } from '@/core/useHubRecord'
import { fetchAgentConfig, wakeWords } from './hubAgentConfig'
import { useAgentStore } from './useAgentStore'

/**
 * Returns the wake word as people say it, such as "Hey Yavo". It is loaded from the hub, because
 * the copy on this device may be outdated.
 */
export function useWakePhrase(isShown: () => boolean) {
  const agent = useAgentStore()
  const wakePhrase = useHubRecord({
    initial: '',
    // Load the wake word each time it is shown, and again when it is changed on this device.
    key: () => isShown() && agent.config.wakeWord,
    async load() {
      const { wakeWord } = await fetchAgentConfig()
      return wakeWords.find(({ value }) => value === wakeWord)?.label ?? wakeWord
    },
  })
  return computed(() => wakePhrase.record)
}
