import { computed, ref } from 'vue'
import { hubOnline, onHubConnect } from '@/core/hubEvents'

/**
 * A picture, for a view that has something to show in its place: `picture` is null while there is
 * none, or none to be had. Give the image element's errors to `onError`.
 */
export function usePicture(address: () => string | null | undefined) {
  const failed = ref<string | null>()
  let isMissed = false
  // What failed while the hub was away may be there now; what the hub doesn't have isn't.
  onHubConnect(() => {
    if (isMissed) failed.value = undefined
  })
  return {
    picture: computed(() => (address() === failed.value ? null : (address() ?? null))),
    onError: () => {
      failed.value = address()
      isMissed = !hubOnline.value
    },
  }
}
