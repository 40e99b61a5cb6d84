// @vitest-environment node
import { afterEach, expect, test, vi } from 'vitest'
import { effectScope, nextTick, type EffectScope } from 'vue'
import { apiJson } from '@/core/transport'
import { normalizeDevice, normalizeDeviceValue } from '@/devices/model/normalizers'
import { question } from '@/ui/confirmDialog'
import { hub, runHub, signIn } from '../../../tests/storeHub'
import { changedLinks, toValueLinks, linkFormOf } from './custom/valueLinks'
import { addValue, linkValue, readValues, recreateValues } from './deviceRequests'
import { useDeviceEditor } from './useDeviceEditor'

runHub()

/**
 * The editor runs outside a component, so its effects belong to this scope. Stopping it keeps the
 * watchers of one test from reacting during the next.
 */
let scope: EffectScope
afterEach(() => scope.stop())

/**
 * Returns the hub's own record, not a copy. Tests change it to play another user, and read it
 * after a save to see what was stored.
 */
const deviceIn = (id: string) => hub.home.devices.find((device) => device.id === id)!

/** Opens the editor for a device and waits until it has loaded. */
async function edit(id: string) {
  await signIn()
  scope = effectScope()
  const editor = scope.run(() => useDeviceEditor(normalizeDevice(deviceIn(id))))!
  await vi.waitFor(() => expect(editor.details.loaded).toBe(true))
  return editor
}

/** Saves in the same order as the dialog. */
async function save(editor: Awaited<ReturnType<typeof edit>>) {
  // The result of `saveDevice` isn't passed on, so the boolean that the tests check tells only
  // whether the links were saved.
  await editor.saveDevice()
  return editor.saveReferences()
}

/**
 * Gives `[control address, status address]` for each value key. A missing link becomes undefined,
 * so a value that is only read gives something like `[undefined, '1/0/0']`.
 */
const addresses = (id: string) =>
  Object.fromEntries(
    deviceIn(id).values.map(({ valueKey, controlKnx, statusKnx }) => [
      valueKey,
      [controlKnx, statusKnx].map((link) => (link as { groupAddress: string })?.groupAddress),
    ]),
  )

/**
 * Counts requests about a single class. The path of the list of classes has no slash after
 * `device-classes`, so it isn't included.
 */
const countClassRequests = () =>
  hub.journal.entries.filter(({ path }) => path.includes('/device-classes/')).length

test('changing a setting changes no address', async () => {
  const editor = await edit('awning')
  const before = addresses('awning')
  // Without this check, the test would also pass for a device that has no addresses to lose.
  expect(before.position).toEqual([expect.any(String), expect.any(String)])
  // Counted before the change, so that the wait below ends with the request that the new setting
  // causes and not with the one from opening the editor.
  const questions = countClassRequests()
  editor.form.value.settings.travel_seconds = 55
  await vi.waitFor(() => expect(countClassRequests()).toBeGreaterThan(questions))
  expect(await save(editor)).toBe(true)
  expect(addresses('awning')).toEqual(before)
})

