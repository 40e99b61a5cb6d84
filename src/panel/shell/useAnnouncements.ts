import { onScopeDispose, ref } from 'vue'
import { enqueueAudio } from '@/media/audio/audioQueue'
import {
  playBroadcastChunk,
  startBroadcastPlayback,
  stopBroadcastPlayback,
} from '@/media/audio/broadcast'
import { silence, speak } from '@/media/audio/speech'
import { useToast } from '@/shell/useToast'
import { onPanelCommand } from '../commands'
import { useThisPanelStore } from '../useThisPanelStore'

const SHOWN_MS = 10_000

/** What the household is told through its walls: a text, a recording, or somebody who speaks now. */
export function useAnnouncements() {
  const self = useThisPanelStore()
  const announcement = ref<{ text: string; priority: 'normal' | 'urgent' } | null>(null)
  let timer: ReturnType<typeof setTimeout> | undefined

  function dismissAnnouncement() {
    clearTimeout(timer)
    if (announcement.value) silence()
    announcement.value = null
  }

  function show(text: string, priority: 'normal' | 'urgent') {
    dismissAnnouncement()
    announcement.value = { text, priority }
    timer = setTimeout(() => (announcement.value = null), SHOWN_MS)
  }

  onPanelCommand('announce', ({ text, priority = 'normal', volume, audioUrl }) => {
    if (text) show(text, priority)
    const level = Math.min(1, Math.max(0, (volume ?? self.volume) / 100))
    if (!audioUrl) return void (text && speak(text, level))
    // The text before may still be read out, long after its banner went.
    silence()
    enqueueAudio(audioUrl, priority, level).catch(() => {
      // Of a recording alone nobody would know.
      if (!text) useToast().warning('An announcement could not be played')
    })
  })

  onPanelCommand('announce:broadcast:start', startBroadcastPlayback)
  onPanelCommand('announce:broadcast:chunk', ({ data }) => {
    const bytes = bytesOf(data)
    if (bytes) playBroadcastChunk(bytes)
  })
  onPanelCommand('announce:broadcast:stop', stopBroadcastPlayback)

  onScopeDispose(() => {
    dismissAnnouncement()
    stopBroadcastPlayback()
  })

  return { announcement, dismissAnnouncement }
}

/** Hubs send the samples as bytes, as a list of them, or as an object that counts them. */
export function bytesOf(data: unknown): ArrayBuffer | null {
  if (data instanceof ArrayBuffer) return data
  if (ArrayBuffer.isView(data)) {
    return new Uint8Array(data.buffer, data.byteOffset, data.byteLength).slice().buffer
  }
  if (typeof data !== 'object' || data === null) return null
  return Uint8Array.from(Object.values(data) as number[]).buffer
}
