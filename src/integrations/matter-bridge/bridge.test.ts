// @vitest-environment node
import { expect, test, vi } from 'vitest'
import { question } from '@/ui/confirmDialog'
import { hub, runHub, signIn } from '../../../tests/storeHub'
import { formatPairingCode } from './commissioning/pairingCode'
import { bridgeRequests, splitWords } from './devices/bridgeDevices'
import { useBridgeDeviceForm } from './devices/useBridgeDeviceForm'
import { isPasscode, newPasscode } from './settings/passcode'

runHub()

const path = '/integrations/matter-bridge/matter-bridge/devices'

/**
 * Signs in and creates a form as the devices tab would need it. The types are read once, up front,
 * because the form expects a function that returns them at once.
 */
async function open() {
  await signIn()
  const requests = bridgeRequests('matter-bridge')
  const types = await requests.readTypes()
  return { requests, editor: useBridgeDeviceForm(requests, () => types) }
}
/**
 * Reduces the form's mappings to pairs of key and value id, which is what choosing a device or
 * type decides.
 */
const mappings = ({ form }: ReturnType<typeof useBridgeDeviceForm>) =>
  form.valueMappings.map(({ valueKey, valueId }) => [valueKey, valueId])

// Also covers saving: mappings without a value are left out, and disabling the new device takes a
// second request.
test('a new device gets the default mappings of its type', async () => {
  const { requests, editor } = await open()
  await editor.add()
  editor.chooseType('ColorTemperatureLight')
  expect(mappings(editor)).toEqual([])
  editor.chooseDevice('bookshelf')
  expect(mappings(editor)).toEqual([
    ['on_off', 'bookshelf.on_off'],
    ['brightness', 'bookshelf.brightness'],
    ['color_temp', ''],
  ])
  // The type brought three mappings, so the added one has index 3. Choosing a value for it sets
  // its key and value id, but leaves the cluster and attribute of a new mapping.
  editor.addMapping()
  editor.chooseValue(editor.form.valueMappings[3]!, 'brightness')
  editor.form.enabled = false
  await editor.save()

  const body = hub.journal.of(`POST ${path}`)[0]!.body as { valueMappings: object[] }
  expect(Object.keys(body)).toEqual(['deviceId', 'matterDeviceType', 'valueMappings'])
  // Of the four mappings, `color_temp` has no value and is dropped, so the added one moves from
  // index 3 to 2.
  expect(body.valueMappings).toHaveLength(3)
  expect(body.valueMappings[2]).toEqual({
    valueId: 'bookshelf.brightness',
    valueKey: 'brightness',
    matterClusterId: 6,
    matterAttributeId: 0,
    direction: 'bidirectional',
    transformerConfig: null,
  })
  const added = (await requests.readDevices()).find(({ deviceId }) => deviceId === 'bookshelf')
  expect(added?.enabled).toBe(false)
})

test("if a new device can't be disabled, the user is told so", async () => {
  const { editor } = await open()
  await editor.add()
  editor.chooseDevice('reading-lamp')
  editor.chooseType('OnOffLight')
  editor.form.enabled = false
  // Adding is a POST and still works. The form then reads the list to find the new entry's id, and
  // that request fails.
  hub.faults.fail(`GET ${path}`, 500, { error: 'Busy' })
  await editor.save()
  // `save` doesn't wait for the notice to be answered. The answer below closes it, so it doesn't
  // stay open for the tests that follow.
  await vi.waitFor(() => expect(question.value?.title).toContain('could not be disabled'))
  question.value!.answer(true)
})

test('editing a device keeps its other mappings, and loads its values if they are missing', async () => {
  const { requests, editor } = await open()
  const [entry] = await requests.readDevices()
  const { device, valueMappings } = entry!
  // A mapping's transformer can't be edited in the form, so this value shows whether saving
  // carries it along.
  valueMappings[0]!.transformerConfig = { type: 'invert' }
  // The entry is passed without device values, which makes `edit` read it again from the hub.
  await editor.edit({ ...entry!, device: { ...device!, deviceValues: [] } })
  expect(editor.device.value?.deviceValues).toEqual(device!.deviceValues)
  editor.removeMapping(1)
  await editor.save()
  const savedFields = {
    matterDeviceType: entry!.matterDeviceType,
    enabled: true,
    valueMappings: valueMappings.filter((_, index) => index !== 1),
  }
  const bodies = () => hub.journal.of(`PUT ${path}/${entry!.id}`).map(({ body }) => body)
  expect(bodies()).toEqual([savedFields])

  // From here on, the hub's answer for the single entry lacks the mappings. The save must then
  // fall back on those the form was opened with, and not treat them as removed.
  hub.faults.omit(`GET ${path}/${entry!.id}`, 'valueMappings')
  await editor.edit({ ...entry!, ...savedFields })
  await editor.save()
  expect(bodies()[1]).toEqual(savedFields)
})

test('saving a device keeps what another user has changed meanwhile', async () => {
  const { requests, editor } = await open()
  const [entry] = await requests.readDevices()
  await editor.edit(entry!)
  // Stands for the other user. The form still holds `enabled: true` from when it was opened, but
  // as nobody changed it there, the save must not send it back.
  await requests.change(entry!.id, { enabled: false })
  editor.chooseType('OnOffLight')
  await editor.save()
  expect(await requests.readEntry(entry!.id)).toMatchObject({
    matterDeviceType: 'OnOffLight',
    enabled: false,
  })
})

test("a late response for one dialog doesn't change the next one", async () => {
  const { requests, editor } = await open()
  const [entry] = await requests.readDevices()
  // Holds back the answer to `add` until `edit` has opened the next dialog. The list must then
  // contain just the edited device.
  const answerNow = hub.faults.hold(
    'GET /integrations/matter-bridge/matter-bridge/eligible-devices',
  )
  const adding = editor.add()
  await editor.edit(entry!)
  answerNow()
  await adding
  expect(editor.eligibleDevices.value.map(({ id }) => id)).toEqual([entry!.deviceId])
})

test('new passcodes are valid and differ', () => {
  const made = Array.from({ length: 200 }, newPasscode)
  expect(made.every(isPasscode)).toBe(true)
  // Random passcodes may repeat by chance, so a few duplicates among the 200 are accepted.
  expect(new Set(made).size).toBeGreaterThan(195)
  // Covers zero, repeated digits, both guessable sequences, a fraction, and values that aren't
  // numbers. 99,999,999 is 9 * 11,111,111.
  const refused = [0, 11_111_111, 99_999_999, 12_345_678, 87_654_321, 1.5, '47315896', null]
  expect(refused.filter(isPasscode)).toEqual([])
})

// The second code has its dashes in other places and is regrouped. The third has eight digits and
// stays as it is.
test.each([
  ['34970112332', '3497-0112-332'],
  ['3497-011-2332', '3497-0112-332'],
  ['47315896', '47315896'],
])('the pairing code %s is shown as %s', (code, text) => expect(formatPairingCode(code)).toBe(text))

test('the name of a device type is split into words', () =>
  expect(splitWords('OnOffLight')).toBe('On Off Light'))