test('a save doesn’t overwrite names, settings or links that another user has changed meanwhile', async () => {
  const editor = await edit('living-blinds')
  const { position } = addresses('living-blinds')
  // Picks datapoints that `position` doesn't use yet, so that each address shows who has set it:
  // `first` comes from the other user, `second` and `third` are entered in this editor.
  const [first, second, third] = [...hub.home.buses.datapoints.get('knx')!.knx!]
    .map(({ groupAddress }) => ({ groupAddress, dpt: 5 }))
    .filter(({ groupAddress }) => !position!.includes(groupAddress))
  const device = deviceIn('living-blinds')
  const value = device.values.find(({ valueKey }) => valueKey === 'position')!
  // The next lines play the other user. They bypass the editor, which still holds the state that
  // it loaded before.
  await linkValue(device.id, value.id, { status: { propertyType: 'knx', ...first } })
  Object.assign(device, { deviceName: 'Theirs', roomId: 'dining-room', icon: null })
  device.settings = { ...device.settings, travel_seconds: 71 }

  editor.form.value.shortName = 'Mine'
  // Control links are stored under a key with a suffix, such as `position__0`, while status links
  // use the plain value key, as `statusKnx.power` does in a later test.
  const enterLink = (link: typeof first) =>
    (editor.values.references.controlKnx = {
      ...editor.values.references.controlKnx,
      position__0: link!,
    })
  enterLink(second)
  expect(await save(editor)).toBe(true)
  expect(device).toMatchObject({ deviceName: 'Theirs', roomId: 'dining-room', icon: null })
  expect(device).toMatchObject({ shortName: 'Mine', settings: { travel_seconds: 71 } })
  // The control address is the one entered here and the status address is the other user's, so the
  // two sides of a value are merged separately.
  expect(addresses(device.id).position).toEqual([second!.groupAddress, first!.groupAddress])

  // After other addresses were saved, going back to the original address is a change that has to be
  // sent.
  enterLink(third)
  expect(await save(editor)).toBe(true)
  enterLink({ groupAddress: position![0]!, dpt: 5 })
  // Clearing a name is a change as well: null has to reach the hub and must not be mistaken for a
  // field that wasn't touched.
  editor.form.value.shortName = null
  expect(await save(editor)).toBe(true)
  expect(addresses(device.id).position).toEqual([position![0], first!.groupAddress])
  expect(device.shortName).toBeNull()
})

test('if the hub returns an incomplete device or an error before a save, the other fields stay', async () => {
  const device = deviceIn('kitchen-ceiling')
  const { settings, roomId, icon } = device
  const editor = await edit(device.id)
  // The first answer is a valid device without `settings`, `roomId` and `icon`. If the save took
  // it as the latest state, the missing fields could look as if another user had cleared them. The
  // second answer gives no state to compare with at all.
  const answers = [
    { status: 200, body: { id: device.id, deviceName: device.deviceName, values: [] } },
    { status: 500, body: { error: 'Not now' } },
  ]
  for (const { status, body } of answers) {
    editor.form.value.shortName = `After ${status}`
    hub.faults.fail(`GET /devices/${device.id}`, status, body)
    expect(await save(editor)).toBe(true)
    expect(device).toMatchObject({ shortName: `After ${status}`, settings, roomId, icon })
  }
})

test('changing a setting and changing it back restores the values and their addresses', async () => {
  const editor = await edit('terrace-lights')
  const before = addresses('terrace-lights')
  const keys = () => editor.values.values.value.map(({ valueKey }) => valueKey)
  const { settings } = editor.form.value

  settings.has_brightness = false
  // Waiting after each change makes sure that the value really leaves the editor and comes back.
  // Two changes in a row could cancel each other out before anything was reloaded.
  await vi.waitFor(() => expect(keys()).not.toContain('brightness'))
  settings.has_brightness = true
  await vi.waitFor(() => expect(keys()).toContain('brightness'))
  expect(await save(editor)).toBe(true)
  expect(addresses('terrace-lights')).toEqual(before)

  // `color_temp` is a new value, which the hub creates only when the device is saved. Its link has
  // to be saved after that.
  settings.has_color_temp = true
  await vi.waitFor(() => expect(keys()).toContain('color_temp'))
  editor.values.references.controlKnx = {
    ...editor.values.references.controlKnx,
    color_temp__0: { groupAddress: before.on_off![0]!, dpt: 7 },
  }
  expect(await save(editor)).toBe(true)
  // Only a control address was entered, so the status side stays undefined.
  expect(addresses('terrace-lights').color_temp).toEqual([before.on_off![0], undefined])
})

test('a setting that was changed right before the save is taken into account', async () => {
  const editor = await edit('kitchen-ceiling')
  const { on_off } = addresses('kitchen-ceiling')
  editor.form.value.settings.has_brightness = false
  // Nothing waits between the change and the save, so the save itself has to bring the values up
  // to date with the settings.
  expect(await save(editor)).toBe(true)
  expect(addresses('kitchen-ceiling').on_off).toEqual(on_off)
  // `addresses` has an entry even for a value without links, so undefined means that the value
  // itself is gone.
  expect(addresses('kitchen-ceiling').brightness).toBeUndefined()
})

