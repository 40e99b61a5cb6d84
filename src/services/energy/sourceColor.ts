const GREY = '#6b7280'

/** A source's own colour; whatever isn't one never reaches a style. */
export const sourceColor = (color: unknown): string =>
  typeof color === 'string' && /^#[\da-f]{6}$/i.test(color) ? color : GREY

/** The same as a colour of texts and signs, dark enough in light and light enough in dark. */
export const readableColor = (color: unknown) =>
  `color-mix(in oklab, ${sourceColor(color)} 55%, var(--c-text))`
