import { computed, ref, watch } from 'vue'
import { latestWins } from '@/core/async'
import { isCloudMode } from '@/core/runtimeConfig'
import { ONLY_AT_HOME } from '@/core/sendNow'
import { hubReason } from '@/core/transport'
import { keepTyped, readTyped, unsavedPlace } from '@/core/unsaved'
import { useRefusal } from '@/ui/useAsker'
import { usePeopleStore } from './usePeopleStore'

const unanswered = () =>
  isCloudMode()
    ? ONLY_AT_HOME
    : 'Not sent. Your message is still here. Try again when you are connected.'

/**
 * What is being written to somebody, the same in the drawer and on the page. It stays in its field
 * until `deliver` answers that it has arrived, or calls `arrivedLate`; what it throws is why the hub
 * refused it.
 */
export function useDraft(
  recipientId: string,
  deliver: (text: string, arrivedLate: () => void) => Promise<boolean>,
) {
  const store = usePeopleStore()
  const kept = `chat-${recipientId}`
  const isSending = ref(false)
  const failure = useRefusal()
  const draft = computed({
    get: () => store.drafts.get(recipientId) ?? '',
    set(text) {
      store.drafts.set(recipientId, text)
      keepTyped(kept, text.trim() ? { text } : null)
    },
  })
  function restore() {
    const { text } = readTyped(kept)
    if (!draft.value && typeof text === 'string') store.drafts.set(recipientId, text)
  }
  // On a page that was just loaded it may not be known yet whose it is.
  watch(unsavedPlace, restore, { immediate: true })

  const latest = latestWins()

  async function send(text: string) {
    const isLatest = latest()
    failure.value = ''
    isSending.value = true
    const sent = draft.value
    function arrived() {
      if (isLatest()) failure.value = ''
      // The drawer and the page may both be open: what was typed meanwhile in the other stays.
      if (draft.value === sent) draft.value = ''
    }
    try {
      if (await deliver(text, arrived)) arrived()
      else failure.value = unanswered()
    } catch (error) {
      const reason = hubReason(error)
      failure.value = reason ? `Not sent: ${reason}` : unanswered()
    }
    isSending.value = false
  }

  return { draft, isSending, failure, send }
}
