/*
 * Checks the texts and completeness verdicts for triggers, conditions and actions, then the
 * parsing of a whole routine and the base address of webhooks. Each table row is a type with its
 * config, and the same input goes through both the describing and the checking function, so the
 * two can't drift apart unnoticed. The webhook cases change the shared runtime config, which has
 * to be loaded before they run.
 */
import { beforeAll, describe, expect, it, test, vi } from 'vitest'
import { getRuntimeConfig, loadRuntimeConfig } from '@/core/runtimeConfig'
import { actionKind, routineActionTitle } from './actions/actionKind'
import { conditionKind } from './conditions/conditionKind'
import { isRoutineComplete, parseRoutineForm } from './routineForm'
import { triggerKind } from './triggers/triggerKind'
import { getWebhookBaseUrl } from './triggers/webhooks'
import type { ActionConfig, ConditionConfig, TriggerConfig } from './types'

/**
 * Triggers read `condition` and conditions read `operator`, so this base has both and can be
 * spread into either table. It leaves out `value`, which each row adds for itself.
 */
const value = { valueId: 'v', condition: '==', operator: '==' }

describe('a trigger', () => {
  const trigger = (triggerType: string, config: TriggerConfig, hookId?: string) => ({
    triggerType,
    config,
    hookId,
    enabled: true,
  })

  // The columns are type, config, expected text, expected completeness and, for webhooks, the hook
  // ID. `false` counts as a value that is set, whereas `null` is shown as "?" and makes the
  // trigger incomplete. A type that isn't known is shown as the JSON of its config and is never
  // complete.
  it.each<[string, TriggerConfig, string, boolean, string?]>([
    ['time', { cronExpression: '0 8 * * 2', everyNth: 2 }, '0 8 * * 2 (every 2nd time)', true],
    ['time', { cronExpression: '0 8 *', everyNth: 1 }, '0 8 *', true],
    ['time', {}, 'Not set', false],
    ['sunrise', { offsetMinutes: -30 }, '-30 minutes', true],
    ['sunset', { offsetMinutes: 15 }, '+15 minutes', true],
    ['sunset', {}, 'At exact time', true],
    ['device_state', { ...value, value: false }, 'When == false', true],
    ['device_state', { ...value, value: '' }, 'When == ', true],
    ['device_state', { ...value, value: null }, 'When == ?', false],
    ['device_state', { valueId: 'v', value: 1 }, 'When ? 1', false],
    ['any_person_arrives', { userId: 'a', _userName: 'anna' }, 'When anna arrives', true],
    ['any_person_leaves', {}, 'When anyone leaves', true],
    ['webhook', {}, 'URL generated on save', true],
    ['webhook', {}, 'POST to webhook URL', true, 'hook'],
    ['moon', { offsetMinutes: 1 }, '{"offsetMinutes":1}', false],
    ['', {}, '{}', false],
  ])('%s with %j reads "%s"', (type, config, text, isComplete, hookId) => {
    expect(triggerKind.describe(trigger(type, config, hookId))).toBe(text)
    expect(triggerKind.isComplete(trigger(type, config, hookId))).toBe(isComplete)
  })

  it('names its device, or describes its schedule in words', () => {
    const names = { _deviceName: 'Hall', _propertyName: 'Motion' }
    // Device names win over the schedule. In `0 8 * * 1,3`, the days 1 and 3 become "Mon, Wed".
    // The daily schedule gives no text, because its description would only repeat the expression.
    expect(
      [names, { cronExpression: '0 8 * * 1,3' }, { cronExpression: '0 9 * * *' }, {}].map(
        (config) => triggerKind.subject!(trigger('time', config)),
      ),
    ).toEqual(['Hall - Motion', 'Every Mon, Wed at 8:00 AM', '', ''])
  })
})

// A period may pass midnight: 22:00 to 06:00 is complete although the end is the smaller time. A
// missing part is shown as "?" and makes the condition incomplete.
it.each<[string, ConditionConfig, string, boolean]>([
  ['device_value', { ...value, operator: '>', value: 25 }, '> 25', true],
  ['device_value', { valueId: 'v', operator: '>' }, '> ?', false],
  ['time_of_day', { startTime: '22:00', endTime: '06:00' }, 'Between 22:00 and 06:00', true],
  ['time_of_day', { startTime: '22:00', endTime: '' }, 'Between 22:00 and ?', false],
  ['sun_position', { position: 'after_sunset' }, 'after sunset', true],
  ['sun_position', {}, 'Not set', false],
])('the condition %s with %j reads "%s"', (conditionType, config, text, isComplete) => {
  expect(conditionKind.describe({ conditionType, config })).toBe(text)
  expect(conditionKind.isComplete({ conditionType, config })).toBe(isComplete)
})

