import { enableAutoUnmount, flushPromises, mount } from '@vue/test-utils'
import { afterEach, expect, test } from 'vitest'
import { question } from './confirmDialog'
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

test('a press beside a form asks before it drops what was typed', async () => {
  const dialog = mount(UiDialog, {
    props: { open: true, title: 'Add Scene', form: true },
    slots: { default: '<input value="Siesta">' },
    attachTo: document.body,
  })
  await flushPromises()
  const field = document.querySelector('input')!
  const type = (text: string) => {
    field.focus()
    field.value = text
    field.dispatchEvent(new Event('input', { bubbles: true }))
  }
  const pressBeside = async () => {
    const veil = document.querySelector('[data-state=open]')!
    veil.dispatchEvent(new MouseEvent('pointerdown', { bubbles: true }))
    await flushPromises()
  }

  type('Siesta at noon')
  await pressBeside()
  expect(question.value?.title).toBe('Discard unsaved changes?')
  question.value!.answer(false)
  await flushPromises()
  expect(dialog.emitted('update:open')).toBeUndefined()

  type('Siesta')
  await pressBeside()
  expect(question.value).toBeUndefined()
  expect(dialog.emitted('update:open')).toEqual([[false]])
})
