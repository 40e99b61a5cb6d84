import { createPinia } from 'pinia'
import { createApp, h } from 'vue'
import { loadRuntimeConfig } from '@/core/runtimeConfig'
// Importing the auth store makes requests carry the user's access token.
import '@/core/useAuthStore'
import DeviceAutomationsTab from '@/devices/automations/DeviceAutomationsTab.vue'
import UiConfirmHost from '@/ui/UiConfirmHost.vue'
import '@/ui/theme.css'

/** Shows only the automations tab of a device's settings. */
const showAutomations = (deviceId: string, deviceType: string) =>
  createApp(() => [h(DeviceAutomationsTab, { deviceId, deviceType }), h(UiConfirmHost)])
    .use(createPinia())
    .mount(document.body)
export type ShowAutomations = typeof showAutomations

await loadRuntimeConfig()
Object.assign(window, { showAutomations })
