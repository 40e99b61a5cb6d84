import { ref, watch } from 'vue'
import { isTalking } from '@/calls/floor'
import { onHubEvent } from '@/core/hubEvents'
import { keptAudioContext } from '@/media/audio/context'
import { placeChunk, SAMPLE_RATE, type Place } from './placeChunk'
import { serverNow, syncServerClock } from './serverClock'

/* What a zone plays, as the hub sends it: every chunk with the time at which all members sound it. */

const RESYNC_MS = 3000
/** What begins sooner than this would be late by the time that the graph hears of it. */
const MARGIN = 0.01 * SAMPLE_RATE
const DEFAULT_VOLUME = 80

interface ZoneChunk {
  /** Signed 16-bit samples, left and right in turn. */
  data: ArrayBuffer
  /** The hub's time, in milliseconds. */
  playAtMs: number
}

const audioContext = keptAudioContext({ sampleRate: SAMPLE_RATE })
let stream: ReturnType<typeof openStream> | undefined
let volume = DEFAULT_VOLUME

/** Many browsers let nothing sound before the page has been touched. */
export const waitsForTouch = ref(false)

/** Plays what arrives from now on. A stream that runs already begins anew. */
export function startZoneStream(): void {
  stopZoneStream()
  stream = openStream(audioContext())
}

export function stopZoneStream(): void {
  stream?.close()
  stream = undefined
}

/** From 0 to 100; later streams begin with it, too. */
export function setZoneVolume(level = DEFAULT_VOLUME): void {
  volume = Math.min(100, Math.max(0, level))
  stream?.setVolume()
}

/** To be called at a touch, for devices that put sound to rest now and then. */
export function primeAudioContext(): void {
  if (stream) audioContext()
}

function openStream(context: AudioContext) {
  const output = context.createGain()
  /** The other rooms play on while somebody talks in this one. */
  const level = () => (isTalking.value ? 0 : volume / 100)
  const setVolume = () => output.gain.setTargetAtTime(level(), context.currentTime, 0.02)
  output.gain.value = level()
  output.connect(context.destination)
  /** What is to sound yet, and until when, in seconds of the graph's clock. */
  const placed = new Map<AudioBufferSourceNode, number>()
  let end: number | undefined
  let closed = false

  const clockIsSet = syncServerClock()
  const resync = window.setInterval(() => void syncServerClock(), RESYNC_MS)
  const stopListening = [
    onHubEvent<ZoneChunk>('zone:audio:chunk', async (chunk) => {
      await clockIsSet
      // A graph that doesn't run yet would sound all of it at once at the first touch.
      if (!closed && context.state === 'running') schedule(chunk)
    }),
    onHubEvent('zone:stream:start', () => {
      end = undefined
      void syncServerClock()
    }),
    watch(isTalking, setVolume),
  ]
  context.addEventListener('statechange', beginAnew)
  beginAnew()

  function schedule({ data, playAtMs }: ZoneChunk) {
    const samples = new Int16Array(data, 0, 2 * Math.floor(data.byteLength / 4))
    const now = Math.round(heardNow(context) * SAMPLE_RATE)
    const due = now + Math.round(((playAtMs - serverNow()) / 1000) * SAMPLE_RATE)
    const soonest = Math.ceil(context.currentTime * SAMPLE_RATE + MARGIN)
    const place = placeChunk(due, samples.length / 2, { now, soonest, end })
    if (!place) return
    // Of what was placed before, nothing may sound into another song.
    if (!place.joins) cutOff(place.start / SAMPLE_RATE)
    end = place.start + place.length
    play(toBuffer(context, samples, place), place.start / SAMPLE_RATE)
  }

  function play(buffer: AudioBuffer, at: number) {
    const source = context.createBufferSource()
    source.buffer = buffer
    source.connect(output)
    source.onended = () => placed.delete(source)
    placed.set(source, at + buffer.duration)
    source.start(at)
  }

  function cutOff(at = 0) {
    for (const [source, until] of placed) {
      if (until <= at) continue
      source.stop(at)
      placed.set(source, at)
    }
  }

  /** A graph that stood still is behind with all that was placed. */
  function beginAnew() {
    waitsForTouch.value = context.state !== 'running'
    cutOff()
    end = undefined
  }

  return {
    setVolume,
    close() {
      closed = true
      window.clearInterval(resync)
      syncServerClock.drop()
      stopListening.forEach((stop) => stop())
      context.removeEventListener('statechange', beginAnew)
      waitsForTouch.value = false
      // Not disconnected: a source that the graph no longer hears would never come to its end.
      cutOff()
    },
  }
}

/** In seconds of the graph's clock. What is heard is older than what the graph works on. */
function heardNow(context: AudioContext): number {
  const { contextTime = 0, performanceTime = 0 } = context.getOutputTimestamp()
  if (!performanceTime) return context.currentTime
  return contextTime + (performance.now() - performanceTime) / 1000
}

/** What is left of a chunk, stretched to the length that it is to have. */
function toBuffer(context: AudioContext, samples: Int16Array, { skip, length }: Place) {
  const buffer = context.createBuffer(2, length, SAMPLE_RATE)
  const last = samples.length / 2 - 1
  const pace = (last + 1 - skip) / length
  for (const channel of [0, 1]) {
    const heard = buffer.getChannelData(channel)
    for (let index = 0; index < length; index++) {
      const at = skip + index * pace
      const frame = Math.floor(at)
      const one = samples[2 * frame + channel]!
      const next = samples[2 * Math.min(frame + 1, last) + channel]!
      heard[index] = (one + (next - one) * (at - frame)) / 32_768
    }
  }
  return buffer
}
