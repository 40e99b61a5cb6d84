/*
 * Mounts the music bar and a button that opens the voice overlay. The configuration is awaited
 * before mounting, and the panel's state is restored afterwards.
 */
import { createPinia } from 'pinia'
import { createApp, h, ref } from 'vue'
import { loadRuntimeConfig } from '@/core/runtimeConfig'
import { useTouchPanelStore } from '@/core/useTouchPanelStore'
import { createAppI18n } from '@/locales'
import PanelVoiceOverlay from '@/panel/voice/PanelVoiceOverlay.vue'
import PanelAudioBar from '@/panel/zoneAudio/PanelAudioBar.vue'
import '@/ui/theme.css'

/** The audio player and the voice assistant of a wall panel, without the panel's pages. */
await loadRuntimeConfig()
const isSpeaking = ref(false)
createApp(() => [
  h('button', { onClick: () => (isSpeaking.value = true) }, 'Hey Yavo'),
  h(PanelAudioBar),
  isSpeaking.value && h(PanelVoiceOverlay, { onClose: () => (isSpeaking.value = false) }),
])
  .use(createPinia())
  .use(createAppI18n())
  .mount(document.body)
// This runs outside a component, so it needs the Pinia instance that the app has installed by now.
await useTouchPanelStore().restoreState()
