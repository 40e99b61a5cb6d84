const FALLBACK = 'theater_comedy'

/**
 * Returns the name of a scene's icon. Users type the name, so a text that can't be an icon's name
 * is replaced by the default icon.
 */
export const sceneIcon = (icon: string | null | undefined): string =>
  icon && /^\w+$/.test(icon) ? icon : FALLBACK
