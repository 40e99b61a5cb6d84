/*
 * Holds the state behind a view of the alarm log: the chosen zone, its entries, and the progress
 * and error of the reading. `choose` sets the zone and starts `load`, which reads through the
 * security store. Results are written only while `isLatest` still holds, so a slow answer for the
 * former zone can't replace the newer one.
 */
import { reactive } from 'vue'
import { latestWins } from '@/core/async'
import { onSessionEnd } from '@/core/session'
import { reasonOf } from '@/ui/useActions'
import type { SecurityLogEntry } from '../types'
import { useSecurityStore } from '../useSecurityStore'
import { joinedLog } from './alarmLog'

const ENTRIES_A_ZONE = 20

export interface AlarmLog {
  /** Empty for all zones. */
  zoneId: string
  entries: SecurityLogEntry[]
  loading: boolean
  error: string
  load: () => Promise<void>
  choose: (zoneId: string) => void
}

/** What happened in one zone, or in all of them. A failed reading keeps what the last one brought. */
export function useAlarmLog(): AlarmLog {
  const store = useSecurityStore()
  const latest = latestWins()

  // For all zones, one failed request rejects the whole reading, so `load` keeps the old entries
  // instead of showing an incomplete list.
  const read = async (zoneId: string) =>
    zoneId
      ? store.fetchAlarmLog(zoneId)
      : joinedLog(
          await Promise.all(store.zones.map(({ id }) => store.fetchAlarmLog(id, ENTRIES_A_ZONE))),
        )

  const log = reactive<AlarmLog>({
    zoneId: '',
    entries: [],
    loading: false,
    error: '',
    async load() {
      const isLatest = latest()
      log.loading = true
      log.error = ''
      try {
        const entries = await read(log.zoneId)
        if (isLatest()) log.entries = entries
      } catch (error) {
        if (isLatest()) log.error = reasonOf(error)
      } finally {
        if (isLatest()) log.loading = false
      }
    },
    choose(zoneId) {
      log.zoneId = zoneId
      void log.load()
    },
  })

  onSessionEnd(() => {
    latest.drop()
    Object.assign(log, { zoneId: '', entries: [], loading: false, error: '' })
  })
  return log
}
