/*
 * Tests the PIN pad inside a small host that holds the PIN and the busy state and collects the
 * `complete` events.
 */
import { mount } from '@vue/test-utils'
import { expect, it } from 'vitest'
import { nextTick, ref } from 'vue'
import UiPinPad from './UiPinPad.vue'

it('takes six digits by click or keyboard, emits the PIN once, and ignores keys while busy', async () => {
  const pin = ref('')
  const busy = ref(false)
  const told: string[] = []
  const host = mount({
    components: { UiPinPad },
    setup: () => ({ pin, busy, told }),
    template: '<UiPinPad v-model="pin" :busy="busy" @complete="told.push($event)" />',
  })
  const pad = host.getComponent(UiPinPad)
  // Finds a key by its text or, like the delete key, by its label.
  const tap = (name: string) =>
    pad.findAll('button').find((key) => [key.text(), key.attributes('aria-label')].includes(name))!
  await tap('1').trigger('click')
  // After the clicked 1, `x` is ignored and Backspace takes back the first 2, which leaves 12345.
  for (const key of ['2', 'x', 'Backspace', '2', '3', '4', '5']) {
    await pad.trigger('keydown', { key })
  }
  expect([pin.value, told]).toEqual(['12345', []])
  // A digit with Ctrl doesn't count. The 0 completes the PIN, and the 9 is one too many, so it
  // changes nothing and emits nothing.
  await pad.trigger('keydown', { key: '6', ctrlKey: true })
  await tap('0').trigger('click')
  await tap('9').trigger('click')
  expect([pin.value, told]).toEqual(['123450', ['123450']])

  busy.value = true
  await nextTick()
  await tap('Delete the last digit').trigger('click')
  expect(pin.value).toBe('123450')
  busy.value = false
  await nextTick()
  await tap('Delete the last digit').trigger('click')
  expect(pin.value).toBe('12345')
})
