import { ref, watch } from 'vue'
import { useIntercomStore } from './doorphone/useIntercomStore'
import { countTalks } from './talks'

/**
 * Returns a `key` for the dialog of a ringing call. When the dialog of another call opens, the key
 * changes, so that Vue creates the ringing call's dialog again, on top of the other. Otherwise the
 * user would hear the ring but couldn't see who is calling, or answer.
 */
export function useOnTopKey(isRinging: () => boolean) {
  const key = ref(0)
  const intercom = useIntercomStore()
  // Watch the call at the door as well: if the hub has answered the call by itself, `countTalks`
  // doesn't include it until the user turns the microphone on.
  watch(
    [countTalks, () => intercom.ongoingCall?.id],
    ([talks, doorCallId], [talksBefore, previousDoorCallId]) => {
      if (talks <= talksBefore && (!doorCallId || doorCallId === previousDoorCallId)) return
      // Wait until the other call's dialog has opened. Otherwise the other dialog would be on top.
      setTimeout(() => isRinging() && key.value++)
    },
  )
  return key
}
