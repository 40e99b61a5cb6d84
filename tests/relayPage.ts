/*
 * Puts the client's functions and stores on `window.client`, where a test can call them from the
 * browser.
 */
import { createPinia, setActivePinia } from 'pinia'
import { openCloudHub } from '@/core/cloud/openCloudHub'
import { hubOnline } from '@/core/hubEvents'
import { loadRuntimeConfig } from '@/core/runtimeConfig'
import { apiDelete, apiJson } from '@/core/transport'
import { useAuthStore } from '@/core/useAuthStore'
import { useDeviceControl } from '@/devices/model/useDeviceControl'
import { useEntitiesStore } from '@/devices/model/useEntitiesStore'

/** The client's stores and requests without any screen, for tests of the relay. */
const client = {
  apiDelete,
  apiJson,
  openCloudHub,
  // A function, so that each call reads the current value.
  isOnline: () => hubOnline.value,
  auth: useAuthStore,
  home: useEntitiesStore,
  control: useDeviceControl,
}
export type Client = typeof client

// Stores used outside a component need an active Pinia.
setActivePinia(createPinia())
await loadRuntimeConfig()
// This comes last, so `client` appears once the configuration has loaded.
Object.assign(window, { client })
