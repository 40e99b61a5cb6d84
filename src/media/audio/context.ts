/** An audio context that is made at its first use, kept, and made anew should it have been closed. */
export function keptAudioContext(options?: AudioContextOptions): () => AudioContext {
  let context: AudioContext | undefined
  return () => {
    if (!context || context.state === 'closed') context = openAudioContext(options)
    // A phone puts it to rest when a call comes in.
    else if (context.state !== 'running') void context.resume().catch(() => {})
    return context
  }
}

/** Before a page has been touched its contexts stand still: this one wakes with the first touch. */
export function openAudioContext(options?: AudioContextOptions): AudioContext {
  const context = new AudioContext(options)
  if (context.state === 'running') return context
  const awake = new AbortController()
  const wake = () => {
    if (context.state === 'suspended') void context.resume().catch(() => {})
  }
  for (const touch of ['pointerup', 'keydown']) {
    window.addEventListener(touch, wake, { capture: true, signal: awake.signal })
  }
  context.addEventListener('statechange', () => {
    if (context.state !== 'suspended') awake.abort()
  })
  wake()
  return context
}
