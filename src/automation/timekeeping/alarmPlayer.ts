import { readonly, ref } from 'vue'
import { keptAudioContext } from '@/media/audio/context'
import { beginAudioUse } from '@/media/audio/safari'
import { patternOf, type Tone } from './alarmSounds'

/*
 * Alarms, timers, reminders and previews: one sound at a time for the whole client. Only a ringing
 * alarm gives way to nothing: a single sound joins in, and the alarm goes on.
 */

/** A single sound that has waited this long for a touch has lost its occasion. */
const OCCASION_MS = 5000
const RETRY_MS = 1000
const ATTACK = 0.01

export const getAlarmAudioContext = keptAudioContext()

const waiting = ref(false)
/** A sound is due, but browsers play nothing before the page has been touched. */
export const soundIsBlocked = readonly(waiting)

/** The sound whose turn it is: whatever waits must not play once another has begun. */
let current: object | undefined
let alarm: object | undefined
let endAlarmUse = () => {}
const isRinging = () => alarm !== undefined && alarm === current
let nextRound: ReturnType<typeof setTimeout> | undefined
type Tones = Set<[OscillatorNode, GainNode]>
const scheduled: Tones = new Set()
/** The tones of single sounds beside a ringing alarm: its next round doesn't cut them off. */
const joined: Tones = new Set()

/** Resolves when the sound has begun, not when it is over. */
export async function playAlarmSoundOnce(soundId: string): Promise<void> {
  if (isRinging()) {
    const context = getAlarmAudioContext()
    if (context.state === 'running') scheduleAlarmSoundPattern(soundId, context, joined)
    return
  }
  stopAlarmSound()
  const mine = (current = {})
  const asked = Date.now()
  const context = await awakeContext()
  if (current !== mine) return
  waiting.value = false
  if (Date.now() - asked < OCCASION_MS) scheduleAlarmSoundPattern(soundId, context)
}

/** Goes on until the next stop, or until another alarm rings. */
export async function startAlarmSoundLoop(soundId: string): Promise<void> {
  stopAlarmSound()
  const mine = (alarm = current = {})
  endAlarmUse = beginAudioUse('alarm')
  const round = async () => {
    const context = await awakeContext()
    if (current !== mine) return
    waiting.value = false
    releaseTones(scheduled)
    nextRound = setTimeout(again, scheduleAlarmSoundPattern(soundId, context) * 1000)
  }
  // A phone call takes the sound away for a while; the alarm outlasts it.
  const again = () =>
    void round().catch(() => {
      if (current === mine) nextRound = setTimeout(again, RETRY_MS)
    })
  await round()
}

/** Ends a preview or a single sound; an alarm that rings meanwhile rings on. */
export function stopSingleSound(): void {
  if (!isRinging()) stopAlarmSound()
}

/** Harmless when nothing sounds. */
export function stopAlarmSound(): void {
  current = undefined
  waiting.value = false
  clearTimeout(nextRound)
  releaseTones(scheduled)
  releaseTones(joined)
  endAlarmUse()
}

async function awakeContext(): Promise<AudioContext> {
  const context = getAlarmAudioContext()
  waiting.value = context.state !== 'running'
  await context.resume()
  return context
}

/** One round of a sound, from now on. Answers its length in seconds. */
function scheduleAlarmSoundPattern(
  soundId: string,
  context: AudioContext,
  sounding = scheduled,
): number {
  const { tones, length } = patternOf(soundId)
  for (const tone of tones) scheduleAlarmTone(context, tone, sounding)
  return length
}

function scheduleAlarmTone(
  context: AudioContext,
  { wave, frequency, at, length, gain }: Tone,
  sounding: Tones,
) {
  const start = context.currentTime + at
  const end = start + length
  const envelope = context.createGain()
  envelope.gain.setValueAtTime(0, start)
  envelope.gain.linearRampToValueAtTime(gain, start + ATTACK)
  envelope.gain.linearRampToValueAtTime(0, end)
  envelope.connect(context.destination)
  const oscillator = context.createOscillator()
  oscillator.type = wave
  oscillator.frequency.setValueAtTime(frequency, start)
  oscillator.connect(envelope)
  oscillator.start(start)
  oscillator.stop(end)
  const nodes: [OscillatorNode, GainNode] = [oscillator, envelope]
  sounding.add(nodes)
  oscillator.onended = () => sounding.delete(nodes)
}

function releaseTones(sounding: Tones) {
  for (const [oscillator, envelope] of sounding) {
    oscillator.stop()
    oscillator.disconnect()
    envelope.disconnect()
  }
  sounding.clear()
}
