/*
 * Toggles a device from a list while the transport is mocked, so the command itself can be
 * checked: its value is the opposite boolean of whatever form the switch reports.
 */
import { createPinia, setActivePinia } from 'pinia'
import { expect, test, vi } from 'vitest'
import { apiSend } from '@/core/transport'
import { normalizeDevice } from '@/devices/model/normalizers'
import { useQuickToggle } from './quickToggle'

vi.mock('@/core/transport', () => ({ apiSend: vi.fn(async () => null) }))

test.each([
  [true, false],
  [1, false],
  ['on', false],
  ['ON', true],
  [0, true],
  [null, true],
])('a device whose switch reports %j is sent %j', async (value, next) => {
  setActivePinia(createPinia())
  // `own` has a fitting key but no reference, and `meter` has a reference but measures power. Both
  // come before `linked`, so a search that took the first match would fail.
  const values = [
    { id: 'own', valueKey: 'state', value: true },
    { id: 'meter', valueKey: 'power', value: 40, unit: 'W', references: [{ propertyId: '1/2/2' }] },
    { id: 'linked', valueKey: 'Relay_State', value, references: [{ propertyId: '1/2/3' }] },
  ]
  await useQuickToggle()(normalizeDevice({ id: 'plug', deviceName: 'Plug', values }))
  const path = '/devices/plug/values/Relay_State/control'
  expect(apiSend).toHaveBeenLastCalledWith('POST', path, { value: next })
})