test('saving the device doesn’t change the links of custom values', async () => {
  const editor = await edit('worktop')
  const [address] = addresses('worktop').on_off!
  const body = { valueKey: 'power', name: 'Power', valueType: 'number', unit: 'W', settable: false }
  const value = await addValue('worktop', body)
  // The value is created and linked by direct requests, so the editor has to be told twice: `add`
  // makes the value known, and `reloadLinks` fetches the link that is stored afterwards.
  editor.values.add(value)
  const status = { groupAddress: address!, dpt: 1 }
  await linkValue('worktop', value.id, toValueLinks({ status, transformer: {} }))
  await editor.values.reloadLinks(value.id)
  // Forgets the requests of the setup, so that the check below sees only those of the save.
  hub.journal.clear()
  expect(await save(editor)).toBe(true)
  expect(addresses('worktop').power).toEqual([undefined, address])
  expect(hub.journal.of(`PATCH /devices/worktop/values/${value.id}/references`)).toEqual([])

  const [next] = addresses('kitchen-ceiling').on_off!
  const transformer = { scaleFactor: 0.1, valueOffset: 2 }
  await linkValue('worktop', value.id, toValueLinks({ status, transformer }))
  await editor.values.reloadLinks(value.id)
  editor.values.references.statusKnx = {
    ...editor.values.references.statusKnx,
    power: { groupAddress: next!, dpt: 1 },
  }
  expect(await save(editor)).toBe(true)
  expect(addresses('worktop').power).toEqual([undefined, next])
  const { statusReference } = deviceIn('worktop').values.find(({ id }) => id === value.id)!
  // The scale and offset have to survive a new address, but the address inside `transformerConfig`
  // has to change with it. `linkOf` prefers that address to the one in `statusKnx`, so an old one
  // left there would show up in the form again.
  expect(statusReference).toMatchObject({
    transformerConfig: { ...transformer, groupAddress: next },
  })

  // An emptied address means that the link is to be removed.
  editor.values.references.statusKnx = {
    ...editor.values.references.statusKnx,
    power: { groupAddress: '', dpt: 1 },
  }
  expect(await save(editor)).toBe(true)
  expect(addresses('worktop').power).toEqual([undefined, undefined])
})

test.each(['landing-light', 'reading-lamp'])(
  'saving %s keeps a link to another integration until it is replaced',
  async (id) => {
    const value = deviceIn(id).values[0]!
    const { controlReference } = value
    const elsewhere = { propertyType: 'homeassistant', propertyId: 'entity-switch.hall' }
    // Kept for the second half of the test, because the next line clears both fields on the value.
    const [statusKnx, statusMatter] = [value.statusKnx, value.statusMatter]
    // The value now has a status link that appears in neither `statusKnx` nor `statusMatter`. The
    // save must not take these empty fields for a link that the user has removed.
    Object.assign(value, { statusReference: elsewhere, statusKnx: null, statusMatter: null })
    const editor = await edit(id)
    expect(await save(editor)).toBe(true)
    expect(value).toMatchObject({ statusReference: elsewhere, controlReference })

    // Uses the field through which this lamp was linked at first, so the same steps cover KNX and
    // Matter.
    const [map, link] = statusKnx
      ? (['statusKnx', statusKnx] as const)
      : (['statusMatter', statusMatter] as const)
    const { references } = editor.values
    Object.assign(references, { [map]: { ...references[map], [value.valueKey]: link } })
    expect(await save(editor)).toBe(true)
    expect(value[map]).toMatchObject(link as object)
  },
)

