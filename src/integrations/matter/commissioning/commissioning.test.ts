// @vitest-environment node
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { effectScope, watch, type EffectScope } from 'vue'
import { hub, runHub, signIn } from '../../../../tests/storeHub'
import { matterMobile } from './matterMobile'
import { useMatterCommissioning } from './useMatterCommissioning'

/**
 * The mock factory below runs while the imports load, because `matterMobile` calls
 * `registerPlugin` at its top level. `vi.hoisted` creates these functions before that. A plain
 * constant would not be initialised yet, and the import would throw.
 */
const phone = vi.hoisted(() => ({
  checkPermissions: vi.fn(),
  requestPermissions: vi.fn(),
  commissionDevice: vi.fn(),
}))
vi.mock('@capacitor/core', () => ({ registerPlugin: () => phone }))

runHub()

const granted = { bluetooth: 'granted', camera: 'granted' }
// Each test starts as a native app with both permissions granted and a phone that adds "Lamp".
// `mockReset` also drops the calls and answers left by the test before, so the call assertions
// count only their own test.
beforeEach(() => {
  vi.stubGlobal('Capacitor', { isNativePlatform: () => true })
  phone.checkPermissions.mockReset().mockResolvedValue(granted)
  phone.requestPermissions.mockReset().mockResolvedValue(granted)
  phone.commissionDevice.mockReset().mockResolvedValue({ success: true, deviceName: 'Lamp' })
})
/**
 * The composable runs outside a component here, so nothing would end its scope by itself. Tests
 * that don't set `scope` pass through the `?.`.
 */
let scope: EffectScope | undefined
afterEach(() => scope?.stop())

/**
 * Keeps only the stage names, in the order of the calls. The texts that come with them are not
 * checked.
 */
async function commission() {
  const stages: string[] = []
  const onProgress = (stage: string) => stages.push(stage)
  const result = await matterMobile.commissionMatterDevice({ mode: 'wifi', onProgress })
  return { result, stages }
}

test('the phone requests missing permissions, then opens its own dialog', async () => {
  expect(await commission()).toEqual({
    result: { success: true, deviceNames: ['Lamp'] },
    stages: ['permissions', 'native_dialog'],
  })
  expect(phone.requestPermissions).not.toHaveBeenCalled()

  // One permission that isn't "granted" is enough to trigger the request. "permissions" is then
  // reported twice, once for the check and once for the request.
  phone.checkPermissions.mockResolvedValue({ ...granted, camera: 'prompt' })
  expect((await commission()).stages).toEqual(['permissions', 'permissions', 'native_dialog'])

  // The two runs above did open the dialog, so their calls have to be cleared before the last
  // assertion of this step. `checkPermissions` still answers "prompt" for the camera, so the
  // denied answer to the request decides.
  phone.commissionDevice.mockClear()
  phone.requestPermissions.mockResolvedValue({ ...granted, bluetooth: 'denied' })
  const error = 'Bluetooth and Camera permissions are required to add a Matter device.'
  expect((await commission()).result).toEqual({ success: false, error })
  expect(phone.commissionDevice).not.toHaveBeenCalled()

  // Without the native app the function returns before its first `onProgress`, so the list of
  // stages stays empty.
  vi.stubGlobal('Capacitor', undefined)
  expect(await commission()).toMatchObject({ result: { success: false }, stages: [] })
})

// A missing device name becomes "device", and an empty error text gets a default just like a
// missing one. The last two rows reject instead of answering, and still have to end as a result.
test.each([
  [{ success: true }, { success: true, deviceNames: ['device'] }],
  [
    { success: false, error: 'CANCELLED' },
    { success: false, error: 'CANCELLED' },
  ],
  [
    { success: false, error: '' },
    { success: false, error: 'Native commissioning failed.' },
  ],
  [new Error('No Bluetooth'), { success: false, error: 'No Bluetooth' }],
  [new Error(), { success: false, error: 'Unknown error during Matter commissioning.' }],
])("the phone's response %o is returned as a result", async (answer, result) => {
  if (answer instanceof Error) phone.commissionDevice.mockRejectedValue(answer)
  else phone.commissionDevice.mockResolvedValue(answer)
  expect((await commission()).result).toEqual(result)
})

/**
 * The first "matter" in the path is the integration's id, the second belongs to the route. The
 * same key makes the request fail and finds it in the journal.
 */
const call = 'POST /integrations/matter/matter/commission'

test('a code is sent to the hub, and the status shows its progress and errors', async () => {
  await signIn()
  scope = effectScope()
  const { addByHub, status, busy } = scope.run(() => useMatterCommissioning('matter'))!
  const told: string[] = []
  // With the default flush, texts that replace each other within one tick would be merged and only
  // the last recorded. The sync flush records each change.
  watch(status, (text) => told.push(text), { flush: 'sync' })
  const added = vi.fn()

  // A blank code returns before the request, and the event after it belongs to another
  // integration, so neither may leave a trace in the journal or in `told`.
  await addByHub('   ', added)
  hub.hub.emit('matter:interview:progress', { integrationId: 'other', stage: 'a', message: 'b' })
  await addByHub('  3497-011-2332 ', added)
  await vi.waitFor(() => expect(told).toContain('🔍 attributes: Reading 12 attributes'))
  expect(told).toContain('📡 pairing: Opening a secure session')
  expect(told).toContain('✅ Added: Terrace Door Contact')
  expect(told.join()).not.toContain('a: b')
  expect(added).toHaveBeenCalledOnce()

  // The first call sets `busy` before it waits for anything, so the second call, with "12345678",
  // returns without a request. The status prefers `message` to `error`. The loop below removes
  // them one by one until the default text remains.
  hub.faults.fail(call, 500, { message: 'Its window has closed', error: 'E17' })
  const first = addByHub(' MT:Y.K9042C00KA0648G00 ', added)
  expect(busy.value).toBe(true)
  await Promise.all([first, addByHub('12345678', added)])
  await vi.waitFor(() => expect(status.value).toBe('❌ Its window has closed'))
  for (const [answer, text] of [
    [{ error: 'E17' }, '❌ E17'],
    [{}, '❌ Commissioning failed'],
  ] as const) {
    hub.faults.fail(call, 500, answer)
    await addByHub('mt:12345678', added)
    expect(status.value).toBe(text)
  }
  // Still one call, from the first success: `onAdded` runs only after the hub has accepted the
  // code.
  expect(added).toHaveBeenCalledOnce()

  const mode = { commissioningMode: 'admin' }
  // Four requests for six calls, because the blank code and the one sent while busy are absent.
  // The codes arrive trimmed, and the prefix is compared with its case, so "mt:12345678" goes out
  // as a pairing code.
  expect(hub.journal.of(call).map(({ body }) => body)).toEqual([
    { method: 'pairingcode', pairingCode: '3497-011-2332', ...mode },
    { method: 'qrcode', qrCode: 'MT:Y.K9042C00KA0648G00', ...mode },
    { method: 'pairingcode', pairingCode: 'mt:12345678', ...mode },
    { method: 'pairingcode', pairingCode: 'mt:12345678', ...mode },
  ])
})
