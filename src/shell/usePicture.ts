import { whenever } from '@vueuse/core'
import { computed, getCurrentScope, ref } from 'vue'
import { hubOnline } from '@/core/hubEvents'

/**
 * For a picture that may be missing or fail to load. `picture` is null then, so that the view can
 * show something else. Bind `onError` to the `<img>`.
 */
export function usePicture(address: () => string | null | undefined) {
  const failedAddress = ref<string | null>()
  const scope = getCurrentScope()

  function onError() {
    failedAddress.value = address()
    if (hubOnline.value) return
    // The hub was offline, so try again when it is back. An online hub doesn't have the picture,
    // and trying again would be useless.
    scope?.run(() => whenever(hubOnline, () => (failedAddress.value = undefined), { once: true }))
  }

  return {
    picture: computed(() => {
      const currentAddress = address() ?? null
      return currentAddress === failedAddress.value ? null : currentAddress
    }),
    onError,
  }
}
