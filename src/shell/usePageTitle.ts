import { useMutationObserver, useTitle } from '@vueuse/core'
import { readonly, ref } from 'vue'

const APP = 'Yavo'

/** By this, screen readers, tabs and the browser's history tell the pages apart. */
export const usePageTitle = (title: () => string) =>
  useTitle(() => `${title()} · ${APP}`, { restoreOnUnmount: () => APP })

/** What the open page is called, if it has a name. */
export const pageName = () => document.title.split(` · ${APP}`)[0]!.replace(APP, '')

/** The same, kept up to date. */
export function usePageName() {
  const name = ref(pageName())
  const update = () => {
    name.value = pageName()
  }
  useMutationObserver(document.querySelector('title'), update, { childList: true })
  return readonly(name)
}
