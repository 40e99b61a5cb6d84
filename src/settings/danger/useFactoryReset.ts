import { reactive } from 'vue'
import { hasSlept } from '@/core/async'
import { onHubConnect } from '@/core/hubEvents'
import { onSessionEnd, sameSession } from '@/core/session'
import { apiSend } from '@/core/transport'
import { confirmDialog, noticeDialog } from '@/ui/confirmDialog'
import { reasonOf } from '@/ui/useActions'

export const CONFIRMATION = 'DELETE'
const WAIT_SECONDS = 30

/*
 * The countdown continues when the user leaves the page. It stops when they sign out or connect to
 * another hub, because otherwise that hub would be erased.
 */
const reset = reactive({ countdown: 0, resetting: false })
let countdownTimer: ReturnType<typeof setInterval> | undefined
/** True if the hub has erased its data and is restarting. */
let isErased = false

function stopCountdown() {
  clearInterval(countdownTimer)
  reset.countdown = 0
}

function finishReset() {
  reset.resetting = isErased = false
}

onSessionEnd(() => {
  stopCountdown()
  finishReset()
})
onHubConnect(() => {
  if (isErased) finishReset()
})

async function begin(typedText: string) {
  if (typedText !== CONFIRMATION) return noticeDialog(`Type "${CONFIRMATION}"`)
  if (reset.countdown > 0 || reset.resetting) return
  const isSameSession = sameSession()
  const isSure = await confirmDialog({
    title: 'FINAL WARNING. All data deleted. Continue?',
    danger: true,
  })
  if (!isSure || !isSameSession()) return
  reset.countdown = WAIT_SECONDS
  const startedAt = Date.now()
  countdownTimer = setInterval(() => {
    const hasDeviceSlept = hasSlept(startedAt)
    if (--reset.countdown > 0 && !hasDeviceSlept) return
    stopCountdown()
    if (hasDeviceSlept)
      void noticeDialog('Nothing has been deleted', 'This device went to sleep in the meantime.')
    else void eraseHub()
  }, 1000)
}

async function eraseHub() {
  reset.resetting = true
  try {
    const confirmation = CONFIRMATION
    await apiSend('POST', '/system/reset/factory', { confirmation }, { slow: true })
    isErased = true
    void noticeDialog('Factory reset initiated.')
  } catch (error) {
    finishReset()
    void noticeDialog(`Error: ${reasonOf(error)}`)
  }
}

/**
 * Returns the state of the factory reset and the function that begins it. All components share the
 * same state, because the countdown continues when the user leaves the page.
 */
export const useFactoryReset = () => ({ reset, begin })
