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
 * The devices on which users run the app. The store also shows a toast for each announcement to
 * them.
 */
export const useUserDevicesStore = defineStore('userDevices', () => {
  const read = async () =>
    parseRecords<UserDevice>(await apiJson('/connected-devices'), 'id', { isOnline: false })
  const live = liveList<UserDevice>({ read })
  const { list: devices, loading, error } = live
  /** True once the first load has ended, successfully or not. */
  const initialized = ref(false)

  /** Loads the list. If that fails, it sets `error` and throws. */
  async function fetchOnline() {
    const isSame = sameSession()
    const answer = read()
    await live.load(() => answer)
    if (isSame()) initialized.value = true
    await answer
  }

  async function renameDevice(id: string, name: string) {
    const request = apiSend<UserDevice>('PATCH', apiPath`/connected-devices/${id}`, { name })
    await live.send(request, (renamed) => live.update(id, renamed))
  }

  onHubEvent<UserDevice>('userDevice:online', (device) => {
    live.add(device)
    live.update(device.id, { ...device, isOnline: true })
  })
  onHubEvent<UserDevice>('userDevice:offline', ({ id }) => live.update(id, { isOnline: false }))
  onHubEvent<UserDevice>('userDevice:renamed', ({ id, name }) => live.update(id, { name }))
  onHubEvent<UserDevice>('userDevice:capabilities', ({ id, hasCamera, hasMicrophone }) =>
    live.update(id, { hasCamera, hasMicrophone }),
  )

  onHubEvent<Announcement>('userDevice:announce', ({ text }) => {
    if (text) useToast().info(`📢 ${text}`, ANNOUNCEMENT_MS)
  })

  onSessionEnd(() => (initialized.value = false))

  return { devices, loading, initialized, error, fetchOnline, renameDevice }
})
