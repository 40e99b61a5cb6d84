const GREY = '#6b7280'

/**
 * Returns the colour of a source, or grey if the value isn't a valid colour. The result can safely
 * be put into a style, unlike the unchecked value.
 */
export const sourceColor = (color: unknown): string =>
  typeof color === 'string' && /^#[\da-f]{6}$/i.test(color) ? color : GREY

/**
 * Returns the source's colour for text and icons. It is mixed with the text colour, so that it is
 * readable in the light and the dark theme.
 */
export const readableColor = (color: unknown) =>
  `color-mix(in oklab, ${sourceColor(color)} 55%, var(--c-text))`
