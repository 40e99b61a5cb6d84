// @vitest-environment node
import { expect, test, vi } from 'vitest'
import { apiSend } from '@/core/transport'
import { runHub, signIn } from '../../tests/storeHub'
import { useHousehold } from './useHousehold'

runHub()

test('the drawer tells of the alarms that are on, also when somebody else has switched one off', async () => {
  await signIn()
  const { load, reread, enabledAlarms } = useHousehold()
  load()
  await vi.waitFor(() => expect(enabledAlarms.value).toBe(2))
  await apiSend('PATCH', '/alarms/school-days/toggle')
  reread()
  await vi.waitFor(() => expect(enabledAlarms.value).toBe(1))
})
