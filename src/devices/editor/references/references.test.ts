/*
 * Covers the link inputs of the device editor, from pure helpers to mounted components. The first
 * half calls the search, label and conversion functions with small handmade lists. The second half
 * mounts the Z-Wave input and the transformer form, acts on their fields and checks the model
 * value that comes out. Requests go through a mocked `apiJson`, so a test that loads datapoints
 * has to set its answer before it mounts the input.
 */
import { flushPromises, mount } from '@vue/test-utils'
import { describe, expect, it, test, vi } from 'vitest'
import { defineComponent, ref } from 'vue'
import { apiJson } from '@/core/transport'
import UiSelect from '@/ui/UiSelect.vue'
import { controlReference, findEntities, statusReference, defaultServices } from './homeAssistant'
import { findAddresses } from './knx'
import { endpointLabel, findProperties, type MatterProperty } from './matterNodes'
import { dptMainNumber, toValueReference, type TransformerConfig } from './references'
import TransformerConfigInput from './TransformerConfigInput.vue'
import { zwaveNetwork } from './wirelessNetworks'
import ZWaveReferenceInput from './ZWaveReferenceInput.vue'

// Vitest moves this call above the imports, so the components get the mock too. The other exports
// of the module stay real.
vi.mock('@/core/transport', async (original) => ({
  ...(await original<object>()),
  apiJson: vi.fn(),
}))

// In a list of types the first entry counts, so `['232.600', 1]` gives 232. Text without a number
// and a missing type both give 1.
test.each([
  [9, 9],
  ['9.001', 9],
  ['DPST-5-1', 5],
  [['232.600', 1], 232],
  ['', 1],
  ['none', 1],
  [undefined, 1],
])('the main number of the datapoint type %j is %d', (dpt, number) =>
  expect(dptMainNumber(dpt)).toBe(number),
)

test('the kind of a link is recognised by its fields', () => {
  const knx = { groupAddress: '', dpt: 1 }
  expect(toValueReference(knx)).toEqual({ propertyType: 'knx', ...knx })
  const matter = { propertyId: '', clusterId: 6, attributeId: 0 }
  expect(toValueReference(matter)).toEqual({ propertyType: 'matter', ...matter })
  // With none of the identifying fields there is no link. Empty addresses, as in the two cases
  // above, still count as links because the fields exist.
  expect(toValueReference({} as never)).toBeNull()
  const entity = { haEntityId: 'e1', entityId: 'sensor.power', domain: 'sensor', haField: 'state' }
  // The entity's id and domain are copied into the transformer, where the domain is called
  // `haDomain`.
  expect(toValueReference(entity, { scaleFactor: 0.001 })).toMatchObject({
    propertyType: 'homeassistant',
    transformerConfig: { entityId: 'sensor.power', haDomain: 'sensor', scaleFactor: 0.001 },
  })
})

test('group addresses are found by type, address, name and type text', () => {
  const addresses = [
    { groupAddress: '1/1/1', addressName: 'Hall Lamp', dpt: '1.001' },
    { groupAddress: '1/1/2', addressName: 'Hall Temperature', dpt: '9.001' },
    { groupAddress: '2/0/1', dptType: 'DPST-1-1' },
    { groupAddress: '2/0/2' },
  ]
  const foundAddresses = (search: string, dpt: number | null) =>
    findAddresses(addresses, search, dpt).map(({ groupAddress }) => groupAddress)
  // `2/0/2` has no type and is found because a missing type counts as main number 1. `2/0/1`
  // matches through its `dptType`.
  expect(foundAddresses('', 1)).toEqual(['1/1/1', '2/0/1', '2/0/2'])
  expect(foundAddresses('hall', 9)).toEqual(['1/1/2'])
  expect(foundAddresses('9.0', null)).toEqual(['1/1/2'])
  // The text search reads `dpt` but not `dptType`, so `DPST-1-1` isn't found.
  expect(foundAddresses('dpst', null)).toEqual([])
})

