import { whenever } from '@vueuse/core'
import { computed, getCurrentScope, ref } from 'vue'
import { hubOnline } from '@/core/hubEvents'

/**
 * A picture, for a view that has something to show in its place: `picture` is null while there is
 * none, or none to be had. Give the image element's errors to `onError`.
 */
export function usePicture(address: () => string | null | undefined) {
  const failed = ref<string | null>()
  const scope = getCurrentScope()

  function onError() {
    failed.value = address()
    if (hubOnline.value) return
    // What failed while the hub was away may be there now; what the hub doesn't have isn't.
    scope?.run(() => whenever(hubOnline, () => (failed.value = undefined), { once: true }))
  }

  return {
    picture: computed(() => {
      const wanted = address() ?? null
      return wanted === failed.value ? null : wanted
    }),
    onError,
  }
}
