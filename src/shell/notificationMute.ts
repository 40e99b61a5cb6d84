import { ref } from 'vue'
import { readStored, writeStored } from '@/core/storage'

const KEY = 'notifications-muted'

/** Turns off beeps and spoken texts on this device. Toasts are still shown. */
export const notificationsMuted = ref(readStored(KEY) === 'true')

export function setNotificationsMuted(muted: boolean) {
  notificationsMuted.value = muted
  writeStored(KEY, String(muted))
}