test('recreated values have no links, and custom values keep theirs', async () => {
  const editor = await edit('christmas-tree')
  const [address] = addresses('christmas-tree').on_off!
  const body = { valueKey: 'lit', name: 'Lit', valueType: 'boolean', unit: null, settable: false }
  const { id } = await addValue('christmas-tree', body)
  const status = { groupAddress: address!, dpt: 1 }
  await linkValue('christmas-tree', id, toValueLinks({ status, transformer: {} }))
  // The editor still holds the addresses that it loaded at the start. Unless it drops them here,
  // the save would write them to the recreated values.
  await editor.showRecreatedValues(await recreateValues('christmas-tree'))
  expect(await save(editor)).toBe(true)
  expect(addresses('christmas-tree')).toMatchObject({
    on_off: [undefined, undefined],
    lit: [undefined, address],
  })
})

test('a custom value keeps its transformer when it is linked to another entity', async () => {
  // The editor itself isn't used. Opening it signs in and provides the scope that `afterEach`
  // stops.
  await edit('vacuum')
  const entities = hub.home.buses.datapoints.get('homeassistant')!.homeassistant!
  const [old, next] = entities as [(typeof entities)[0], (typeof entities)[0]]
  const link = ({ id, entityId, domain }: typeof old) => ({ haEntityId: id, entityId, domain })
  const body = { valueKey: 'load', name: 'Load', valueType: 'number', unit: null, settable: false }
  const { id } = await addValue('vacuum', body)
  const links = { status: link(old), transformer: { scaleFactor: 0.001 } }
  await linkValue('vacuum', id, toValueLinks(links))

  // Reads the links back from the hub, so the next request starts from what the form would show.
  const stored = linkFormOf((await readValues('vacuum')).find((value) => value.id === id)!)
  expect(stored).toMatchObject(links)
  // Spreading `stored` carries the transformer over to the new entity; only `status` is replaced.
  await linkValue('vacuum', id, toValueLinks({ ...stored, status: link(next) }))
  const { status, transformer } = linkFormOf(
    (await readValues('vacuum')).find((value) => value.id === id)!,
  )
  expect(status).toMatchObject(link(next))
  expect(transformer).toEqual(links.transformer)

  // An empty transformer has to clear the stored one instead of leaving it as it was, and the link
  // to the entity has to stay.
  await linkValue('vacuum', id, toValueLinks({ status, transformer: {} }))
  const emptiedLinks = linkFormOf((await readValues('vacuum')).find((value) => value.id === id)!)
  expect(emptiedLinks).toMatchObject({ status: link(next) })
  expect(emptiedLinks.transformer).toEqual({})
})

test('only changed links of a custom value are sent', () => {
  // `scaleFactor` is a string here, as some hubs send it, and `precision` is a field that the form
  // doesn't edit.
  const details = { entityId: 'sensor.load', scaleFactor: '0.001', precision: 2 }
  const held = normalizeDeviceValue({
    id: 'load',
    statusReference: {
      propertyType: 'homeassistant',
      propertyId: 'entity',
      transformerConfig: details,
    },
    controlReference: { propertyType: 'modbus', propertyId: 'register-4' },
  })
  const links = linkFormOf(held)
  expect(links.transformer).toEqual({ scaleFactor: 0.001 })
  const changed = (part: object) => changedLinks({ ...links, ...part }, links, held)
  // The form shows the Modbus link as null. Both sides are stored and unchanged, so neither is
  // sent; a `control: null` would remove the Modbus link.
  expect(changed({})).toEqual({})
  const emptyLink = { groupAddress: '', dpt: 1 }
  // `linkOrNull` turns the link with an empty address into null, which equals what the form shows
  // for the Modbus link.
  expect(changed({ control: emptyLink })).toEqual({})
  const control = { groupAddress: '1/0/0', dpt: 1 }
  expect(changed({ control })).toEqual({
    control: { propertyType: 'knx', ...control },
  })
  // The entity is the same, but the transformer is sent as part of the status link, so changing it
  // sends that link again.
  expect(changed({ transformer: {} })).toMatchObject({
    status: { haEntityId: 'entity', transformerConfig: { entityId: 'sensor.load' } },
  })
  // Here null is a real change, because the form showed a stored status link. It has to stay in
  // the result to remove that link.
  expect(changed({ status: null })).toEqual({ status: null })
})

