/*
 * Turns the microphone's sound into small pieces for listeners, and into one Blob at the end.
 * `startRecording` opens the stream and has the browser's recorder hand over a piece every 250 ms;
 * each is kept and also emitted through the promise chain `delivery`. `stopRecording` waits for
 * the last piece before it releases the microphone, whereas `cancelRecording` releases everything
 * first, so that late pieces are dropped. The field `mediaRecorder` tells which recording is
 * current: pieces from any other recorder are ignored.
 */
import {
  closeMicrophone,
  isMicrophoneRefused,
  openMicrophone,
  speechConstraints,
} from '@/media/audio/microphone'
import { AudioLevelMonitor } from './AudioLevelMonitor'
import { Emitter } from './Emitter'

interface RecorderOptions {
  sampleRate?: number
  channelCount?: number
  audioBitsPerSecond?: number
  mimeType?: string
}

interface RecorderEvents {
  /** A piece of the recording. Joined in their order, the pieces are one audio file. */
  'audio-chunk': { data: ArrayBuffer; timestamp: number }
  'recording-started': void
  'recording-stopped': void
  error: Error
  'permission-denied': void
}

const SLICE_MS = 250
const STOP_TIMEOUT_MS = 3000
/**
 * In order of preference: `getBestMimeType` takes the first one that the browser supports.
 */
const CONTAINERS = [
  'audio/webm;codecs=opus',
  'audio/webm',
  'audio/ogg;codecs=opus',
  'audio/mp4',
] as const

/** Records speech and emits it piece by piece. The microphone is only open during a recording. */
export class AudioRecorder extends Emitter<RecorderEvents> {
  readonly config: Required<RecorderOptions>
  private mediaRecorder: MediaRecorder | null = null
  private audioStream: MediaStream | null = null
  private audioChunks: Blob[] = []
  /**
   * Still false while the microphone is being opened, and false again as soon as stopping begins.
   */
  private isRecording = false
  /** Resolves once all pieces so far have been emitted. */
  private delivery: Promise<void> = Promise.resolve()

  constructor(options: RecorderOptions = {}) {
    super()
    // `||` also replaces 0 and an empty string by the default.
    this.config = {
      sampleRate: options.sampleRate || 16_000,
      channelCount: options.channelCount || 1,
      audioBitsPerSecond: options.audioBitsPerSecond || 16_000,
      mimeType: options.mimeType || this.getBestMimeType(),
    }
  }

  static isSupported(): boolean {
    return 'mediaDevices' in navigator && typeof MediaRecorder !== 'undefined'
  }

  getBestMimeType(): string {
    const supportedType =
      AudioRecorder.isSupported() && CONTAINERS.find((type) => MediaRecorder.isTypeSupported(type))
    return supportedType || 'audio/webm'
  }

  async startRecording(): Promise<void> {
    if (this.isRecording) {
      console.warn('[AudioRecorder] Already recording')
      return
    }
    try {
      if (!AudioRecorder.isSupported()) {
        throw new Error('Audio recording not supported in this browser')
      }
      const { sampleRate, channelCount, mimeType, audioBitsPerSecond } = this.config
      this.audioStream = await openMicrophone(speechConstraints(sampleRate, channelCount))
      const recorder = new MediaRecorder(this.audioStream, { mimeType, audioBitsPerSecond })
      this.audioChunks = []
      this.mediaRecorder = recorder
      this.listenTo(recorder)
      recorder.start(SLICE_MS)
      // Set only after `start` has succeeded, so a failed attempt leaves the recorder ready for
      // another one.
      this.isRecording = true
      console.log(
        '[AudioRecorder] Recording:',
        this.audioStream.getAudioTracks()[0]?.label,
        mimeType,
      )
      this.emit('recording-started')
    } catch (error) {
      console.error('[AudioRecorder] Failed to start recording:', error)
      // The microphone may already be open, for instance if the `MediaRecorder` constructor threw,
      // so it is released here.
      this.cleanup()
      if (isMicrophoneRefused(error)) this.emit('permission-denied')
      else this.emit('error', error as Error)
      // Callers get the failure twice: as an event with the reason, and as a rejection.
      // `pushToTalk` shows the event's text and ignores the rejection.
      throw error
    }
  }

