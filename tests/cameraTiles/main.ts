import { createPinia } from 'pinia'
import { createApp } from 'vue'
import App from '@/App.vue'
import { appRouter } from '@/core/router'
import { loadRuntimeConfig } from '@/core/runtimeConfig'
import { createAppI18n } from '@/locales'
import '@/ui/theme.css'
import CameraTiles from './CameraTiles.vue'

/* The client, with one more page that shows a tile for each camera. */

appRouter.addRoute({ path: '/tiles', component: CameraTiles })
await loadRuntimeConfig()
createApp(App).use(createPinia()).use(createAppI18n()).use(appRouter).mount('#app')
