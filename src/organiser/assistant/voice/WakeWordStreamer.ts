import type { HubSocket } from '@/core/useSocketStore'
import {
  floatTo16BitPcm,
  isMicrophoneRefused,
  openPcmMicrophone,
  type PcmMicrophone,
} from '@/media/audio/microphone'
import { Emitter } from './Emitter'

interface StreamerEvents {
  /** Loudness from 0 to 1. */
  'level-change': number
  started: void
  stopped: void
  error: string
  'permission-denied': void
}

/** Amplifies the level for the meter, because normal speech is far below full loudness. */
const LEVEL_GAIN = 5

/** Keeps the microphone open and streams it to the hub, which listens for the wake word. */
export class WakeWordStreamer extends Emitter<StreamerEvents> {
  private socket: HubSocket | null = null
  private microphone: PcmMicrophone | null = null
  /**
   * Identifies the latest call of `start`. If the user switches listening off while the browser
   * still asks for permission, `stop` clears this value. `start` then closes the microphone again.
   */
  private startRequest: object | null = null

  get active(): boolean {
    return this.microphone !== null
  }

  /**
   * Called when the microphone was unplugged or another program took it. Reports an error,
   * otherwise the user would believe that the assistant still listens.
   */
  private async handleLostMicrophone() {
    await this.stop()
    this.emit('error', 'The microphone was disconnected')
  }

  /**
   * Sets the socket to which the sound is sent. The socket can be replaced by a new one while the
   * microphone stays open.
   */
  setSocket(socket: HubSocket | null): void {
    this.socket = socket
  }

  async start(): Promise<void> {
    if (this.startRequest) return
    const request = (this.startRequest = {})
    try {
      const microphone = await openPcmMicrophone((samples) => this.handleSamples(samples))
      if (this.startRequest !== request) return await microphone.close()
      this.microphone = microphone
      const [track] = microphone.stream.getTracks()
      if (track) track.onended = () => void this.handleLostMicrophone()
      this.send('agent:wakeword:start')
      this.emit('started')
    } catch (error) {
      if (this.startRequest !== request) return
      this.startRequest = null
      if (isMicrophoneRefused(error)) this.emit('permission-denied')
      else this.emit('error', (error as Error).message || 'Microphone access failed')
    }
  }

  async stop(): Promise<void> {
    this.startRequest = null
    const microphone = this.microphone
    if (!microphone) return
    this.microphone = null
    await microphone.close()
    this.send('agent:wakeword:stop')
    this.emit('level-change', 0)
    this.emit('stopped')
  }

  /**
   * Tells the hub that the spoken request is complete. Otherwise the hub waits for a pause in the
   * speech.
   */
  commitCapture(): void {
    this.send('agent:wakeword:commit')
  }

  emitChunk(samples: Int16Array<ArrayBuffer>): void {
    this.send('agent:wakeword:audio', samples.buffer)
  }

  private handleSamples(samples: Float32Array) {
    if (!this.active) return
    const squares = samples.reduce((sum, sample) => sum + sample * sample, 0)
    this.emit('level-change', Math.min(1, Math.sqrt(squares / samples.length) * LEVEL_GAIN))
    this.emitChunk(floatTo16BitPcm(samples))
  }

  /**
   * Sends an event. Without a connection the event is dropped, because old sound would be of no use
   * later.
   */
  private send(event: string, ...payload: ArrayBuffer[]) {
    if (this.socket?.connected) this.socket.emit(event, ...payload)
  }
}

export const wakeWordStreamer = new WakeWordStreamer()
