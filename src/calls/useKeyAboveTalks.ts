import { ref, watch } from 'vue'
import { useIntercomStore } from './doorphone/useIntercomStore'
import { countTalks } from './floor'

/**
 * The `key` of a dialog that rings: whenever a talk begins over it, it is opened anew, and so on top.
 * Else one would hear it, but neither see who it is nor answer.
 */
export function useKeyAboveTalks(rings: () => boolean) {
  const key = ref(0)
  const intercom = useIntercomStore()
  // At a door that the hub has answered nobody has the floor yet.
  watch([countTalks, () => intercom.talk?.id], ([talks, door], [talksBefore, doorBefore]) => {
    if (talks <= talksBefore && (!door || door === doorBefore)) return
    // Only once the talk's own dialog is there, and has taken the page from what lies below it.
    setTimeout(() => rings() && key.value++)
  })
  return key
}
