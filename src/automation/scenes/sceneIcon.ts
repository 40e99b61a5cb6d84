const FALLBACK = 'theater_comedy'

/** People type the names of icons, and not always right. */
export const sceneIcon = (icon: string | null | undefined): string =>
  icon && /^\w+$/.test(icon) ? icon : FALLBACK
