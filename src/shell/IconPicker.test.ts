import { mount } from '@vue/test-utils'
import { expect, test } from 'vitest'
import IconPicker from './IconPicker.vue'

test('Enter only submits the form around the field if the shown text is the chosen icon', async () => {
  const picker = mount(IconPicker, {
    props: { label: 'Icon', placeholder: 'home', modelValue: 'bed' },
  })
  const field = picker.get('input')
  const isSubmitted = () =>
    field.element.dispatchEvent(new KeyboardEvent('keydown', { key: 'Enter', cancelable: true }))
  expect(isSubmitted()).toBe(true)
  await field.setValue('sofa')
  expect(isSubmitted()).toBe(false)
})
