/*
 * Connects the hub's announcement events to this device's audio output. Live broadcasts arrive as
 * a start, chunks and a stop, while a finished announcement arrives as one event. It has to be
 * called within an effect scope, whose end also stops a broadcast that is still playing.
 */
import { onScopeDispose } from 'vue'
import { onHubEvent } from '@/core/hubEvents'
import { enqueueAudio } from '@/media/audio/audioQueue'
import {
  playBroadcastChunk,
  startBroadcastPlayback,
  stopBroadcastPlayback,
} from '@/media/audio/broadcast'
import { speak } from '@/media/audio/speech'
import { useToast } from '@/shell/useToast'

const DEFAULT_VOLUME = 80

/** An announcement to the household: a text, a recording, or both. */
export interface Announcement {
  text?: string | null
  audioUrl?: string | null
  /** 0 to 100. */
  volume?: number | null
}

/** Plays announcements on this device: live ones, recordings, and texts, which are read aloud. */
export function playAnnouncements() {
  onHubEvent('userDevice:broadcast:start', startBroadcastPlayback)
  onHubEvent<{ data: ArrayBuffer }>('userDevice:broadcast:chunk', ({ data }) =>
    playBroadcastChunk(data),
  )
  onHubEvent('userDevice:broadcast:stop', stopBroadcastPlayback)
  onScopeDispose(stopBroadcastPlayback)

  onHubEvent<Announcement>('userDevice:announce', ({ text, audioUrl, volume }) => {
    // Converts to the range 0 to 1: 150 becomes 1, and a missing volume 0.8. A volume of 0 stays
    // silent, because `??` replaces only null and undefined.
    const loudness = Math.min(100, Math.max(0, volume ?? DEFAULT_VOLUME)) / 100
    if (!audioUrl) return void (text && speak(text, loudness))
    // If there is a recording, the text is only its fallback and isn't read out as well.
    enqueueAudio(audioUrl, 'normal', loudness).catch((error: unknown) => {
      console.warn('[Announcements] A recording could not be played:', error)
      if (text) void speak(text, loudness)
      else useToast().warning('An announcement could not be played')
    })
  })
}
