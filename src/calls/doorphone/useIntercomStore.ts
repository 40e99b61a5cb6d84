import { defineStore } from 'pinia'
import { computed, ref } from 'vue'

/** A camera at which somebody can ring; its `id` is the camera's. */
export interface SipDevice {
  id: string
  cameraName: string
  liveStatus?: { online?: boolean }
}

export interface IntercomCall {
  id: string
  cameraId: string
}

export const useIntercomStore = defineStore('intercom', () => {
  const sipDevices = ref<SipDevice[]>([])
  const onlineDevices = computed(() => sipDevices.value.filter((item) => item.liveStatus?.online))
  const activeCall = ref<IntercomCall | null>(null)
  const error = ref<string | null>(null)

  async function initialize(): Promise<void> {}
  async function loadSIPDevices(): Promise<void> {}
  async function callDevice(_cameraId: string): Promise<IntercomCall | null> {
    return null
  }

  return {
    sipDevices,
    onlineDevices,
    activeCall,
    error,
    initialize,
    loadSIPDevices,
    callDevice,
  }
})
