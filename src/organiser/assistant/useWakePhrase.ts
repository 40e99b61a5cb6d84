import { computed } from 'vue'
import { useHubRecord } from '@/core/useHubRecord'
import { readHubConfig, wakeWords } from './hubConfig'
import { useAgentStore } from './useAgentStore'

/** What people say to be heard. It is the hub that listens: this device may remember another word. */
export function useWakePhrase(isShown: () => boolean) {
  const agent = useAgentStore()
  const read = useHubRecord({
    initial: '',
    // Read whenever it comes into sight, and when it was changed here.
    key: () => isShown() && agent.config.wakeWord,
    async load() {
      const { wakeWord } = await readHubConfig()
      return wakeWords.find(({ value }) => value === wakeWord)?.label ?? wakeWord
    },
  })
  return computed(() => read.record)
}
