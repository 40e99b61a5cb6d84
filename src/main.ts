import { createPinia, setActivePinia } from 'pinia'
import { createApp } from 'vue'
import App from './App.vue'
import { afterFirstScreen, beginFirstScreen } from './core/firstScreen'
import { setupPwa } from './core/pwa'
import { appRouter } from './core/router'
import { loadRuntimeConfig } from './core/runtimeConfig'
import { createAppI18n } from './locales'
import { useTouchPanelStore } from './panel/useTouchPanelStore'
import { loadIconFont } from './ui/iconFont'
import './ui/theme.css'

const pinia = createPinia()

// Icons that come after the first screen would have it laid out twice.
void loadIconFont()

function mount() {
  createApp(App).use(pinia).use(createAppI18n()).use(appRouter).mount('#app')
}

const { mode } = await loadRuntimeConfig()
console.log('[Yavo] Runtime config loaded:', mode)
setActivePinia(pinia)
// Nothing may take a wall panel for the browser of whoever was signed in there before.
await useTouchPanelStore()
  .restoreState()
  .catch((error) => console.error('[Yavo] Could not read who this device is:', error))
beginFirstScreen()
try {
  mount()
} catch (error) {
  console.error('[Yavo] Failed to start, trying once more:', error)
  mount()
}
void afterFirstScreen().then(setupPwa)
