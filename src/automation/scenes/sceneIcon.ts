const FALLBACK = 'theater_comedy'

/**
 * Returns the icon's name. Users type it themselves, so a text that can't be one is replaced by the
 * default icon.
 */
export const sceneIcon = (icon: string | null | undefined): string =>
  icon && /^\w+$/.test(icon) ? icon : FALLBACK
