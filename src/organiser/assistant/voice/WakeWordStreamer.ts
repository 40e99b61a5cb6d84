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

/** Speech is far from full loudness: so much more, and it fills the meter. */
const LEVEL_GAIN = 5

/** Keeps the microphone open and lets the hub listen for the wake word. */
export class WakeWordStreamer extends Emitter<StreamerEvents> {
  private socket: HubSocket | null = null
  private microphone: PcmMicrophone | null = null
  /** A person may turn it off again while the browser still asks whether the microphone may be used. */
  private wanted: object | null = null

  get active(): boolean {
    return this.microphone !== null
  }

  /** Unplugged, or taken by another program: nobody is to believe that the home still listens. */
  private async lose() {
    await this.stop()
    this.emit('error', 'The microphone was disconnected')
  }

  /** Connections come and go while the microphone stays open. */
  setSocket(socket: HubSocket | null): void {
    this.socket = socket
  }

  async start(): Promise<void> {
    if (this.wanted) return
    const request = (this.wanted = {})
    try {
      const microphone = await openPcmMicrophone((samples) => this.hear(samples))
      if (this.wanted !== request) return await microphone.close()
      this.microphone = microphone
      const [track] = microphone.stream.getTracks()
      if (track) track.onended = () => void this.lose()
      this.send('agent:wakeword:start')
      this.emit('started')
    } catch (error) {
      if (this.wanted !== request) return
      this.wanted = null
      if (isMicrophoneRefused(error)) this.emit('permission-denied')
      else this.emit('error', (error as Error).message || 'Microphone access failed')
    }
  }

  async stop(): Promise<void> {
    this.wanted = null
    const microphone = this.microphone
    if (!microphone) return
    this.microphone = null
    await microphone.close()
    this.send('agent:wakeword:stop')
    this.emit('level-change', 0)
    this.emit('stopped')
  }

  /** Tells the hub that the request has been said, without waiting for silence. */
  commitCapture(): void {
    this.send('agent:wakeword:commit')
  }

  emitChunk(samples: Int16Array<ArrayBuffer>): void {
    this.send('agent:wakeword:audio', samples.buffer)
  }

  private hear(samples: Float32Array) {
    if (!this.active) return
    const squares = samples.reduce((sum, sample) => sum + sample * sample, 0)
    this.emit('level-change', Math.min(1, Math.sqrt(squares / samples.length) * LEVEL_GAIN))
    this.emitChunk(floatTo16BitPcm(samples))
  }

  /** Nothing waits for a connection: old sound would be of no use. */
  private send(event: string, ...payload: ArrayBuffer[]) {
    if (this.socket?.connected) this.socket.emit(event, ...payload)
  }
}

export const wakeWordStreamer = new WakeWordStreamer()
