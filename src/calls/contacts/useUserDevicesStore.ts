import { defineStore } from 'pinia'
import { ref, shallowRef } from 'vue'
import { apiPath } from '@/core/apiPath'
import { latestWins } from '@/core/async'
import { onHubConnect, onHubEvent } from '@/core/hubEvents'
import { hubList } from '@/core/hubList'
import { onSessionEnd } from '@/core/session'
import { apiJson, apiSend } from '@/core/transport'
import { useToast } from '@/shell/useToast'
import { reasonOf } from '@/ui/useActions'
import type { Announcement } from '../announcements/hearAnnouncements'
import type { UserDevice } from './userDevices'

const ANNOUNCEMENT_MS = 10_000

/** The apps of the household's people, and what is announced to them. */
export const useUserDevicesStore = defineStore('userDevices', () => {
  const devices = shallowRef<UserDevice[]>([])
  const loading = ref(false)
  /** The first load is over, well or badly. */
  const initialized = ref(false)
  const error = ref<string | null>(null)
  const latest = latestWins()
  /** Told while the list was on its way: it may be older. */
  let news: (() => void)[] = []

  async function fetchOnline() {
    const isLatest = latest()
    loading.value = true
    error.value = null
    news = []
    try {
      const answer = hubList<UserDevice>(await apiJson('/connected-devices'), 'id', {
        isOnline: false,
      })
      if (!isLatest()) return
      devices.value = answer
      news.forEach((apply) => apply())
    } catch (reason) {
      if (isLatest()) error.value = reasonOf(reason)
      throw reason
    } finally {
      if (isLatest()) {
        loading.value = false
        initialized.value = true
      }
    }
  }

  async function renameDevice(id: string, name: string) {
    const renamed = await apiSend<UserDevice>('PATCH', apiPath`/connected-devices/${id}`, { name })
    change(id, renamed)
  }

  const change = (id: string, changes: Partial<UserDevice>) => {
    devices.value = devices.value.map((device) =>
      device.id === id ? { ...device, ...changes } : device,
    )
  }

  function hear<P extends { id: string }>(event: string, apply: (payload: P) => void) {
    onHubEvent<P>(`userDevice:${event}`, (payload) => {
      apply(payload)
      if (loading.value) news.push(() => apply(payload))
    })
  }
  hear<UserDevice>('online', (device) => {
    if (devices.value.some(({ id }) => id === device.id)) {
      change(device.id, { ...device, isOnline: true })
    } else devices.value = [...devices.value, device]
  })
  hear('offline', ({ id }) => change(id, { isOnline: false }))
  hear<UserDevice>('renamed', ({ id, name }) => change(id, { name }))
  hear<UserDevice>('capabilities', ({ id, hasCamera, hasMicrophone }) =>
    change(id, { hasCamera, hasMicrophone }),
  )
  onHubConnect(() => {
    // Who came and went meanwhile is known only to the hub.
    if (initialized.value) fetchOnline().catch(() => {})
  })

  onHubEvent<Announcement>('userDevice:announce', ({ text }) => {
    if (text) useToast().info(`📢 ${text}`, ANNOUNCEMENT_MS)
  })

  onSessionEnd(() => {
    latest.drop()
    devices.value = []
    loading.value = false
    initialized.value = false
    error.value = null
  })

  return { devices, loading, initialized, error, fetchOnline, renameDevice }
})
