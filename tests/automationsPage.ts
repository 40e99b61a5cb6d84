import { createPinia } from 'pinia'
import { createApp, h } from 'vue'
import { loadRuntimeConfig } from '@/core/runtimeConfig'
// Without it requests would carry nobody's sign-in.
import '@/core/useAuthStore'
import DeviceAutomationsTab from '@/devices/automations/DeviceAutomationsTab.vue'
import UiConfirmHost from '@/ui/UiConfirmHost.vue'
import '@/ui/theme.css'

/** The automations of one device alone, as the device's settings show them. */
const showAutomations = (deviceId: string, deviceType: string) =>
  createApp(() => [h(DeviceAutomationsTab, { deviceId, deviceType }), h(UiConfirmHost)])
    .use(createPinia())
    .mount(document.body)
export type ShowAutomations = typeof showAutomations

await loadRuntimeConfig()
Object.assign(window, { showAutomations })
