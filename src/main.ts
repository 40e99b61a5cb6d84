import { createPinia } from 'pinia'
import { createApp } from 'vue'
import App from './App.vue'
import { afterFirstScreen, beginFirstScreen } from './core/firstScreen'
import { setupPwa } from './core/pwa'
import { appRouter } from './core/router'
import { loadRuntimeConfig } from './core/runtimeConfig'
import { createAppI18n } from './locales'
import { loadIconFont } from './ui/iconFont'
import './ui/ignoreSecondPress'
import './ui/theme.css'

// Start to load the icon font early. If it arrives after the first screen, that is laid out again.
void loadIconFont()

function mount() {
  createApp(App).use(createPinia()).use(createAppI18n()).use(appRouter).mount('#app')
}

const { mode } = await loadRuntimeConfig()
console.log('[Yavo] Runtime config loaded:', mode)
beginFirstScreen()
try {
  mount()
} catch (error) {
  console.error('[Yavo] Failed to start, trying once more:', error)
  mount()
}
void afterFirstScreen().then(setupPwa)
