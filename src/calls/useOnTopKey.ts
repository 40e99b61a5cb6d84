import { ref, watch } from 'vue'
import { useIntercomStore } from './doorphone/useIntercomStore'
import { countTalks } from './talks'

/**
 * Returns a `key` for the dialog of a ringing call. The key changes when the dialog of another call
 * opens, so that the ringing one is created again on top of it. Otherwise the user would hear the
 * ring but couldn't see who it is, or answer.
 */
export function useOnTopKey(isRinging: () => boolean) {
  const key = ref(0)
  const intercom = useIntercomStore()
  // Watch the door as well: if the hub has answered it by itself, it isn't counted in `countTalks`
  // until the user turns the microphone on.
  watch(
    [countTalks, () => intercom.ongoingCall?.id],
    ([talks, doorCallId], [talksBefore, previousDoorCallId]) => {
      if (talks <= talksBefore && (!doorCallId || doorCallId === previousDoorCallId)) return
      // Wait until the other call's dialog has opened. Otherwise that one would be on top.
      setTimeout(() => isRinging() && key.value++)
    },
  )
  return key
}
