import { defineStore } from 'pinia'
import { computed, watch } from 'vue'
import { apiPath } from '@/core/apiPath'
import { onHubEvent } from '@/core/hubEvents'
import { playAlarmSoundOnce } from './alarmPlayer'
import { hubRecords } from './hubRecords'
import type { Timer } from './types'

const TICK_MS = 500

/** Countdown timers. They run on the hub; between its reports this client counts along. */
export const useTimersStore = defineStore('timers', () => {
  const {
    records: timers,
    loading,
    error,
    ...list
  } = hubRecords<Timer>('timers', {
    label: '',
    duration: 0,
    remainingSeconds: 0,
    status: 'idle',
  })

  const fetchTimers = () => list.load()
  const createTimer = (fields: Pick<Timer, 'label' | 'sound' | 'duration'>) =>
    list.create(fields, (timer) => (timers.value = [timer, ...timers.value]))
  const startTimer = (id: string) => list.change('PATCH', id, apiPath`/timers/${id}/start`)
  const pauseTimer = (id: string) => list.change('PATCH', id, apiPath`/timers/${id}/pause`)
  const resetTimer = (id: string) => list.change('PATCH', id, apiPath`/timers/${id}/reset`)
  const deleteTimer = (id: string) => list.delete(id, apiPath`/timers/${id}`)

  /** That a timer is over, only the hub says. */
  function countDown() {
    const now = Date.now()
    for (const timer of timers.value) {
      if (timer.status !== 'running' || !timer.startedAt) continue
      const elapsed = Math.floor((now - Date.parse(timer.startedAt)) / 1000)
      timer.remainingSeconds = Math.max(0, timer.duration - elapsed)
    }
  }
  const isAnyRunning = computed(() => timers.value.some(({ status }) => status === 'running'))
  watch(isAnyRunning, (running, _, onCleanup) => {
    if (!running) return
    const ticker = setInterval(countDown, TICK_MS)
    onCleanup(() => clearInterval(ticker))
  })

  onHubEvent<Pick<Timer, 'status' | 'remainingSeconds'> & { timerId: string }>(
    'timer:update',
    ({ timerId, status, remainingSeconds }) => {
      const timer = list.find(timerId)
      if (!timer) return
      // Set going on another device: the record held here doesn't know since when it runs.
      if (status === 'running' && timer.status !== 'running') {
        const passed = timer.duration - remainingSeconds
        timer.startedAt = new Date(Date.now() - passed * 1000).toISOString()
      }
      Object.assign(timer, { status, remainingSeconds })
    },
  )
  onHubEvent<{ timerId: string; sound: string }>('timer:complete', ({ timerId, sound }) => {
    const timer = list.find(timerId)
    if (timer) Object.assign(timer, { status: 'completed', remainingSeconds: 0, startedAt: null })
    playAlarmSoundOnce(sound).catch((reason) =>
      console.error('[TimersStore] Failed to sound the timer:', reason),
    )
  })

  return {
    timers,
    loading,
    error,
    fetchTimers,
    reread: list.reread,
    createTimer,
    startTimer,
    pauseTimer,
    resetTimer,
    deleteTimer,
  }
})
