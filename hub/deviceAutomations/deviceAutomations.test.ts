// @vitest-environment node
import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import { startHub, type RunningHub } from '../server'

let hub: RunningHub
beforeAll(async () => {
  // With simulateActivity off, the time switches only note their next switching time and send no
  // commands, so no such command disturbs the values that the tests read.
  hub = await startHub({ simulateActivity: false })
})
afterAll(() => hub.stop())

async function signIn(email: string) {
  const call = async (method: string, path: string, body: object, token = '') => {
    // The login call goes out with an empty token. Calls made through the returned function carry
    // the access token from the login answer, and their default body `{}` means that even a DELETE
    // sends JSON.
    const response = await fetch(`${hub.url}/api${path}`, {
      method,
      headers: { 'Content-Type': 'application/json', Authorization: `Bearer ${token}` },
      body: JSON.stringify(body),
    })
    return { status: response.status, data: (await response.json()) as Record<string, string> }
  }
  const { data } = await call('POST', '/auth/login', { email, password: 'sunflower' })
  return (method: string, path: string, body = {}) => call(method, path, body, data.accessToken)
}

const emptyRoom = {
  name: 'Empty room',
  automationType: 'light_motion_switch',
  deviceId: 'garage-light',
  enabled: true,
  config: { seconds: 10, goes_on: true },
  bindings: [
    { bindingRole: 'output', valueId: 'garage-light.on_off' },
    { bindingRole: 'trigger', valueId: 'hall-motion.occupancy' },
  ],
}

test('the hub refuses an automation that has wrong bindings or settings, or that does not fit the device', async () => {
  const installer = await signIn('anna')
  const guest = await signIn('jonas')
  const [output, trigger] = emptyRoom.bindings
  expect((await guest('POST', '/device-automations', emptyRoom)).status).toBe(403)
  // Each change is spread over `emptyRoom`, so a case breaks one thing while the rest stays valid.
  // A changed `config` replaces the whole object: `{ seconds: 5 }` also drops `goes_on`, which
  // passes because that setting isn't required.
  const cases: [object, number, string][] = [
    [{ name: ' ' }, 400, 'name is required'],
    [{ deviceId: 'freezer' }, 409, 'Light Motion Switch does not fit Freezer'],
    [{ bindings: [output] }, 400, 'Trigger Input is required'],
    [
      { bindings: [{ ...output, valueId: 'hall-light.on_off' }, trigger] },
      400,
      'Output Control must be a value of the device itself',
    ],
    [{ config: { seconds: 5 } }, 400, 'Off after must lie between 10 and 3600'],
  ]
  for (const [change, status, error] of cases) {
    const response = await installer('POST', '/device-automations', { ...emptyRoom, ...change })
    expect([response.status, response.data.error]).toEqual([status, error])
  }
})

test('a light with a motion automation goes on and off, and its device has the state of the timer', async () => {
  const call = await signIn('anna')
  const stateOf = (key: string) =>
    hub.home.devices
      .find(({ id }) => id === 'garage-light')!
      .values.find(({ valueKey }) => valueKey === key)?.currentValue
  const { data } = await call('POST', '/device-automations', emptyRoom)
  hub.home.setValue('hall-motion', 'occupancy', true)
  expect(stateOf('on_off')).toBe(true)
  expect(stateOf('light_motion_switch__timer_active')).toBe(true)

  hub.home.setValue('hall-motion', 'occupancy', false)
  // Shortens the wait from 10 seconds to 1. This has to follow the occupancy change, because a
  // change of the trigger sets the countdown back to the full 10 seconds. The next tick counts 1
  // down to 0 and switches the light off.
  hub.home.setValue('garage-light', 'light_motion_switch__time_remaining_seconds', 1)
  await vi.waitFor(() => expect(stateOf('on_off')).toBe(false))
  expect(stateOf('light_motion_switch__timer_active')).toBe(false)

  await call('DELETE', `/device-automations/${data.id}`)
  // The timer value belongs to the automation, so it leaves the device together with it.
  expect(stateOf('light_motion_switch__timer_active')).toBeUndefined()
})
