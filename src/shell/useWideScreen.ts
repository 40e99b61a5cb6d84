import { useMediaQuery } from '@vueuse/core'

/**
 * From here on sidebars and drawers stand beside the page instead of covering it: 768 px, or more
 * where people have enlarged the letters.
 */
const WIDE_SCREEN = '(min-width: 48rem)'

export const useWideScreen = () => useMediaQuery(WIDE_SCREEN)
