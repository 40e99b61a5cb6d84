import { unlockByTouch } from './safari'

/**
 * Returns a function that returns the same audio context at each call. The context is created at
 * the first call. If it was closed, the next call creates a new one.
 */
export function lazyAudioContext(options?: AudioContextOptions): () => AudioContext {
  let context: AudioContext | undefined
  let isUsed = false

  unlockByTouch(async () => {
    if (context) return
    context = openAudioContext(options)
    await context.resume()
    // No sound was requested yet, so suspend the context again: while it runs, it drains the
    // battery.
    if (!isUsed) await context.suspend()
    // If a sound was requested while the context was being suspended, resume it again.
    if (isUsed) await context.resume()
  })

  return () => {
    isUsed = true
    if (!context || context.state === 'closed') context = openAudioContext(options)
    // A phone suspends the context when a call comes in, so resume it before the next sound.
    else if (context.state !== 'running') void context.resume().catch(() => {})
    return context
  }
}

/**
 * Creates an audio context. Browsers keep it suspended until the user has touched the page, so it
 * is resumed at the first touch.
 */
export function openAudioContext(options?: AudioContextOptions): AudioContext {
  const context = new AudioContext(options)
  if (context.state === 'running') return context
  const abortController = new AbortController()
  const wake = () =>
    context.resume().then(
      () => abortController.abort(),
      () => context.state === 'closed' && abortController.abort(),
    )
  for (const eventName of ['pointerup', 'click', 'keydown']) {
    window.addEventListener(eventName, wake, { capture: true, signal: abortController.signal })
  }
  void wake()
  return context
}
