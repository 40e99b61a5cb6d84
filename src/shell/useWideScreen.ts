import { useMediaQuery } from '@vueuse/core'

/** From here on sidebars and drawers stand beside the page instead of covering it. */
const WIDE_SCREEN = '(min-width: 768px)'

export const useWideScreen = () => useMediaQuery(WIDE_SCREEN)