describe('an entity of Home Assistant', () => {
  const entity = (entityId: string) => ({
    id: `id of ${entityId}`,
    entityId,
    domain: entityId.split('.')[0]!,
    haAreaName: 'Workshop',
  })

  it('is read from its state, for a boolean with the texts for on and off', () => {
    // The empty `haField` has to become `state`, and the service must not carry over into a link
    // that reads.
    const stored = { haField: '', haService: 'toggle' }
    const power = statusReference(entity('sensor.power'), stored, 'number')
    expect(power).toMatchObject({ haEntityId: 'id of sensor.power', haField: 'state' })
    expect(Object.keys(power)).not.toContain('haStateTrue')
    expect(power.haService).toBeUndefined()
    // The stored text `open` is kept, and the missing one is filled in with `off`.
    const door = statusReference(entity('binary_sensor.door'), { haStateTrue: 'open' }, 'boolean')
    expect([door.haStateTrue, door.haStateFalse]).toEqual(['open', 'off'])
  })

  it.each([
    ['light.kitchen', { haServiceOn: 'turn_on', haServiceOff: 'turn_off' }],
    ['cover.garage', { haService: 'turn_on' }],
  ])('%s is controlled with the services of its domain', (id, services) => {
    // `defaultServices` returns empty strings for services that don't apply. `toEqual` would fail
    // if one of them stayed in the link.
    const { domain, ...rest } = controlReference(entity(id), defaultServices(id.split('.')[0]!))
    expect(rest).toEqual({
      haEntityId: `id of ${id}`,
      entityId: id,
      friendlyName: undefined,
      haDomain: domain,
      ...services,
    })
  })

  it('is listed among at most 60 matches', () => {
    const all = Array.from({ length: 100 }, (_, index) => entity(`sensor.number_${index}`))
    expect(findEntities(all, '', null)).toHaveLength(60)
    expect(findEntities(all, 'number_99', 'sensor')).toEqual([all[99]])
    // All entities match `workshop` through their area, but none has the domain `light`.
    expect(findEntities(all, 'workshop', 'light')).toEqual([])
  })
})

test('Matter properties are found within their endpoint and cluster', () => {
  const property = (endpointId: string, clusterId: number): MatterProperty => ({
    propertyId: `${endpointId}:${clusterId}`,
    clusterId,
    attributeId: 0,
    isWritable: true,
    endpointId,
    endpointNumber: 1,
    nodeLabel: 'Lamp',
  })
  const all = [property('one', 0), property('one', 6), property('other', 6)]
  expect(findProperties(all, '', 'one')).toEqual([all[0], all[1]])
  // Cluster 0 is a real filter. A check for truthiness would treat it as no filter and also return
  // the property of cluster 6.
  expect(findProperties(all, '', 'one', 0)).toEqual([all[0]])
  // `findProperties` converts the search to lower case itself, while `findEntities` and
  // `findAddresses` expect that from the caller.
  expect(findProperties(all, 'LAMP', undefined, 6)).toEqual([all[1], all[2]])
  expect(endpointLabel(all, 'one')).toBe('Lamp · EP1')
  expect(endpointLabel(all, '0123456789')).toBe('Endpoint 01234567…')
})

test('Z-Wave properties are sorted by the name of their command class', () => {
  const value = (id: string, ccId: number, ccName: string) => ({
    ...{ id, ccId, ccName, endpointId: 'e', propertyName: id, dataType: 'number' },
    isWritable: false,
  })
  // Two values share the `ccId` 49 but name it differently. Both are expected in one group, called
  // `Multilevel Sensor`, and `Basic` moves to the front.
  const values = [
    value('power', 49, 'Multilevel Sensor'),
    value('level', 32, 'Basic'),
    value('humidity', 49, 'Sensors'),
  ]
  const points = zwaveNetwork.datapoints({ zwave: { endpoints: [], values } } as never)
  expect(points.map(({ id, group }) => [id, group])).toEqual([
    ['level', 'Basic'],
    ['power', 'Multilevel Sensor'],
    ['humidity', 'Multilevel Sensor'],
  ])
})

