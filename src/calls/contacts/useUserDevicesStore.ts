/*
 * Keeps a list of devices that is filled by a request and then changed by hub events and renames.
 * These changes go through `liveDevices` as well, so that one made during a load isn't lost when
 * the older response arrives. The end of the session resets `initialized`.
 */
import { defineStore } from 'pinia'
import { ref } from 'vue'
import { apiPath } from '@/core/apiPath'
import { onHubEvent } from '@/core/hubEvents'
import { parseRecords } from '@/core/parseRecords'
import { liveList } from '@/core/liveList'
import { onSessionEnd, sameSession } from '@/core/session'
import { apiJson, apiSend } from '@/core/transport'
import { useToast } from '@/shell/useToast'
import type { Announcement } from '../announcements/playAnnouncements'
import type { UserDevice } from './userDevices'

const ANNOUNCEMENT_MS = 10_000

/**
 * The devices on which users run the app. When this device receives an announcement, the store
 * shows its text as a toast.
 */
export const useUserDevicesStore = defineStore('userDevices', () => {
  const requestDevices = async () =>
    parseRecords<UserDevice>(await apiJson('/connected-devices'), 'id', { isOnline: false })
  const liveDevices = liveList<UserDevice>({ read: requestDevices })
  const { list: devices, loading, error } = liveDevices
  /** True once the first load has ended, successfully or not. */
  const initialized = ref(false)

  /** Loads the list. If that fails, it sets `error` and throws. */
  async function fetchOnline() {
    // Taken before the request, so that a load that ends after a sign-out doesn't mark the next
    // session's list as loaded.
    const isSame = sameSession()
    // One request serves both steps: `load` puts its result into the list, and the last `await`
    // throws its error to the caller, after `initialized` is set.
    const answer = requestDevices()
    await liveDevices.load(() => answer)
    if (isSame()) initialized.value = true
    await answer
  }

  async function renameDevice(id: string, name: string) {
    const request = apiSend<UserDevice>('PATCH', apiPath`/connected-devices/${id}`, { name })
    await liveDevices.send(request, (renamed) => liveDevices.update(id, renamed))
  }

  onHubEvent<UserDevice>('userDevice:online', (device) => {
    liveDevices.add(device)
    // The event may lack `isOnline`, so it is set after the device's own fields.
    liveDevices.update(device.id, { ...device, isOnline: true })
  })
  onHubEvent<UserDevice>('userDevice:offline', ({ id }) =>
    liveDevices.update(id, { isOnline: false }),
  )
  onHubEvent<UserDevice>('userDevice:renamed', ({ id, name }) => liveDevices.update(id, { name }))
  onHubEvent<UserDevice>('userDevice:capabilities', ({ id, hasCamera, hasMicrophone }) =>
    liveDevices.update(id, { hasCamera, hasMicrophone }),
  )

  onHubEvent<Announcement>('userDevice:announce', ({ text }) => {
    if (text) useToast().info(`📢 ${text}`, ANNOUNCEMENT_MS)
  })

  onSessionEnd(() => (initialized.value = false))

  return { devices, loading, initialized, error, fetchOnline, renameDevice }
})
