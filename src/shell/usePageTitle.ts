import { useTitle } from '@vueuse/core'

/** By this, screen readers, tabs and the browser's history tell the pages apart. */
export const usePageTitle = (title: () => string) =>
  useTitle(() => `${title()} · Yavo`, { restoreOnUnmount: () => 'Yavo' })
