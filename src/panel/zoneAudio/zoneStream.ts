import { ref, watch } from 'vue'
import { isTalking } from '@/calls/talks'
import { onHubEvent } from '@/core/hubEvents'
import { lazyAudioContext } from '@/media/audio/context'
import { placeChunk, SAMPLE_RATE, type Place } from './placeChunk'
import { serverNow, syncServerClock } from './serverClock'

/*
 * Plays the music that the hub streams to a zone. Each chunk has the time at which all devices of
 * the zone play it.
 */

const RESYNC_MS = 3000
/**
 * Sound has to be scheduled at least this long in advance. Otherwise the `AudioContext` would play
 * it late.
 */
const MIN_LEAD = 0.01 * SAMPLE_RATE
const DEFAULT_VOLUME = 80

interface ZoneChunk {
  /** Signed 16-bit samples, alternating between left and right. */
  data: ArrayBuffer
  /** The time at which all devices play the chunk, in milliseconds of the hub's clock. */
  playAtMs: number
}

const audioContext = lazyAudioContext({ sampleRate: SAMPLE_RATE })
let stream: ReturnType<typeof openStream> | undefined
let volume = DEFAULT_VOLUME

/**
 * True if the sound can't start yet: many browsers only allow it after the user has touched the
 * page.
 */
export const waitsForTouch = ref(false)

/** Plays the chunks that arrive from now on. If a stream is already running, it starts again. */
export function startZoneStream(): void {
  stopZoneStream()
  stream = openStream(audioContext())
}

export function stopZoneStream(): void {
  stream?.close()
  stream = undefined
}

/** Sets the volume from 0 to 100, also for later streams. */
export function setZoneVolume(level = DEFAULT_VOLUME): void {
  volume = Math.min(100, Math.max(0, level))
  stream?.setVolume()
}

/**
 * Resumes the music if the device has suspended it, for example during a phone call. Call this on
 * every touch, because many browsers only allow sound to be resumed then.
 */
export function primeAudioContext(): void {
  if (stream) audioContext()
}

function openStream(context: AudioContext) {
  const output = context.createGain()
  /** During a call this device is silent, while the other rooms play on. */
  const level = () => (isTalking.value ? 0 : volume / 100)
  const setVolume = () => output.gain.setTargetAtTime(level(), context.currentTime, 0.02)
  output.gain.value = level()
  output.connect(context.destination)
  /**
   * The chunks that are scheduled or playing, with the time at which each ends, in seconds of the
   * context's clock.
   */
  const scheduled = new Map<AudioBufferSourceNode, number>()
  let previousEnd: number | undefined
  let closed = false

  const clockSync = syncServerClock()
  const resyncTimer = window.setInterval(() => void syncServerClock(), RESYNC_MS)
  const stopListeners = [
    onHubEvent<ZoneChunk>('zone:audio:chunk', async (chunk) => {
      await clockSync
      // Drop chunks while the context is suspended. Otherwise all of them would play at once at the
      // first touch.
      if (!closed && context.state === 'running') schedule(chunk)
    }),
    onHubEvent('zone:stream:start', () => {
      previousEnd = undefined
      void syncServerClock()
    }),
    watch(isTalking, setVolume),
  ]
  context.addEventListener('statechange', restart)
  restart()

  function schedule({ data, playAtMs }: ZoneChunk) {
    const samples = new Int16Array(data, 0, 2 * Math.floor(data.byteLength / 4))
    const now = Math.round(audibleTime(context) * SAMPLE_RATE)
    const due = now + Math.round(((playAtMs - serverNow()) / 1000) * SAMPLE_RATE)
    const soonest = Math.ceil(context.currentTime * SAMPLE_RATE + MIN_LEAD)
    const place = placeChunk(due, samples.length / 2, { now, soonest, end: previousEnd })
    if (!place) return
    // This chunk doesn't continue the previous one, for example because a new song begins. Stop the
    // chunks that are still scheduled, otherwise both songs would be heard at once.
    if (!place.isContinuous) stopScheduled(place.start / SAMPLE_RATE)
    previousEnd = place.start + place.length
    play(toBuffer(context, samples, place), place.start / SAMPLE_RATE)
  }

  function play(buffer: AudioBuffer, at: number) {
    const source = context.createBufferSource()
    source.buffer = buffer
    source.connect(output)
    source.onended = () => scheduled.delete(source)
    scheduled.set(source, at + buffer.duration)
    source.start(at)
  }

  function stopScheduled(at = 0) {
    for (const [source, endTime] of scheduled) {
      if (endTime <= at) continue
      source.stop(at)
      scheduled.set(source, at)
    }
  }

  /**
   * Drops all scheduled chunks when the context was suspended or resumed, because they would be
   * played too late. The next chunk then starts at its own time.
   */
  function restart() {
    waitsForTouch.value = context.state !== 'running'
    stopScheduled()
    previousEnd = undefined
  }

  return {
    setVolume,
    close() {
      closed = true
      window.clearInterval(resyncTimer)
      syncServerClock.drop()
      stopListeners.forEach((stop) => stop())
      context.removeEventListener('statechange', restart)
      waitsForTouch.value = false
      // Stop the sources, but don't disconnect `output`: a source without a connection never ends.
      stopScheduled()
    },
  }
}

/**
 * Returns which moment of the context's clock is audible now, in seconds. The output has a delay,
 * so this is earlier than `currentTime`.
 */
function audibleTime(context: AudioContext): number {
  const { contextTime = 0, performanceTime = 0 } = context.getOutputTimestamp()
  if (!performanceTime) return context.currentTime
  return contextTime + (performance.now() - performanceTime) / 1000
}

/**
 * Returns a chunk without its skipped part as a buffer, stretched or shortened to `length` frames.
 */
function toBuffer(context: AudioContext, samples: Int16Array, { skip, length }: Place) {
  const buffer = context.createBuffer(2, length, SAMPLE_RATE)
  const last = samples.length / 2 - 1
  const step = (last + 1 - skip) / length
  for (const channel of [0, 1]) {
    const channelData = buffer.getChannelData(channel)
    for (let index = 0; index < length; index++) {
      const position = skip + index * step
      const frame = Math.floor(position)
      const sample = samples[2 * frame + channel]!
      const nextSample = samples[2 * Math.min(frame + 1, last) + channel]!
      channelData[index] = (sample + (nextSample - sample) * (position - frame)) / 32_768
    }
  }
  return buffer
}
