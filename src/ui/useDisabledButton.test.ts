/*
 * Checks that the button components keep the focus when they are disabled, hold back clicks, and
 * swallow the repeats of a held Enter key. The tests mount a component into the document, because
 * an element outside it can't take the focus, then change its props and count mock calls.
 */
import { mount } from '@vue/test-utils'
import { expect, test, vi } from 'vitest'
import UiButton from './UiButton.vue'
import UiIconButton from './UiIconButton.vue'
import UiSwitch from './UiSwitch.vue'

const press = (element: Element, repeat = false) => {
  const event = new KeyboardEvent('keydown', { key: 'Enter', repeat, cancelable: true })
  // A browser clicks the button unless the key event was cancelled.
  if (element.dispatchEvent(event)) (element as HTMLElement).click()
}

test.each([
  ['UiButton', UiButton, {}],
  ['UiIconButton', UiIconButton, { icon: 'pause', label: 'Pause' }],
  ['UiSwitch', UiSwitch, { modelValue: false }],
])('a disabled %s keeps the focus and ignores clicks', async (_, part, props) => {
  const act = vi.fn()
  // Both listeners share one mock, so the check below fails if either a click or a model update
  // gets through.
  const attrs = { onClick: act, 'onUpdate:modelValue': act }
  const wrapper = mount(part as typeof UiButton, {
    props: props as object,
    attrs,
    attachTo: document.body,
  })
  const button = wrapper.find('button').element
  button.focus()
  await wrapper.setProps({ disabled: true })
  expect(document.activeElement).toBe(button)
  expect([button.disabled, button.ariaDisabled]).toEqual([false, 'true'])
  button.click()
  expect(act).not.toHaveBeenCalled()

  button.blur()
  await wrapper.vm.$nextTick()
  expect(button.disabled).toBe(true)
  wrapper.unmount()
})

test("a held Enter key doesn't click again after the button was disabled", async () => {
  const act = vi.fn()
  const wrapper = mount(UiButton, { attrs: { onClick: act }, attachTo: document.body })
  const button = wrapper.element
  button.focus()
  press(button)
  press(button, true)
  expect(act).toHaveBeenCalledTimes(2)

  // Both changes are awaited so that the disabled state is really rendered: `useDisabledButton`
  // records it in `onUpdated`, and two changes in one tick would cancel out.
  await wrapper.setProps({ disabled: true })
  await wrapper.setProps({ disabled: false })
  press(button, true)
  expect(act).toHaveBeenCalledTimes(2)
  press(button)
  expect(act).toHaveBeenCalledTimes(3)
  wrapper.unmount()
})
