import { unlockByTouch } from './safari'

/** An audio context that is made at its first use, kept, and made anew should it have been closed. */
export function keptAudioContext(options?: AudioContextOptions): () => AudioContext {
  let context: AudioContext | undefined
  let isUsed = false

  unlockByTouch(async () => {
    if (context) return
    context = openAudioContext(options)
    await context.resume()
    // Running without a sound would only drain the battery.
    if (!isUsed) await context.suspend()
    // A sound may have begun during the suspend.
    if (isUsed) await context.resume()
  })

  return () => {
    isUsed = true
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
  const wake = () =>
    context.resume().then(
      () => awake.abort(),
      () => context.state === 'closed' && awake.abort(),
    )
  for (const touch of ['pointerup', 'click', 'keydown']) {
    window.addEventListener(touch, wake, { capture: true, signal: awake.signal })
  }
  void wake()
  return context
}
