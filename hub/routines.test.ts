// @vitest-environment node
import { afterAll, beforeAll, expect, it, test, vi } from 'vitest'
import { parseCron, isConditionMet } from './routineRules'
import { startHub, type RunningHub } from './server'

let hub: RunningHub
beforeAll(async () => {
  // Without simulated activity, the check of timed triggers and the walking users don't run, so
  // only the test itself changes anything here.
  hub = await startHub({ simulateActivity: false })
})
afterAll(() => hub.stop())

const valueOf = (id: string) =>
  hub.home.devices.flatMap(({ values }) => values).find((value) => value.id === id)!.currentValue

// 20 December 2026 is a Sunday and the 21st a Monday. `8-18/2` stands for 8, 10, 12 and so on, so
// 11:45 fails. The last case isn't the 1st of the month, but it matches by weekday, since 7 also
// means Sunday.
it.each([
  ['30 6 * * 1-5', '2026-12-21T06:30', true],
  ['30 6 * * 1-5', '2026-12-20T06:30', false],
  ['*/15 8-18/2 * 12 *', '2026-12-20T10:45', true],
  ['*/15 8-18/2 * 12 *', '2026-12-20T11:45', false],
  ['0 0 1 * 7', '2026-12-20T00:00', true],
])('the schedule “%s” is due at %s: %s', (expression, time, isDue) =>
  expect(parseCron(expression)?.(new Date(time))).toBe(isDue),
)

test('an invalid schedule is refused', () => {
  // Among these are a missing field, a minute above 59, a weekday as a name, a range that runs
  // backwards and a step of 0.
  for (const text of ['0 8 * *', '60 * * * *', '0 8 * * mon', '5-1 * * * *', '*/0 * * * *', ''])
    expect(parseCron(text)).toBeNull()
})

test('a time condition from evening to morning holds during the night', () => {
  const night = {
    conditionType: 'time_of_day',
    config: { startTime: '22:00', endTime: '06:00' },
  }
  const at = (time: string) => isConditionMet(night, () => null, new Date(`2026-12-20T${time}`))
  // The start belongs to the period and the end doesn't.
  expect(['21:59', '22:00', '05:59', '06:00'].map(at)).toEqual([false, true, true, false])
})

test('a routine is started by a changed value, and by its webhook if the conditions hold', async () => {
  vi.spyOn(console, 'warn').mockReturnValue()
  // The machine is switched on first, so that the `false` awaited below shows a reaction to the
  // leak.
  hub.home.setValue('washing-machine', 'on_off', true)
  hub.home.setValue('utility-leak', 'state', true)
  await vi.waitFor(() => expect(valueOf('washing-machine.on_off')).toBe(false))

  const login = await fetch(`${hub.url}/api/auth/login`, {
    method: 'POST',
    headers: { 'Content-Type': 'application/json' },
    body: JSON.stringify({ email: 'anna', password: 'sunflower' }),
  })
  const { accessToken } = (await login.json()) as { accessToken: string }
  const post = (path: string, body?: object) =>
    fetch(hub.url + path, {
      method: 'POST',
      headers: { 'Content-Type': 'application/json', Authorization: `Bearer ${accessToken}` },
      body: JSON.stringify(body),
    })
  const light = { valueId: 'hall-light.on_off', operator: '==' }
  const created = await post('/api/routines', {
    routineName: 'Bell',
    enabled: true,
    triggers: [{ triggerType: 'webhook', enabled: true, config: {}, hookId: 'mine' }],
    conditions: [{ conditionType: 'device_value', config: { ...light, value: false } }],
    actions: [
      { actionType: 'set_device_value', config: { ...light, value: true }, delayMs: 0 },
      { actionType: 'set_device_value', config: { valueId: light.valueId }, delayMs: 0 },
    ],
  })
  const { triggers } = (await created.json()) as { triggers: { hookId: string }[] }
  // The hub makes its own hook ids, so the `mine` that was sent must not work.
  expect((await fetch(`${hub.url}/webhooks/mine`, { method: 'POST' })).status).toBe(404)
  // Meets the routine's condition; with the light already on, the webhook would change nothing.
  hub.home.setValue('hall-light', 'on_off', false)
  await fetch(`${hub.url}/webhooks/${triggers[0]!.hookId}`, { method: 'POST' })
  await vi.waitFor(() => expect(valueOf('hall-light.on_off')).toBe(true))
})