test('links are sent one after another, and the user sees each refusal', async () => {
  const editor = await edit('living-blinds')
  const path = (key: string) =>
    `PATCH /devices/living-blinds/values/living-blinds.${key}/references`
  // One link gets a slow answer and another a refusal, so the test covers both waiting for a
  // request and carrying on after a failed one.
  hub.faults.delay(path('position'), 100)
  hub.faults.fail(path('tilt'), 409, { error: 'This address is taken' })
  expect(await editor.saveReferences()).toBe(false)
  await vi.waitFor(() =>
    expect(question.value?.message).toBe('Failed to update Slats: This address is taken'),
  )
  // Answers the dialog, because `question` is module state that would otherwise stay open after
  // this test.
  question.value?.answer(true)
  const order = hub.journal.entries.filter(({ method }) => method === 'PATCH')
  // Cuts the value key out of the path: `…/living-blinds.tilt/references` gives `tilt/references`
  // and then `tilt`. The list has to contain every value, including the refused one, in the order
  // of the device.
  expect(order.map(({ path: sent }) => sent.split('.')[1]?.split('/')[0])).toEqual(
    deviceIn('living-blinds').values.map(({ valueKey }) => valueKey),
  )
})

test('a late response for older settings is ignored, and entered addresses stay', async () => {
  await signIn()
  scope = effectScope()
  const editor = scope.run(() => useDeviceEditor(null, 'knx'))!
  await vi.waitFor(() => expect(editor.details.loaded).toBe(true))
  await editor.chooseClass('light')
  expect(editor.form.value).toMatchObject({ deviceName: 'Light', icon: 'lightbulb' })
  expect(editor.validate().errors).toEqual([
    'At least one reference (control or status) is required',
  ])

  const { settings } = editor.form.value
  // The settings are part of the URL as JSON, so the order of their keys matters. Spreading
  // `settings` first keeps that order, since an overwritten key stays in its place.
  const withSettings = (wish: object) =>
    `GET /device-classes/light?${new URLSearchParams({ settings: JSON.stringify({ ...settings, ...wish }) })}`
  const late = withSettings({ has_color: false })
  // Delays the answer for the first change, so that it arrives after the answer for the second. It
  // describes a class that still has `brightness`.
  hub.faults.delay(late, 300)
  settings.has_color = false
  const first = editor.reloadIfChanged()
  settings.has_brightness = false
  await editor.reloadIfChanged()
  editor.values.references.controlKnx = { on_off__0: { groupAddress: '1/0/0', dpt: 1 } }
  // The late answer arrives only after the address was entered. It must neither bring `brightness`
  // back nor discard the address.
  await first
  const keys = editor.values.values.value.map(({ valueKey }) => valueKey)
  expect(keys).not.toContain('brightness')
  expect(editor.validate().valid).toBe(true)

  const device = normalizeDevice(
    await apiJson<object>('/devices', { method: 'POST', body: JSON.stringify(editor.getData()) }),
  )
  expect(addresses(device.id).on_off).toEqual(['1/0/0', undefined])
  // Compares the order as well: the hub has to create the values as the editor showed them.
  expect(Object.keys(addresses(device.id))).toEqual(keys)

  // A setting that was changed right before doesn't bring the old class back.
  editor.form.value.settings.has_brightness = true
  // Lets the watchers of the settings run, so that the editor has noticed the change for the old
  // class before another one is chosen. The delay below then gives a reload of the old class time
  // to interfere.
  await nextTick()
  hub.faults.delay('GET /device-classes/thermostat', 700)
  await editor.chooseClass('thermostat')
  expect(editor.form.value.deviceType).toBe('thermostat')
  // The entered address belongs to a value that this class doesn't have.
  expect(editor.validate().valid).toBe(false)
})

test('the values of a device are loaded even if the hub refuses to send its integration or the list of classes', async () => {
  hub.faults.fail('GET /integrations/knx', 403)
  hub.faults.fail('GET /device-classes', 403)
  const editor = await edit('hall-light')
  // `edit` waits for `loaded`, so getting here already shows that the refusals don't block
  // loading.
  expect(editor.values.values.value.map(({ valueKey }) => valueKey)).toContain('on_off')
})
