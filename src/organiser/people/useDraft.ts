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
 * The message that the user is writing to a person or group, shared by the drawer and the page. The
 * text stays in the field until `deliver` returns true or calls `arrivedLate`. If `deliver` throws,
 * the reason is shown below the field.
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
  // After a reload the user may not be known yet. Restore the text once they are.
  watch(unsavedPlace, restore, { immediate: true })

  const latest = latestWins()

  async function send(text: string) {
    const isLatest = latest()
    failure.value = ''
    isSending.value = true
    const sent = draft.value
    function arrived() {
      if (isLatest()) failure.value = ''
      // Clear the field only if it still holds the sent text: the user may have typed something
      // else, on the page or in the drawer.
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
