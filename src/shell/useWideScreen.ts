import { useMediaQuery } from '@vueuse/core'

/**
 * From this width on, sidebars and drawers are beside the page instead of covering it. That is 768
 * px, or more if the user has enlarged the browser's text.
 */
const WIDE_SCREEN = '(min-width: 48rem)'

export const useWideScreen = () => useMediaQuery(WIDE_SCREEN)
