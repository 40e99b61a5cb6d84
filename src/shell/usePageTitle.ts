import { useMutationObserver, useTitle } from '@vueuse/core'
import { readonly, ref } from 'vue'

const APP_NAME = 'Yavo'

/** Sets the title of the browser's tab. Screen readers and the browser's history use it too. */
export const usePageTitle = (title: () => string) =>
  useTitle(() => `${title()} · ${APP_NAME}`, { restoreOnUnmount: () => APP_NAME })

/** Returns the name of the open page, or an empty string if it has none. */
export const pageName = () => document.title.split(` · ${APP_NAME}`)[0]!.replace(APP_NAME, '')

/** The open page's name as a ref. */
export function usePageName() {
  const name = ref(pageName())
  const update = () => {
    name.value = pageName()
  }
  useMutationObserver(document.querySelector('title'), update, { childList: true })
  return readonly(name)
}
