/**
 * Returns whether a film has a picture, at its `loadedmetadata` event. If the browser can't decode
 * the picture, such as HEVC in many browsers, it plays only the sound and emits no `error`.
 */
export const hasPicture = ({ currentTarget }: Event) =>
  (currentTarget as HTMLVideoElement).videoWidth > 0
