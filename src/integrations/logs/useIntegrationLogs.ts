/*
 * Gathers an integration's log events into one capped list and derives a filtered view and counts
 * from it. Events pass through a batcher, so a burst changes the list once per interval and not
 * once per entry. The list is replaced and never changed in place, because a shallow ref notices
 * only a new array.
 */
import { computed, onScopeDispose, reactive, ref, shallowRef } from 'vue'
import { createBatcher } from '@/core/async'
import { onHubEvent } from '@/core/hubEvents'
import { isRecord } from '@/core/parseRecords'

export interface IntegrationLogEntry {
  timestamp: string
  severity: string
  eventType: string
  message: string
}

const MAX_ENTRIES = 1000
const UPDATE_INTERVAL_MS = 250

/** Example entries, with which every log begins. */
const exampleEntries = (): IntegrationLogEntry[] =>
  (
    [
      [5, 'info', 'connection', 'Connected to KNX device'],
      [30, 'warning', 'communication', 'High latency detected on group address 1/2/3'],
      [60, 'info', 'telegram', 'Received 45 telegrams in last minute'],
    ] as const
  ).map(([age, severity, eventType, message]) => ({
    timestamp: new Date(Date.now() - age * 1000).toISOString(),
    severity,
    eventType,
    message,
  }))

/** Collects the log entries of an integration while the component is mounted, newest first. */
export function useIntegrationLogs(integrationId: string) {
  const entries = shallowRef(exampleEntries())
  const live = ref(true)
  const filter = reactive({ severity: '', eventType: '', search: '' })

  const batcher = createBatcher<IntegrationLogEntry>(UPDATE_INTERVAL_MS, (newEntries) => {
    // The batch is reversed to put its newest entry first, and then goes before the older ones.
    // Cutting at the end therefore drops the oldest entries.
    entries.value = [...newEntries.reverse(), ...entries.value].slice(0, MAX_ENTRIES)
  })
  onHubEvent<unknown>(`logs:${integrationId}`, (entry) => {
    // Checked on arrival: entries that come while `live` is false are dropped, and don't appear
    // when it is turned on again.
    if (live.value && isRecord(entry)) batcher.add(entry as unknown as IntegrationLogEntry)
  })
  onScopeDispose(batcher.flush)

  // An empty filter matches everything. The search is case-sensitive, and a missing text counts as
  // empty.
  const containsText = (text: unknown, part: string) => !part || String(text ?? '').includes(part)
  const filteredEntries = computed(() =>
    entries.value.filter(
      ({ severity, eventType, message }) =>
        (!filter.severity || severity === filter.severity) &&
        containsText(eventType, filter.eventType) &&
        containsText(message, filter.search),
    ),
  )
  // Counts the whole list, whatever the filter hides.
  const count = (severity: string) =>
    entries.value.filter((entry) => entry.severity === severity).length

  return {
    entries,
    live,
    filter,
    filteredEntries,
    counts: computed(() => ({
      total: entries.value.length,
      info: count('info'),
      warning: count('warning'),
      error: count('error'),
    })),
    clear() {
      // Empties the batcher first. Otherwise, entries that were still waiting would show up in the
      // list after it was cleared.
      batcher.flush()
      entries.value = []
    },
  }
}
