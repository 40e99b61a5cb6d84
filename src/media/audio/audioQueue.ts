import { withTimeout } from '@/core/async'
import { apiBaseUrl } from '@/core/hubFileUrl'
import { lazyAudioContext } from './context'

/* Plays announcements and the voice assistant's replies one after another. */

/**
 * Browsers block sound until the user first touches the page. After this time a waiting sound is
 * dropped, because it would come too late.
 */
const MAX_BLOCKED_MS = 10_000

interface Entry {
  url: string
  /** From 0 to 1. Without it, the sound plays at the volume that `setAudioVolume` has set. */
  volume?: number
  requestedAt: number
  settle: { resolve: () => void; reject: (reason: unknown) => void }
  abortController: AbortController
}

const audioContext = lazyAudioContext()
let playingEntry: Entry | undefined
let queue: Entry[] = []
let volume = 1

export const getAudioVolume = () => volume

/**
 * Sets the volume for later sounds that have no volume of their own, from 0 to 1. A sound that is
 * already playing keeps its volume.
 */
export function setAudioVolume(newVolume: number): void {
  volume = Math.min(1, Math.max(0, newVolume))
}

/**
 * Plays a sound after those that are already in the queue. Resolves when the sound has been played
 * to its end. An urgent sound stops the current one and clears the queue, and the promises of the
 * interrupted sounds reject.
 */
export function enqueueAudio(
  url: string,
  priority: 'normal' | 'urgent' = 'normal',
  ownVolume?: number,
): Promise<void> {
  if (priority === 'urgent') interruptAll()
  return new Promise((resolve, reject) => {
    const settle = { resolve, reject }
    queue.push({
      url,
      volume: ownVolume,
      requestedAt: Date.now(),
      settle,
      abortController: new AbortController(),
    })
    playNext()
  })
}

function interruptAll() {
  const interruptedEntries = playingEntry ? [playingEntry, ...queue] : queue
  playingEntry = undefined
  queue = []
  for (const { settle, abortController } of interruptedEntries) {
    const reason = new Error('Interrupted by urgent audio')
    settle.reject(reason)
    abortController.abort(reason)
  }
}

function playNext() {
  if (playingEntry) {
    // The next sound starts when the current one ends. If a phone call has suspended the audio
    // context, the current sound stands still, so resume the context. `audioContext()` does that.
    audioContext()
    return
  }
  const entry = (playingEntry = queue.shift())
  if (!entry) return
  void playToEnd(entry)
    .then(entry.settle.resolve, entry.settle.reject)
    .then(() => {
      if (playingEntry !== entry) return
      playingEntry = undefined
      playNext()
    })
}

async function playToEnd({
  url,
  volume: ownVolume,
  requestedAt,
  abortController: { signal },
}: Entry): Promise<void> {
  const context = audioContext()
  if (context.state !== 'running') {
    const remainingMs = requestedAt + MAX_BLOCKED_MS - Date.now()
    const isRunning = await withTimeout(
      Math.max(0, remainingMs),
      context.resume().then(() => true),
    )
    if (!isRunning) throw new Error('Sound was blocked for too long')
  }
  const response = await fetch(new URL(url, apiBaseUrl()), { signal })
  if (!response.ok) throw new Error(`Audio fetch failed: ${response.status}`)
  const buffer = await context.decodeAudioData(await response.arrayBuffer())
  signal.throwIfAborted()

  const gain = context.createGain()
  gain.gain.value = ownVolume ?? volume
  gain.connect(context.destination)
  const source = context.createBufferSource()
  source.buffer = buffer
  source.connect(gain)
  signal.addEventListener('abort', () => source.stop())
  await new Promise<void>((resolve) => {
    source.onended = () => resolve()
    source.start()
  })
  gain.disconnect()
}
