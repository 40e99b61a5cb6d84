// @vitest-environment node
import { expect, test } from 'vitest'
import { hub, runHub, signIn } from '../../tests/storeHub'
import { readRecord } from './useHubRecord'

runHub()

test('what a hub answers in place of its settings is not taken for them', async () => {
  await signIn()
  const initial = { timezone: 'UTC' }
  const read = () => readRecord('/system/time', initial)
  hub.faults.fail('GET /system/time', 200, [{ timezone: 'Europe/Paris' }])
  await expect(read()).rejects.toThrow('did not answer with a record')
  // It keeps none yet.
  hub.faults.fail('GET /system/time', 200, 'null')
  expect(await read()).toEqual(initial)
})
