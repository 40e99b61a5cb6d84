/*
 * Drives dialogs with clicks and key presses and checks what the promise of `confirmDialog`
 * resolves to. A mounted host renders the open question, `ask` puts a question and records its
 * answer, and `settle` lets timers and rendering catch up. The clock is fake, so the pause between
 * questions passes only in `settle`. The queue of questions lives in a module and outlasts each
 * test, so a test mustn't leave a question open.
 */
import { flushPromises, mount } from '@vue/test-utils'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { confirmDialog } from './confirmDialog'
import { layers } from './layers'
import UiConfirmHost from './UiConfirmHost.vue'
import { isPageCovered } from './useIsVisible'

let host: ReturnType<typeof mount>

beforeEach(() => {
  vi.useFakeTimers()
  host = mount(UiConfirmHost, { attachTo: document.body })
})

afterEach(async () => {
  // The pause after the last answer has to run out on the fake clock. Once real timers are back,
  // its callback would never come, and the next test's question would wait forever.
  await settle()
  isPageCovered.value = false
  host.unmount()
  vi.useRealTimers()
})

async function settle() {
  // Longer than the 300 ms pause between two questions, so after an answer the next question is
  // open.
  await vi.advanceTimersByTimeAsync(500)
  await flushPromises()
}

async function ask(options: Parameters<typeof confirmDialog>[0]) {
  // A spy instead of the promise, because awaiting an open question would hang the test.
  const answer = vi.fn()
  void confirmDialog(options).then(answer)
  await settle()
  return answer
}

const title = () => document.querySelector('[role=alertdialog] h2')?.textContent?.trim()
const button = (label: string) =>
  [...document.querySelectorAll('button')].find((one) => one.textContent?.trim() === label)!

it.each([
  ['the confirm button', () => button('Remove').click(), true],
  ['the cancel button', () => button('Cancel').click(), false],
  [
    'Escape',
    () =>
      document.activeElement!.dispatchEvent(
        new KeyboardEvent('keydown', { key: 'Escape', bubbles: true }),
      ),
    false,
  ],
  [
    'a tap outside',
    () =>
      document
        .querySelector('[data-state=open]')!
        .dispatchEvent(new MouseEvent('pointerdown', { bubbles: true })),
    false,
  ],
  ['a screensaver', () => (isPageCovered.value = true), false],
])('%s closes the question with the right answer', async (_, act, expected) => {
  const answer = await ask({ title: 'Remove the lamp?', confirmLabel: 'Remove' })
  act()
  await settle()
  expect(answer.mock.calls).toEqual([[expected]])
  expect(title()).toBeUndefined()
})

it('only the buttons close a `persistent` question', async () => {
  const answer = await ask({ title: 'Not saved yet', cancelLabel: 'Discard', persistent: true })
  const escape = new KeyboardEvent('keydown', { key: 'Escape', bubbles: true })
  document.activeElement!.dispatchEvent(escape)
  layers.at(-1)!.close()
  isPageCovered.value = true
  await settle()
  expect(answer).not.toHaveBeenCalled()
  expect(document.querySelector('[aria-label=Close]')).toBeNull()
  button('Discard').click()
  await settle()
  expect(answer.mock.calls).toEqual([[false]])
})

it('shows a second question after the first, and a double tap answers only the first', async () => {
  const first = await ask({ title: 'First?' })
  // Time passes here too, but the second question waits for the first answer.
  const second = await ask({ title: 'Second?' })
  expect(title()).toBe('First?')

  // Both clicks hit the same element during the pause, before the second question can open.
  const confirm = button('Confirm')
  confirm.click()
  confirm.click()
  await settle()
  expect(first.mock.calls).toEqual([[true]])
  expect(second).not.toHaveBeenCalled()
  expect(title()).toBe('Second?')

  button('Cancel').click()
  await settle()
  expect(second.mock.calls).toEqual([[false]])
})

it('can only be confirmed after the exact text was typed, again for each question', async () => {
  const options = { title: 'Delete the home?', requireText: 'Lake House' }
  const answer = await ask(options)
  const input = document.querySelector('input')!
  const type = async (text: string) => {
    input.value = text
    input.dispatchEvent(new Event('input'))
    await flushPromises()
  }
  const enter = () => input.dispatchEvent(new KeyboardEvent('keydown', { key: 'Enter' }))

  // Neither case nor a trailing space is forgiven. Enter is tried as well, because it doesn't go
  // through the disabled button.
  for (const wrong of ['', 'lake house', 'Lake House ']) {
    await type(wrong)
    expect(button('Confirm').disabled, wrong).toBe(true)
    enter()
  }
  await settle()
  expect(answer).not.toHaveBeenCalled()

  await type('Lake House')
  expect(button('Confirm').disabled).toBe(false)
  enter()
  await settle()
  expect(answer.mock.calls).toEqual([[true]])

  await ask(options)
  expect(document.querySelector('input')!.value).toBe('')
  expect(button('Confirm').disabled).toBe(true)
  // An open question would block the queue for whatever is asked next.
  button('Cancel').click()
})