/**
 * The address has 17 + 28 = 45 characters, so the description has to cut it to 40, while the title
 * shows it in full.
 */
const url = `http://a.example/${'x'.repeat(28)}`
// The columns are type, config, title, description and completeness. The messages test the limit
// of 50 characters: one of exactly 50 stays whole, one of 60 is cut to 50 and gets "...". A
// notification without a title is still named, but is incomplete.
it.each<[string, ActionConfig, string, string, boolean]>([
  ['set_device_value', { valueId: 'v', value: 'on' }, 'Set Device Value', 'Set to "on"', true],
  ['set_device_value', { valueId: 'v' }, 'Set Device Value', 'Set to ?', false],
  ['execute_scene', { sceneId: 7 }, 'Execute Dinner', 'Run scene', true],
  ['execute_scene', { sceneId: '7' }, 'Execute Scene', 'Run scene', true],
  ['execute_scene', { sceneId: '' }, 'Execute Scene', 'Run scene', false],
  ['send_notification', { message: 'm'.repeat(50) }, 'Send "Notification"', 'm'.repeat(50), false],
  [
    'send_notification',
    { title: 'Hi', message: 'm'.repeat(60) },
    'Send "Hi"',
    `${'m'.repeat(50)}...`,
    true,
  ],
  ['send_webhook', { url }, `Send Webhook to ${url}`, `POST ${url.slice(0, 40)}...`, true],
  ['send_webhook', { method: 'GET' }, 'Send Webhook to ?', 'GET ', false],
  ['fly', {}, 'Unknown Action', '', false],
])('the action %s with %j is called "%s"', (actionType, config, title, text, isComplete) => {
  const action = { actionType, config, delayMs: 0 }
  // The ID is a number despite its declared type. The scene is therefore found for `sceneId: 7`
  // but not for `'7'`, which gets the general title and is complete all the same.
  const scenes = [{ id: 7 as unknown as string, sceneName: 'Dinner' }]
  expect(routineActionTitle(action, scenes)).toBe(title)
  expect(actionKind.describe(action)).toBe(text)
  expect(actionKind.isComplete(action)).toBe(isComplete)
})

test('fields and types that this program doesn’t know are kept when a routine is edited', () => {
  const trigger = {
    id: 't',
    triggerType: 'moon',
    enabled: false,
    config: { phase: 2 },
    color: 'red',
  }
  // Missing fields get defaults: `enabled` becomes true, and both the missing conditions and the
  // null actions become empty lists. The routine's own `id` isn't part of the form, but the
  // trigger keeps its `id` and the unknown `color`. The name isn't trimmed.
  const form = parseRoutineForm({
    id: 'r',
    routineName: ' Tides ',
    triggers: [trigger],
    actions: null,
  })
  expect(form).toEqual({
    routineName: ' Tides ',
    description: '',
    enabled: true,
    triggers: [trigger],
    conditions: [],
    actions: [],
  })
  // The routine is complete although it has no actions and `triggerKind.isComplete` is false for
  // the type `moon`. A name of only spaces or an empty list of triggers makes it incomplete.
  expect(isRoutineComplete(form)).toBe(true)
  expect(isRoutineComplete({ ...form, routineName: '  ' })).toBe(false)
  expect(isRoutineComplete({ ...form, triggers: [] })).toBe(false)
  // An array is refused instead of being read as a routine in which every field is missing.
  expect(() => parseRoutineForm([])).toThrow('Unexpected response')
})

describe('webhooks', () => {
  beforeAll(async () => {
    // Keeps whatever loading reports as an error out of the test output.
    vi.spyOn(console, 'error').mockReturnValue()
    await loadRuntimeConfig()
  })
  // Only an `/api` at the very end is cut off, with or without a slash after it. In `/api/v2` it
  // isn't at the end, so the path stays whole.
  it.each([
    ['/api', '/webhooks'],
    ['', '/webhooks'],
    ['http://10.0.0.5:16161/api/', 'http://10.0.0.5:16161/webhooks'],
    ['http://home.example/api/v2', 'http://home.example/api/v2/webhooks'],
  ])('have their address beside the API at "%s"', (apiUrl, base) => {
    // This changes the shared config object, so each case sets its own address and doesn't depend
    // on the one before.
    getRuntimeConfig().apiUrl = apiUrl
    expect(getWebhookBaseUrl()).toBe(base)
  })
})
