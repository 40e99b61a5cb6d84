import { defineStore } from 'pinia'
import { computed, watch } from 'vue'
import { apiPath } from '@/core/apiPath'
import { onHubEvent } from '@/core/hubEvents'
import { playAlarmSoundOnce } from './alarmPlayer'
import { editableHubList } from './editableHubList'
import type { Timer } from './types'

const TICK_MS = 500

/**
 * Countdown timers. They run on the hub, which reports their time now and then; between its reports
 * this client counts down itself.
 */
export const useTimersStore = defineStore('timers', () => {
  const timers = editableHubList<Timer>(
    'timers',
    { label: '', duration: 0, remainingSeconds: 0, status: 'idle' },
    { status: 'idle' },
    (timer, others) => [timer, ...others],
  )

  const createTimer = (fields: Pick<Timer, 'label' | 'sound' | 'duration'>) => timers.create(fields)
  const startTimer = (id: string) => timers.change('PATCH', id, apiPath`/timers/${id}/start`)
  const pauseTimer = (id: string) => timers.change('PATCH', id, apiPath`/timers/${id}/pause`)
  const resetTimer = (id: string) => timers.change('PATCH', id, apiPath`/timers/${id}/reset`)
  const deleteTimer = (id: string) => timers.delete(id, apiPath`/timers/${id}`)

  /**
   * Updates the remaining time. At zero the timer stays "running" until the hub reports that it has
   * ended.
   */
  function countDown() {
    const now = Date.now()
    for (const [index, timer] of timers.list.value.entries()) {
      const { status, startedAt, duration, remainingSeconds } = timer
      if (status !== 'running' || !startedAt) continue
      const elapsed = Math.floor((now - Date.parse(startedAt)) / 1000)
      const secondsLeft = Math.max(0, duration - elapsed)
      if (secondsLeft === remainingSeconds) continue
      // Don't call `timers.update` here. If the list is being loaded, `update` repeats its change
      // on the response, and would undo a reset that the response contains.
      timers.list.value = timers.list.value.with(index, { ...timer, remainingSeconds: secondsLeft })
    }
  }
  const isAnyRunning = computed(() => timers.list.value.some(({ status }) => status === 'running'))
  watch(isAnyRunning, (running, _, onCleanup) => {
    if (!running) return
    const ticker = setInterval(countDown, TICK_MS)
    onCleanup(() => clearInterval(ticker))
  })

  onHubEvent<Pick<Timer, 'status' | 'remainingSeconds'> & { timerId: string }>(
    'timer:update',
    ({ timerId, status, remainingSeconds }) => {
      const now = Date.now()
      timers.update(timerId, (timer) => {
        const updated = { ...timer, status, remainingSeconds }
        if (status !== 'running' || timer.status === 'running') return updated
        // The timer was started on another device. The event doesn't contain `startedAt`, so
        // calculate it from the remaining time.
        const secondsPassed = timer.duration - remainingSeconds
        return { ...updated, startedAt: new Date(now - secondsPassed * 1000).toISOString() }
      })
    },
  )
  onHubEvent<{ timerId: string; sound: string }>('timer:complete', ({ timerId, sound }) => {
    timers.update(timerId, { status: 'completed', remainingSeconds: 0, startedAt: null })
    playAlarmSoundOnce(sound).catch((reason) =>
      console.error('[TimersStore] Failed to sound the timer:', reason),
    )
  })

  return {
    timers: timers.list,
    loading: timers.loading,
    error: timers.error,
    fetchTimers: () => timers.load(),
    reread: timers.reread,
    createTimer,
    startTimer,
    pauseTimer,
    resetTimer,
    deleteTimer,
  }
})
