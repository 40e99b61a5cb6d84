/*
 * These tests run `useRecordDialog` in an effect scope, as a component would, and drive it through
 * `openDialog` and `save`. They check when the dialog may close and which fields reach the
 * request.
 */
import { expect, test, vi } from 'vitest'
import { effectScope } from 'vue'
import { useRecordDialog } from './useRecordDialog'

test('the dialog can’t be closed while it saves, and stays open after an error', async () => {
  const scope = effectScope()
  const { open, actions, openDialog, save } = scope.run(() =>
    useRecordDialog({ formOf: () => ({ label: '' }), fieldsOf: (form) => form }),
  )!
  openDialog()
  await save(async () => {
    // This runs while the save is busy, so the setter of `open` ignores it. Otherwise the dialog
    // would be gone before the error could be shown.
    open.value = false
    throw new Error('Not now')
  })
  expect(open.value).toBe(true)
  expect(actions.status.text).toBe('Error: Not now')

  await save(() => Promise.resolve())
  expect(open.value).toBe(false)
  scope.stop()
})

test('saving keeps another user’s changes; if they can’t be loaded, nothing is saved and the form is kept', async () => {
  const opened = { id: 'a', label: 'Up', time: '07:00' }
  const readNow = vi.fn().mockRejectedValueOnce(new Error('Not now'))
  const scope = effectScope()
  const { open, form, actions, openDialog, save } = scope.run(() =>
    useRecordDialog({
      // Spreading null adds nothing, so a new record gets the empty defaults.
      formOf: (record: typeof opened | null) => ({ label: '', time: '', ...record, id: undefined }),
      fieldsOf: ({ label, time }) => ({ label, time }),
      pathOf: (id) => `/alarms/${id}`,
      readNow,
    }),
  )!
  openDialog(opened)
  form.value.time = '08:00'
  const request = vi.fn()
  await save(request)
  expect([open.value, form.value.time, actions.status.text]).toEqual([
    true,
    '08:00',
    'Error: Not now',
  ])
  expect(request).not.toHaveBeenCalled()

  // Only the time was edited here, so the label comes from the fresh read, "Get up" instead of
  // "Up", while 08:00 replaces 07:00.
  readNow.mockResolvedValue({ ...opened, label: 'Get up' })
  await save(request)
  expect(request).toHaveBeenCalledWith({ label: 'Get up', time: '08:00' }, 'a')
  scope.stop()
})
