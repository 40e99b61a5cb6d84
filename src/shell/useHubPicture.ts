import { computed, ref } from 'vue'
import { onHubConnect } from '@/core/hubEvents'
import { hubPictureUrl } from './pictures'

/**
 * A picture of the hub's, for a view that has something to show in its place: `address` is null
 * while there is none, or none to be had. Give the image element's errors to `onError`.
 */
export function useHubPicture(path: () => string | null | undefined) {
  const failed = ref<string | null>()
  onHubConnect(() => {
    failed.value = undefined
  })
  return {
    address: computed(() => (path() === failed.value ? null : hubPictureUrl(path() ?? undefined))),
    onError: () => {
      failed.value = path()
    },
  }
}