  private listenTo(recorder: MediaRecorder) {
    recorder.ondataavailable = ({ data }) => {
      if (data.size === 0 || this.mediaRecorder !== recorder) return
      this.audioChunks.push(data)
      // Emit the pieces in their order. Without waiting for the previous one, a small piece could
      // overtake a large one, because its bytes are read faster.
      this.delivery = this.delivery.then(async () => {
        const bytes = await data.arrayBuffer()
        // Checked again, because the recording may have been cancelled while the bytes were being
        // read.
        if (this.mediaRecorder !== recorder) return
        this.emit('audio-chunk', { data: bytes, timestamp: Date.now() })
      })
    }
    recorder.onstop = () => this.emit('recording-stopped')
    recorder.onerror = (event) => {
      const { error } = event as Event & { error?: DOMException }
      this.emit('error', new Error(`MediaRecorder error: ${error?.message || 'Unknown'}`))
    }
  }

  /** Returns the whole recording, after all its pieces have been emitted. */
  async stopRecording(): Promise<Blob | null> {
    const recorder = this.mediaRecorder
    if (!this.isRecording || !recorder) {
      console.warn('[AudioRecorder] Not currently recording')
      return null
    }
    // Set before the wait, so that a second call in the meantime returns null instead of stopping
    // twice.
    this.isRecording = false
    try {
      await this.waitForStop(recorder)
      return new Blob(this.audioChunks, { type: this.config.mimeType })
    } catch (error) {
      console.error('[AudioRecorder] Failed to stop recording:', error)
      return null
    } finally {
      // During the wait another recording may have started; cleaning up then would close its
      // microphone.
      if (this.mediaRecorder === recorder) this.cleanup()
    }
  }

  private waitForStop(recorder: MediaRecorder): Promise<void> {
    return new Promise((resolve, reject) => {
      const timeout = setTimeout(() => {
        console.warn('[AudioRecorder] Stop timeout - forcing cleanup')
        // Resolves rather than rejects, so that `stopRecording` still returns the pieces it has if
        // the browser never reports the stop.
        resolve()
      }, STOP_TIMEOUT_MS)
      const finish = () => {
        clearTimeout(timeout)
        // The browser hands over the last piece before it fires `stop`, so `delivery` already
        // includes that piece here.
        this.delivery.then(resolve, reject)
      }
      recorder.addEventListener('stop', finish, { once: true })
      try {
        recorder.stop()
      } catch (error) {
        clearTimeout(timeout)
        reject(error as Error)
      }
    })
  }

  cancelRecording(): void {
    // Does nothing while the microphone is still being opened. That is why `pushToTalk` cancels
    // again once `startRecording` has resolved.
    if (!this.isRecording) return
    const recorder = this.mediaRecorder
    this.isRecording = false
    // Has to come before `stop()`, which makes the browser hand over one more piece. With
    // `mediaRecorder` already null, that piece is ignored.
    this.cleanup()
    if (recorder && recorder.state !== 'inactive') recorder.stop()
    console.log('[AudioRecorder] Recording cancelled')
  }

  cleanup(): void {
    closeMicrophone(this.audioStream ?? undefined)
    this.audioStream = null
    this.mediaRecorder = null
    this.audioChunks = []
  }

  getIsRecording = () => this.isRecording
  getAudioStream = () => this.audioStream
  /**
   * Returns null unless the microphone is open. `cleanup` doesn't end the monitor, so whoever
   * creates it must call its `destroy`.
   */
  createAudioLevelMonitor = () =>
    this.audioStream ? new AudioLevelMonitor(this.audioStream) : null

  destroy(): void {
    this.cancelRecording()
    this.removeAllListeners()
  }
}
