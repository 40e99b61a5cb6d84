/**
 * True if a key press belongs to an input method, such as an Enter that only confirms a Japanese
 * word. For this Enter, Safari already sets `event.isComposing` to false, but `keyCode` is 229.
 */
export const isComposing = (event: KeyboardEvent) => event.isComposing || event.keyCode === 229
