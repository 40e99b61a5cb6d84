import { onScopeDispose, ref } from 'vue'
import { enqueueAudio } from '@/media/audio/audioQueue'
import {
  playBroadcastChunk,
  startBroadcastPlayback,
  stopBroadcastPlayback,
} from '@/media/audio/broadcast'
import { stopSpeaking, speak } from '@/media/audio/speech'
import { useToast } from '@/shell/useToast'
import { onPanelCommand } from '../commands'
import { useThisPanelStore } from '../useThisPanelStore'

const SHOWN_MS = 10_000

/** Receives the announcements for a wall panel: texts, recordings and live speech. */
export function useAnnouncements() {
  const thisPanel = useThisPanelStore()
  const announcement = ref<{ text: string; priority: 'normal' | 'urgent' } | null>(null)
  let timer: ReturnType<typeof setTimeout> | undefined

  function dismissAnnouncement() {
    clearTimeout(timer)
    if (announcement.value) stopSpeaking()
    announcement.value = null
  }

  function showText(text: string, priority: 'normal' | 'urgent') {
    dismissAnnouncement()
    announcement.value = { text, priority }
    timer = setTimeout(() => (announcement.value = null), SHOWN_MS)
  }

  onPanelCommand('announce', ({ text, priority = 'normal', volume, audioUrl }) => {
    if (text) showText(text, priority)
    const level = Math.min(1, Math.max(0, (volume ?? thisPanel.volume) / 100))
    if (!audioUrl) return void (text && speak(text, level))
    // The text of an earlier announcement may still be read aloud. Stop that, so that the recording
    // can be understood.
    stopSpeaking()
    enqueueAudio(audioUrl, priority, level).catch(() => {
      // If there is a text, the user can read the announcement, so don't report the failure.
      if (!text) useToast().warning('An announcement could not be played')
    })
  })

  onPanelCommand('announce:broadcast:start', startBroadcastPlayback)
  onPanelCommand('announce:broadcast:chunk', ({ data }) => {
    const bytes = toArrayBuffer(data)
    if (bytes) playBroadcastChunk(bytes)
  })
  onPanelCommand('announce:broadcast:stop', stopBroadcastPlayback)

  onScopeDispose(() => {
    dismissAnnouncement()
    stopBroadcastPlayback()
  })

  return { announcement, dismissAnnouncement }
}

/**
 * Returns the samples as an ArrayBuffer. Hubs send them as bytes, as an array of numbers, or as an
 * object with numbered keys.
 */
export function toArrayBuffer(data: unknown): ArrayBuffer | null {
  if (data instanceof ArrayBuffer) return data
  if (ArrayBuffer.isView(data)) {
    return new Uint8Array(data.buffer, data.byteOffset, data.byteLength).slice().buffer
  }
  if (typeof data !== 'object' || data === null) return null
  return Uint8Array.from(Object.values(data) as number[]).buffer
}
