import { expect, test } from 'vitest'
import { effectScope } from 'vue'
import { useRecordDialog } from './useRecordDialog'

test('a dialog stays while it saves, and with a refusal', async () => {
  const scope = effectScope()
  const { open, actions, show, save } = scope.run(() => useRecordDialog(() => ({ label: '' })))!
  show()
  await save(async () => {
    open.value = false
    throw new Error('Not now')
  })
  expect(open.value).toBe(true)
  expect(actions.status.text).toBe('Error: Not now')

  await save(() => Promise.resolve())
  expect(open.value).toBe(false)
  scope.stop()
})
