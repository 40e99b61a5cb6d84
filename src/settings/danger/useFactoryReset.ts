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
let ticking: ReturnType<typeof setInterval> | undefined
/** The hub has erased its data and restarts. */
let isErased = false

function stop() {
  clearInterval(ticking)
  reset.countdown = 0
}

function end() {
  reset.resetting = isErased = false
}

onSessionEnd(() => {
  stop()
  end()
})
onHubConnect(() => {
  if (isErased) end()
})

async function begin(typed: string) {
  if (typed !== CONFIRMATION) return noticeDialog(`Type "${CONFIRMATION}"`)
  if (reset.countdown > 0 || reset.resetting) return
  const isSame = sameSession()
  const isSure = await confirmDialog({
    title: 'FINAL WARNING. All data deleted. Continue?',
    danger: true,
  })
  if (!isSure || !isSame()) return
  reset.countdown = WAIT_SECONDS
  const begun = Date.now()
  ticking = setInterval(() => {
    const isLate = hasSlept(begun)
    if (--reset.countdown > 0 && !isLate) return
    stop()
    if (isLate)
      void noticeDialog('Nothing has been deleted', 'This device went to sleep in the meantime.')
    else void send()
  }, 1000)
}

async function send() {
  reset.resetting = true
  try {
    const confirmation = CONFIRMATION
    await apiSend('POST', '/system/reset/factory', { confirmation }, { slow: true })
    isErased = true
    void noticeDialog('Factory reset initiated.')
  } catch (error) {
    end()
    void noticeDialog(`Error: ${reasonOf(error)}`)
  }
}

/**
 * Returns the state of the factory reset and the function that begins it. All components share
 * them.
 */
export const useFactoryReset = () => ({ reset, begin })