test('a stored Z-Wave link shows its endpoint, or its id if the property was deleted', async () => {
  const endpoints = [{ id: 'lamp', nodeId: 7, endpointIndex: 0 }]
  const level = {
    id: 'level',
    endpointId: 'lamp',
    ccId: 38,
    ccName: 'Switch',
    propertyName: 'Level',
  }
  vi.mocked(apiJson).mockResolvedValue({ zwave: { endpoints, values: [level] } })
  async function mountInput(zwaveValueId: string) {
    // The stored endpoint is empty, so `Node 7` can only come from looking up the value and
    // following its `endpointId` to `lamp`.
    const modelValue = { zwaveValueId, zwaveEndpointId: '' }
    const props = { modelValue, integrationId: 'zwave', referenceType: 'status' as const }
    const input = mount(ZWaveReferenceInput, { props })
    // The datapoints load asynchronously, so the texts are read after pending promises have
    // settled.
    await flushPromises()
    const selects = input.findAllComponents(UiSelect)
    return { input, selects, texts: selects.map((select) => select.get('button').text()) }
  }
  const { input, selects, texts } = await mountInput('level')
  expect(texts).toEqual([expect.stringContaining('Node 7'), expect.stringContaining('Level')])
  // Clearing the endpoint removes the whole link: one event whose single argument is undefined.
  selects[0]!.vm.$emit('update:modelValue', '')
  expect(input.emitted('update:modelValue')).toEqual([[undefined]])

  // No loaded value has this id. The second select shows the id itself, and the user can still
  // clear the link.
  const deletedValueInput = await mountInput('gone')
  expect(deletedValueInput.texts[1]).toContain('gone')
  deletedValueInput.selects[1]!.vm.$emit('update:modelValue', '')
  expect(deletedValueInput.input.emitted('update:modelValue')).toEqual([[undefined]])
})

describe('the transformer of a value', () => {
  // The wrapper binds the model in both directions, so each change returns to the form as its new
  // value, as it would in a real parent.
  function edit(valueType: string, before?: TransformerConfig) {
    const model = ref(before)
    const form = mount(
      defineComponent({
        components: { TransformerConfigInput },
        setup: () => ({ model, valueType }),
        template: '<TransformerConfigInput v-model="model" :value-type="valueType" />',
      }),
    )
    // `setValue` sends an `input` event, and `change` is added as if the user had left the field.
    // `place` counts the inputs shown at that moment, so it shifts when rows are added or removed.
    const type = async (place: number, text: string) => {
      const field = form.findAll('input')[place]!
      await field.setValue(text)
      await field.trigger('change')
    }
    return { form, model, type }
  }

  it('leaves out empty fields', async () => {
    const { form, model, type } = edit('number')
    await type(0, '0.001')
    expect(model.value).toEqual({ scaleFactor: 0.001 })
    // The formula shows 0 for the missing offset, although the model has no `valueOffset`.
    expect(form.text()).toContain('(rawValue × 0.001) + 0')
    await type(0, '')
    expect(model.value).toEqual({})
  })

  it('takes over a number that was changed with the arrow keys', async () => {
    const { form, model } = edit('number')
    const field = form.findAll('input')[1]!
    // The empty offset field counts as 0, so one step down gives -1.
    for (const event of ['keydown', 'keyup']) await field.trigger(event, { key: 'ArrowDown' })
    expect(model.value).toEqual({ valueOffset: -1 })
  })

  it('uses "on" and "off" by default', async () => {
    // Clearing the first text brings back `on` rather than an empty string. The result also loses
    // `scaleFactor`, which doesn't belong to a boolean.
    const { model, type } = edit('boolean', { scaleFactor: 2, haStateTrue: 'open' })
    await type(0, '')
    expect(model.value).toEqual({ haStateTrue: 'on', haStateFalse: 'off' })
  })

  it('keeps an empty row while another one is edited', async () => {
    const { form, model, type } = edit('enum')
    // The button is looked up on each click because new rows bring buttons of their own, and the
    // one for adding comes last.
    const add = () => form.findAll('button').at(-1)!.trigger('click')
    await add()
    await add()
    // New rows exist only in the form until one of them is filled in.
    expect(model.value).toBeUndefined()
    // Each row has two inputs, so input 2 is the source value of the second row. The first row
    // stays on screen but is left out of the model.
    await type(2, 'idle')
    expect(model.value).toEqual({ enumMappings: [{ sourceValue: 'idle', localValue: '' }] })
    expect(form.findAll('input')).toHaveLength(4)
    // This removes the filled row. The model becomes an empty list, while the two inputs of the
    // empty row remain.
    await form.findAll('[aria-label="Remove mapping"]')[1]!.trigger('click')
    expect(model.value).toEqual({ enumMappings: [] })
    expect(form.findAll('input')).toHaveLength(2)
  })
})
