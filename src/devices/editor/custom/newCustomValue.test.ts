/*
 * Mounts the form for a new custom value with mocked requests and checks which links it sends
 * after the type of the value has changed.
 */
import { flushPromises, mount } from '@vue/test-utils'
import { expect, test, vi } from 'vitest'
import UiSelect from '@/ui/UiSelect.vue'
import { addValue, linkValue, readValues } from '../deviceRequests'
import LinkFields from './LinkFields.vue'
import NewCustomValue from './NewCustomValue.vue'

// Vitest moves this call above the imports, so the form gets the mocked module too.
vi.mock('../deviceRequests')

test('a scale factor isn’t sent for a value whose type was changed to text', async () => {
  vi.mocked(readValues).mockResolvedValue([])
  vi.mocked(addValue).mockResolvedValue({ id: 'mode' } as never)
  const source = { integrationId: 'ha', integrationType: 'homeassistant' }
  const form = mount(NewCustomValue, {
    props: { deviceId: 'oven', values: [], source, open: true },
    global: { stubs: { LinkFields: true } },
  })
  // The inputs are found by position, so this depends on their order in the form.
  await form.findAll('input')[0]!.setValue('mode')
  await form.findAll('input')[1]!.setValue('Mode')
  await form
    .findAll('button')
    .find((button) => button.text().includes('Link to'))!
    .trigger('click')
  const status = { haEntityId: 'e1', entityId: 'sensor.mode', domain: 'sensor', haField: 'state' }
  const links = { status, control: null, transformer: { scaleFactor: 0.001 } }
  // `LinkFields` is a stub, so the test emits its event. The scale factor has to arrive before the
  // type changes to text.
  form.findComponent(LinkFields).vm.$emit('update:modelValue', links)
  form.findComponent(UiSelect).vm.$emit('update:modelValue', 'string')
  await form.get('form').trigger('submit')
  await flushPromises()
  const [, , sentLinks] = vi.mocked(linkValue).mock.calls[0]!
  expect(sentLinks.status).toMatchObject({ propertyType: 'homeassistant' })
  // Searching the serialised links finds the factor at any depth.
  expect(JSON.stringify(sentLinks)).not.toContain('scaleFactor')
})
