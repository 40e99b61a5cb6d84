import { computed, ref, watch } from 'vue'
import { latestWins } from '@/core/async'
import { isCloudMode } from '@/core/runtimeConfig'
import { ONLY_AT_HOME } from '@/core/emitOrThrow'
import { hubErrorText } from '@/core/transport'
import { saveDraft, readDraft, unsavedKeyPrefix } from '@/core/unsaved'
import { useErrorText } from '@/ui/useRequestToasts'
import { usePeopleStore } from './usePeopleStore'

const notSentText = () =>
  isCloudMode()
    ? ONLY_AT_HOME
    : 'Not sent. Your message is still here. Try again when you are connected.'

/**
 * The message that the user is writing to a person or group, shared by the drawer and the page. The
 * text stays in the field until `deliver` returns true or calls `arrivedLate`. If `deliver` throws,
 * the reason is shown below the field.
 */
export function useMessageDraft(
  recipientId: string,
  deliver: (text: string, arrivedLate: () => void) => Promise<boolean>,
) {
  const store = usePeopleStore()
  const draftName = `chat-${recipientId}`
  const isSending = ref(false)
  const failure = useErrorText()
  const draft = computed({
    get: () => store.drafts.get(recipientId) ?? '',
    set(text) {
      store.drafts.set(recipientId, text)
      saveDraft(draftName, text.trim() ? { text } : null)
    },
  })
  function restore() {
    const { text } = readDraft(draftName)
    if (!draft.value && typeof text === 'string') store.drafts.set(recipientId, text)
  }
  // The storage key contains the user's id. After a reload the user may not be known yet, so
  // restore the text when the key changes.
  watch(unsavedKeyPrefix, restore, { immediate: true })

  const latest = latestWins()

  async function send(text: string) {
    const isLatest = latest()
    failure.value = ''
    isSending.value = true
    const sentText = draft.value
    function onArrived() {
      if (isLatest()) failure.value = ''
      // Clear the field only if it still holds the sent text: the user may have typed something
      // else, on the page or in the drawer.
      if (draft.value === sentText) draft.value = ''
    }
    try {
      if (await deliver(text, onArrived)) onArrived()
      else failure.value = notSentText()
    } catch (error) {
      const reason = hubErrorText(error)
      failure.value = reason ? `Not sent: ${reason}` : notSentText()
    }
    isSending.value = false
  }

  return { draft, isSending, failure, send }
}
