import { readonly, ref } from 'vue'
import { lazyAudioContext } from '@/media/audio/context'
import { beginAudioUse } from '@/media/audio/safari'
import { patternOf, type Tone } from './alarmSounds'

/*
 * Plays the sounds of alarms, timers, reminders and previews. A new sound stops the previous one,
 * except while an alarm rings: the sound of a timer, reminder or preview is then played together
 * with the alarm.
 */

/**
 * How long the sound of a timer or reminder may wait. Browsers play no sound until the user has
 * touched the page. After this time the sound is skipped, while an alarm still rings.
 */
const SKIP_AFTER_MS = 5000
const RETRY_MS = 1000
const ATTACK = 0.01

export const getAlarmAudioContext = lazyAudioContext()

const isWaiting = ref(false)
/**
 * True while a sound has to wait, because browsers play nothing until the user has touched the
 * page.
 */
export const soundIsBlocked = readonly(isWaiting)

/**
 * Identifies the latest sound. While a sound waits until the browser allows it, another sound can
 * begin and replace this value. The waiting sound is then not played.
 */
let currentSound: object | undefined
let currentAlarm: object | undefined
let endAudioUse = () => {}
const isRinging = () => currentAlarm !== undefined && currentAlarm === currentSound
let nextRoundTimer: ReturnType<typeof setTimeout> | undefined
type Tones = Set<[OscillatorNode, GainNode]>
const scheduledTones: Tones = new Set()
/**
 * The tones of single sounds that play while an alarm rings. They are kept apart, so that the
 * alarm's next round doesn't cut them off.
 */
const singleTones: Tones = new Set()

/** Plays a sound once. Resolves when it begins, not when it ends. */
export async function playAlarmSoundOnce(soundId: string): Promise<void> {
  if (isRinging()) {
    const context = getAlarmAudioContext()
    if (context.state === 'running') scheduleAlarmSoundPattern(soundId, context, singleTones)
    return
  }
  stopAlarmSound()
  const thisSound = (currentSound = {})
  const requestedAt = Date.now()
  const context = await resumeContext()
  if (currentSound !== thisSound) return
  isWaiting.value = false
  if (Date.now() - requestedAt < SKIP_AFTER_MS) scheduleAlarmSoundPattern(soundId, context)
}

/** Repeats a sound until `stopAlarmSound` is called or another alarm rings. */
export async function startAlarmSoundLoop(soundId: string): Promise<void> {
  stopAlarmSound()
  const thisSound = (currentAlarm = currentSound = {})
  endAudioUse = beginAudioUse('alarm')
  const playRound = async () => {
    const context = await resumeContext()
    if (currentSound !== thisSound) return
    isWaiting.value = false
    stopTones(scheduledTones)
    nextRoundTimer = setTimeout(playNextRound, scheduleAlarmSoundPattern(soundId, context) * 1000)
  }
  // During a phone call the browser can refuse to play. Retry, so that the alarm rings after the
  // call.
  const retryLater = () => {
    if (currentSound === thisSound) nextRoundTimer = setTimeout(playNextRound, RETRY_MS)
  }
  const playNextRound = () => void playRound().catch(retryLater)
  await playRound().catch((error) => {
    retryLater()
    throw error
  })
}

/** Stops a preview or another single sound, but not a ringing alarm. */
export function stopSingleSound(): void {
  if (!isRinging()) stopAlarmSound()
}

export function stopAlarmSound(): void {
  currentSound = undefined
  isWaiting.value = false
  clearTimeout(nextRoundTimer)
  stopTones(scheduledTones)
  stopTones(singleTones)
  endAudioUse()
}

async function resumeContext(): Promise<AudioContext> {
  const context = getAlarmAudioContext()
  isWaiting.value = context.state !== 'running'
  await context.resume()
  return context
}

/** Schedules one round of a sound, beginning now. Returns its length in seconds. */
function scheduleAlarmSoundPattern(
  soundId: string,
  context: AudioContext,
  activeTones = scheduledTones,
): number {
  const { tones, length } = patternOf(soundId)
  for (const tone of tones) scheduleAlarmTone(context, tone, activeTones)
  return length
}

function scheduleAlarmTone(
  context: AudioContext,
  { wave, frequency, at, length, gain }: Tone,
  activeTones: Tones,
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
  activeTones.add(nodes)
  oscillator.onended = () => activeTones.delete(nodes)
}

function stopTones(activeTones: Tones) {
  for (const [oscillator, envelope] of activeTones) {
    oscillator.stop()
    oscillator.disconnect()
    envelope.disconnect()
  }
  activeTones.clear()
}
