/*
 * Checks where the outcome of an action appears: in the status line, a toast, a notice or nowhere.
 * That depends on whether the user is still on the page, is still the same person, and whether the
 * dialog is still the same opening. The app's services are replaced by fakes that read `person`
 * and `page` and collect toasts in `toasts`, so a test simulates a sign-out or a change of page by
 * setting these variables.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { effectScope, nextTick, ref } from 'vue'
import { question } from './confirmDialog'
import { useActions } from './useActions'
import { setAppServices, useErrorText } from './useRequestToasts'
import { useDialogState } from './useDialogState'

const toasts: string[] = []
let person = 'Ana'
let page = 'Water'
beforeEach(() => {
  toasts.length = 0
  person = 'Ana'
  page = 'Water'
  vi.spyOn(console, 'error').mockImplementation(() => {})
  setAppServices({
    toast: (type, message) => toasts.push(`${type}: ${message}`),
    // Captures the person at the time of the call. The returned function later tells whether that
    // person is still signed in.
    sameSession() {
      const asking = person
      return () => asking === person
    },
    pageName: () => page,
  })
})

/**
 * Uses a composable in a section of the page "Water". `refused(meanwhile)` returns a request that
 * calls `meanwhile` and then fails. `leave` goes to the page "Home".
 */
function section<T>(use: () => T) {
  // Stopping the scope stands for unmounting the component that uses the composable.
  const scope = effectScope()
  const refused =
    (meanwhile = () => {}) =>
    async () => {
      meanwhile()
      throw new Error('The valve is stuck')
    }
  const leave = () => {
    scope.stop()
    page = 'Home'
  }
  return { ...scope.run(() => ({ used: use() }))!, refused, leave }
}

test('an error shows in the status line, or in a toast if the user has left the page', async () => {
  const { used: actions, refused, leave } = section(() => useActions())
  expect(await actions.run(refused())).toBe(false)
  expect(actions.status.text).toBe('Error: The valve is stuck')
  expect(toasts).toEqual([])

  // The user leaves while the request is running. The toast names "Water", where the action began,
  // although `page` is already "Home" when the error arrives.
  await actions.run(refused(leave))
  expect(toasts).toEqual(['error: Error: The valve is stuck (Water)'])
})

test('after the user has left the page, no toast shows a success or a failed read', async () => {
  const { used: actions, refused, leave } = section(() => useActions())
  await actions.run(async () => leave(), 'Saved')
  // The section was left in the line before, so this read both starts and fails after the user has
  // gone.
  await actions.run(refused(), { isReadOnly: true })
  expect(toasts).toEqual([])
})

test('after a sign-out, no error of the previous user is shown', async () => {
  for (const where of [undefined, 'toast', 'notice'] as const) {
    // The previous round ended with Ben signed in, so each round has to start with Ana again.
    person = 'Ana'
    const { used: actions, refused, leave } = section(() => useActions(where))
    const signOut = () => {
      leave()
      person = 'Ben'
    }
    await actions.run(refused(signOut))
  }
  const { used: refusal, leave } = section(useErrorText)
  leave()
  // `useErrorText` was set up while Ben was signed in, so an error set from here on belongs to a
  // previous user.
  person = 'Cleo'
  refusal.value = 'The valve is stuck'
  await nextTick()
  expect(toasts).toEqual([])
  expect(question.value).toBeUndefined()
})

test("toasts and notices show the error's message, or the given text if it has none", async () => {
  const { used: byToast, refused } = section(() => useActions('toast'))
  const unexplained = () => Promise.reject(new Error(''))
  await byToast.run(refused(), { failed: 'Failed to start' })
  await byToast.run(unexplained, { failed: 'Failed to start' })
  await byToast.run(() => Promise.resolve(), 'Started')
  expect(toasts).toEqual([
    'error: The valve is stuck',
    'error: Failed to start',
    'success: Started',
  ])

  const { used: byNotice } = section(() => useActions('notice'))
  await byNotice.run(unexplained, { failed: 'Failed to add item', log: 'Error adding item' })
  await vi.waitFor(() => expect(question.value?.title).toBe('Failed to add item'))
  expect(console.error).toHaveBeenLastCalledWith('Error adding item:', expect.any(Error))
  question.value?.answer(true)
})

test('an error in `useErrorText` also shows in a toast if the user has left the page', () => {
  const { used: refusal, leave } = section(useErrorText)
  refusal.value = ''
  refusal.value = 'Not yours'
  expect([refusal.value, ...toasts]).toEqual(['Not yours'])
  refusal.value = ''
  leave()
  refusal.value = 'Not yours'
  expect(toasts).toEqual(['error: Not yours (Water)'])
})

test("a late response doesn't affect the next opening of the dialog", async () => {
  const open = ref(true)
  const close = vi.fn(() => (open.value = false))
  const { used, refused } = section(() => useDialogState(open, close, () => ({ name: '' })))
  const { dialog, run } = used
  const first = dialog.value!
  first.form.name = 'Attic'

  let answer = () => {}
  // Keeps the request open until the test calls `answer`, which happens only after the dialog has
  // been reopened.
  const late = run(() => new Promise<void>((resolve) => (answer = resolve)))
  open.value = false
  // Lets watchers see the closed state. If `open` went to false and back within one tick, a
  // watcher with Vue's default timing would notice no change.
  await nextTick()
  open.value = true
  await nextTick()
  // Neither the typed "Attic" nor the busy state of the pending request carries over to the new
  // opening.
  expect(dialog.value).toMatchObject({ form: { name: '' }, busy: false, isOpen: true })
  answer()
  await late
  expect(close).not.toHaveBeenCalled()

  await run(refused(), { errorPrefix: 'Could not save: ' })
  expect(dialog.value!.status.text).toBe('Could not save: The valve is stuck')
  // The dialog closes before the request fails, so its status line can't show the error and a
  // toast has to.
  await run(async () => {
    open.value = false
    await nextTick()
    throw new Error('Not yours')
  })
  expect(toasts).toEqual(['error: Not yours (Water)'])

  open.value = true
  await nextTick()
  expect(dialog.value!.status.text).toBe('')
  await run(() => Promise.resolve())
  // Earlier the test closed the dialog by setting `open` itself, so this one call comes from the
  // successful request.
  expect(close).toHaveBeenCalledOnce()
})
