import { whenever } from '@vueuse/core'
import { computed, getCurrentScope, ref } from 'vue'
import { hubOnline } from '@/core/hubEvents'

/**
 * For a picture that may be missing or fail to load. `picture` is null then, so that the view can
 * show something else. Bind `onError` to the `<img>`.
 */
export function usePicture(address: () => string | null | undefined) {
  const failed = ref<string | null>()
  const scope = getCurrentScope()

  function onError() {
    failed.value = address()
    if (hubOnline.value) return
    // If the hub was offline, try again when it is back. If it was online, it doesn't have the
    // picture.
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
