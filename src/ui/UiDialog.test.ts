import { enableAutoUnmount, flushPromises, mount } from '@vue/test-utils'
import { afterEach, expect, test } from 'vitest'
import UiDialog from './UiDialog.vue'

enableAutoUnmount(afterEach)

test('a dialog stays until what it asked for is answered', async () => {
  const dialog = mount(UiDialog, {
    props: { open: true, title: 'Add Scene', busy: true },
    attachTo: document.body,
  })
  await flushPromises()
  const close = () => document.querySelector<HTMLElement>('[aria-label="Close"]')!.click()
  const escape = () =>
    document.dispatchEvent(new KeyboardEvent('keydown', { key: 'Escape', bubbles: true }))
  close()
  escape()
  expect(dialog.emitted('update:open')).toBeUndefined()

  await dialog.setProps({ busy: false })
  escape()
  expect(dialog.emitted('update:open')).toEqual([[false]])
})
