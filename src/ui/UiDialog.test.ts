/*
 * Tests when a dialog may close and when its fields are locked. Dialogs are mounted into the real
 * document, and the tests look up elements there rather than in the wrapper. A request to close
 * shows up as an emitted `update:open` with false, while the question about unsaved changes shows
 * up in the shared `question`. Both can appear late, so the tests flush promises before they look.
 */
import { enableAutoUnmount, flushPromises, mount } from '@vue/test-utils'
import { afterEach, expect, test } from 'vitest'
import { ref } from 'vue'
import { question } from './confirmDialog'
import { layers } from './layers'
import UiButton from './UiButton.vue'
import UiDialog from './UiDialog.vue'
import UiSwitch from './UiSwitch.vue'
import UiTextField from './UiTextField.vue'
import { isPageCovered } from './useIsVisible'

enableAutoUnmount(afterEach)
// `isPageCovered` is shared by the whole module, so a value left at true would reach the next
// test.
afterEach(() => {
  isPageCovered.value = false
})

test("a busy dialog can't be closed", async () => {
  const dialog = mount(UiDialog, {
    props: { open: true, title: 'Add Scene', busy: true },
    attachTo: document.body,
  })
  await flushPromises()
  const close = () => document.querySelector<HTMLElement>('[aria-label="Close"]')!.click()
  const escape = () =>
    document.dispatchEvent(new KeyboardEvent('keydown', { key: 'Escape', bubbles: true }))
  // Tries both ways to close while busy. Neither may emit anything.
  close()
  escape()
  expect(dialog.emitted('update:open')).toBeUndefined()

  // The same key press closes the dialog once it is no longer busy, which shows that the event
  // does arrive.
  await dialog.setProps({ busy: false })
  escape()
  expect(dialog.emitted('update:open')).toEqual([[false]])
})

test('Back does nothing while the dialog saves', async () => {
  const dialog = mount(UiDialog, {
    props: { open: true, title: 'Edit Room', confirmDiscard: true },
    slots: { default: '<input>', footer: '<button id="save">Update</button>' },
    attachTo: document.body,
  })
  await flushPromises()
  const field = document.querySelector('input')!
  // Setting the value from code fires no event, so the `input` event that typing would cause is
  // sent by hand.
  field.value = 'Atelier'
  field.dispatchEvent(new Event('input', { bubbles: true }))
  // The dialog gets no `busy` prop here. The button's `aria-busy` in the footer is the only sign
  // that it saves.
  document.querySelector('#save')!.setAttribute('aria-busy', 'true')
  await flushPromises()
  // Closes the topmost layer, as Back does.
  layers.at(-1)!.close()
  await flushPromises()
  // The text was changed, so without the running save this would ask. It must neither ask nor
  // close.
  expect(question.value).toBeUndefined()
  expect(dialog.emitted('update:open')).toBeUndefined()
})

test('a click outside asks before typed text is discarded', async () => {
  const dialog = mount(UiDialog, {
    props: { open: true, title: 'Add Scene', confirmDiscard: true },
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
    // Takes the first open element in the document as the area beside the dialog, and presses it
    // with a bubbling `pointerdown`.
    const veil = document.querySelector('[data-state=open]')!
    veil.dispatchEvent(new MouseEvent('pointerdown', { bubbles: true }))
    await flushPromises()
  }

  type('Siesta at noon')
  await pressBeside()
  expect(question.value?.title).toBe('Discard unsaved changes?')
  // Answering false keeps the dialog open, with the text still in the field.
  question.value!.answer(false)
  await flushPromises()
  expect(dialog.emitted('update:open')).toBeUndefined()

  // This is the text the field started with, so nothing is left to discard and the dialog closes
  // without a question.
  type('Siesta')
  await pressBeside()
  expect(question.value).toBeUndefined()
  expect(dialog.emitted('update:open')).toEqual([[false]])
})

// The columns are the name, extra props, the typed text and whether the dialog closes. Apart from
// the first row, each has one reason to stay open.
test.each([
  ['closes an untouched dialog', {}, '', true],
  ['keeps a dialog with typed text', {}, 'Siesta', false],
  ['keeps a dialog with other changes', { hasChanges: true }, '', false],
  ['keeps a busy dialog', { busy: true }, '', false],
  ['keeps a dialog above it', { onTop: true }, '', false],
])('a screensaver %s', async (_, props, text, closes) => {
  const dialog = mount(UiDialog, {
    props: { open: true, title: 'Front Door', ...props },
    slots: { default: '<input>' },
    attachTo: document.body,
  })
  await flushPromises()
  const field = document.querySelector('input')!
  field.focus()
  field.value = text
  // The event is sent even when the text is empty. The first row thus shows that an event without
  // a changed value doesn't count as typing.
  field.dispatchEvent(new Event('input', { bubbles: true }))
  isPageCovered.value = true
  await flushPromises()
  expect(dialog.emitted('update:open')).toEqual(closes ? [[false]] : undefined)
})

test('the fields are locked while the dialog saves, and the focus returns afterwards', async () => {
  const saving = ref(false)
  const testing = ref(false)
  const isOn = ref(false)
  mount(
    {
      components: { UiButton, UiDialog, UiSwitch, UiTextField },
      setup: () => ({ saving, testing, isOn }),
      template: `
        <UiDialog open title="Edit Event">
          <UiTextField label="Title" /><UiSwitch v-model="isOn" label="All day" />
          <template #footer>
            <UiButton :loading="testing">Test</UiButton>
            <UiButton :loading="saving" :disabled="saving">Save</UiButton>
          </template>
        </UiDialog>`,
    },
    { attachTo: document.body },
  )
  await flushPromises()
  const title = document.querySelector('input')!
  const flip = () => document.querySelector<HTMLElement>('[role=switch]')!.click()
  const save = [...document.querySelectorAll('button')].at(-1)!

  // The test button is loading but not disabled, and this must leave the fields editable. The save
  // button is both, and locks them.
  testing.value = true
  await flushPromises()
  expect(title.readOnly).toBe(false)

  save.focus()
  saving.value = true
  await flushPromises()
  // Drops the focus by hand, so that the check below proves that the dialog gives it back.
  save.blur()
  flip()
  // The title is read-only and the click on the switch had no effect.
  expect([title.readOnly, isOn.value]).toEqual([true, false])

  saving.value = false
  await flushPromises()
  expect(document.activeElement).toBe(save)
  // The same click works again after saving, so `isOn` goes from false to true.
  flip()
  expect([title.readOnly, isOn.value]).toEqual([false, true])
})

test('a loading submit button locks only its own form, and none if the dialog is `editableWhileSaving`', async () => {
  const adding = ref(false)
  const changeable = ref(false)
  mount(
    {
      components: { UiButton, UiDialog },
      setup: () => ({ adding, changeable }),
      template: `
        <UiDialog open title="Stores" :editable-while-saving="changeable">
          <form><input><UiButton type="submit" :loading="adding">Add</UiButton></form><input>
        </UiDialog>`,
    },
    { attachTo: document.body },
  )
  await flushPromises()
  // Sets the loading state and returns `readOnly` for the two inputs: first the one inside the
  // form, then the one after it.
  const held = async (isAdding: boolean) => {
    adding.value = isAdding
    await flushPromises()
    return [...document.querySelectorAll('input')].map(({ readOnly }) => readOnly)
  }
  expect(await held(true)).toEqual([true, false])
  expect(await held(false)).toEqual([false, false])
  // The button isn't loading at this moment, so the next call starts a new save with the changed
  // prop.
  changeable.value = true
  expect(await held(true)).toEqual([false, false])
})
