// @vitest-environment node
import { flushPromises } from '@vue/test-utils'
import { expect, test, vi } from 'vitest'
import { effectScope } from 'vue'
import { hub, runHub, signIn } from '../../../../tests/storeHub'
import { commandController } from '../zwave'
import { usePairing } from './usePairing'

runHub()

const over = vi.fn()
/**
 * `usePairing` registers its cleanup with `onScopeDispose`, which needs an active scope. The scope
 * takes the place of a component here, and stopping it acts as closing the tab. Each call has its
 * own pairing state, but all use the same integration.
 */
function openTab() {
  const scope = effectScope()
  return { scope, pairing: scope.run(() => usePairing('zwave', over))! }
}
const told = (command: string) => hub.journal.of(`POST /integrations/zwave/zwave/${command}`)

// Both ways of leaving mark the run as inactive while its start is still pending. That is the
// condition on which `begin` repeats the stop.
test.each([
  [
    'the user has stopped it',
    ({ pairing }: ReturnType<typeof openTab>) => void pairing.stop('including'),
  ],
  ['its tab was closed', ({ scope }: ReturnType<typeof openTab>) => scope.stop()],
])('pairing is stopped again if the hub starts it after %s', async (_, leave) => {
  await signIn()
  const tab = openTab()
  // The start stays pending until `hearStart` is called, which lets the stop overtake it.
  const hearStart = hub.faults.hold('POST /integrations/zwave/zwave/include')
  tab.pairing.start('including')
  await flushPromises()
  leave(tab)
  await vi.waitFor(() => expect(told('stop-inclusion')).toHaveLength(1))
  hearStart()
  // The first stop came from leaving. The second comes from `begin`, once the start has completed
  // and finds its run inactive.
  await vi.waitFor(() => expect(told('stop-inclusion')).toHaveLength(2))

  // A start from a fresh tab succeeds only if the controller was really left free.
  const next = openTab()
  next.pairing.start('excluding')
  await vi.waitFor(() => expect(told('exclude')).toMatchObject([{ status: 200 }]))
  await next.pairing.stop('excluding')
  expect(over).toHaveBeenCalled()
  for (const { scope } of [tab, next]) scope.stop()
})

test('pairing goes on for as long as the hub needs', async () => {
  await signIn()
  const { scope, pairing } = openTab()
  const hearStart = hub.faults.hold('POST /integrations/zwave/zwave/include')
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  pairing.start('including')
  // Ten simulated minutes. If the start had a timeout, `begin` would switch `including` off and
  // set `refusal`.
  await vi.advanceTimersByTimeAsync(600_000)
  vi.useRealTimers()
  await flushPromises()
  expect(pairing).toMatchObject({ including: true, refusal: '' })
  hearStart()
  await vi.waitFor(() => expect(told('include')).toHaveLength(1))
  await pairing.stop('including')
  scope.stop()
})

test('pairing can be started again if the hub responds to the first start only much later', async () => {
  await signIn()
  const { scope, pairing } = openTab()
  const call = 'POST /integrations/zwave/zwave/include'
  // Longer than the 3000 ms that a new start waits for the previous one, so the second start is
  // sent while the first is still unanswered.
  hub.faults.delay(call, 4000)
  hub.faults.fail(call, 200, {})
  pairing.start('including')
  await pairing.stop('including')
  pairing.start('including')
  await vi.waitFor(() => expect(told('include')).toHaveLength(1))
  await vi.waitFor(() => expect(told('include')).toHaveLength(2))
  // Another request makes sure that the late response has arrived. It must not stop the second run.
  await pairing.grant([])
  await pairing.stop('including')
  // One stop for each call of `stop`. A third would mean that the late response had ended the
  // second run.
  expect(told('stop-inclusion')).toHaveLength(2)
  scope.stop()
})

test('closing a dialog answers the hub only on the screen that started the pairing', async () => {
  await signIn()
  const [first, second] = [openTab(), openTab()]
  first.pairing.start('including')
  // The screen that didn't start the pairing comes first, so `index` is also the number of answers
  // expected so far: 0 after it, 1 after the other.
  const screens = [second.pairing, first.pairing]
  hub.hub.emit('zwave:s2:grant-request', { integrationId: 'zwave' })
  hub.hub.emit('zwave:s2:dsk-request', { integrationId: 'zwave', dsk: '12345-67890' })
  for (const pairing of screens) await vi.waitFor(() => expect(pairing.keyRequest).not.toBeNull())

  for (const [index, pairing] of screens.entries()) {
    await pairing.dismissGrant()
    // Closing the first dialog must leave the key request open. Its text is '12345-67890' without
    // the first five characters.
    expect(pairing).toMatchObject({ isGranting: false, keyRequest: { remainingKey: '-67890' } })
    await pairing.dismissKeyRequest()
    expect(pairing.keyRequest).toBeNull()
    expect([told('s2-grant'), told('s2-verify-dsk')].map(({ length }) => length)).toEqual([
      index,
      index,
    ])
  }
  await first.pairing.stop('including')
  for (const { scope } of [first, second]) scope.stop()
})

test('a start without a response is stopped, because the hub may have received it', async () => {
  await signIn()
  const { scope, pairing } = openTab()
  hub.faults.fail('POST /integrations/zwave/zwave/include', 504, { error: 'No answer' })
  pairing.start('including')
  await vi.waitFor(() => expect(told('stop-inclusion')).toHaveLength(1))
  // `isBusy` stays false because a 504 counts as an unavailable hub, not as a refusal.
  expect(pairing).toMatchObject({ including: false, refusal: 'No answer', isBusy: false })
  scope.stop()
})

test('a controller that was left in pairing mode can be freed', async () => {
  await signIn()
  // Sent past `usePairing`, so the tab knows nothing of this mode, as if another user had started
  // it.
  await commandController('zwave', 'include', {})
  const { scope, pairing } = openTab()
  pairing.start('excluding')
  await vi.waitFor(() => expect(pairing.isBusy).toBe(true))
  expect(pairing.refusal).toContain('busy')
  await pairing.stopAllModes()
  expect(pairing).toMatchObject({ isBusy: false, refusal: '' })
  pairing.start('including')
  // The last entry is checked because the journal also holds the start that was sent directly.
  await vi.waitFor(() => expect(told('include').at(-1)).toMatchObject({ status: 200 }))
  expect(pairing.including).toBe(true)
  await pairing.stop('including')
  scope.stop()
})
