/*
 * Runs routines and serves the routes to edit them. A changed value, the clock or a webhook leads
 * to `start`, which checks that the routine is enabled and its conditions hold; `run` then
 * schedules each action. New and changed routines pass through `routineFields`, so that bad input
 * is refused when saving rather than when running. Routes and triggers share the list in `home`,
 * and triggers are read from it afresh each time, so an edit takes effect at once.
 */
import { randomBytes, randomUUID } from 'node:crypto'
import type {
  AutomationTypeInfo,
  Routine,
  RoutineAction,
  RoutineTrigger,
} from '@/automation/routines/types'
import { parseDeviceValue } from './devices'
import type { Hub } from './hub'
import { allow, bodyOf, find, flagOf, HubError, textOf, type RequestContext } from './http'
import { matchesValue, isConditionMet, isDue, parseCron } from './routineRules'

type Body = Record<string, unknown>
type Entry = Body & { config: Body }

const info = (type: string, label: string, description: string): AutomationTypeInfo => ({
  type,
  label,
  description,
})
/**
 * Serves two purposes: the app reads these lists through the meta routes, and `entriesOf` accepts
 * only the types named here. The keys also form field names: `trigger` leads to `triggers` and
 * `triggerType`.
 */
const types = {
  trigger: [
    info('time', 'Time', 'At fixed times, by a schedule'),
    info('sunrise', 'Sunrise', 'When the sun rises, or some minutes before or after'),
    info('sunset', 'Sunset', 'When the sun sets, or some minutes before or after'),
    info('device_state', 'Device State', 'When a value of a device becomes what you say'),
    info('first_person_arrives', 'First Person Arrives', 'When the home is no longer empty'),
    info('last_person_leaves', 'Last Person Leaves', 'When nobody is home any more'),
    info('any_person_arrives', 'Person Arrives', 'When somebody comes home'),
    info('any_person_leaves', 'Person Leaves', 'When somebody leaves home'),
    info('webhook', 'Webhook', 'When another service calls an address of its own'),
  ],
  condition: [
    info('device_value', 'Device Value', 'Only while a value of a device is what you say'),
    info('time_of_day', 'Time of Day', 'Only between two times'),
    info('sun_position', 'Sun Position', 'Only before or after sunrise or sunset'),
  ],
  action: [
    info('set_device_value', 'Set Device Value', 'Switches or sets something'),
    info('execute_scene', 'Execute Scene', 'Runs one of the scenes'),
    info('send_notification', 'Send Notification', 'Tells one person, or everybody'),
    info('send_webhook', 'Send Webhook', 'Calls an address of another service'),
  ],
}

/**
 * Routines with their triggers, conditions and actions. Guests can't read them, because the
 * addresses of webhooks are secret.
 */
export function routines({
  api,
  files,
  home,
  internalEvents,
  after,
  every,
  simulateActivity,
}: Hub) {
  const list = home.routines
  /**
   * The number of times that each trigger has been due, by trigger id. A trigger with `everyNth`
   * starts its routine only every nth time.
   */
  const dueCounts = new Map<string | undefined, number>()

  // A function rather than a constant, so that devices added or removed later are taken into
  // account.
  const values = () => home.devices.flatMap((device) => device.values)
  const valueOf = (id: string) => values().find((value) => value.id === id)?.currentValue
  const routineOf = (call: RequestContext) => find(list, call.req.param('id') ?? '', 'Routine')
  const allowHousehold = (call: RequestContext) => allow(call, 'resident', 'installer')

  // A routine without conditions passes, because `every` is true for an empty list.
  function start(routine: Routine) {
    const now = new Date()
    if (
      routine.enabled &&
      routine.conditions.every((condition) => isConditionMet(condition, valueOf, now))
    )
      run(routine)
  }
  function run({ routineName, actions }: Routine) {
    for (const action of actions) {
      // Each delay counts from the start of the routine, not from the previous action: delays of 0
      // and 5000 run at once and after five seconds.
      after(action.delayMs, () => {
        // Catches errors per action, so that one failure doesn't stop the others. As `runAction`
        // is async, errors thrown directly in it arrive here too.
        runAction(action).catch((error) => console.warn(`[Hub] ${routineName}:`, error))
      })
    }
  }
  async function runAction({ actionType, config }: RoutineAction) {
    if (actionType === 'set_device_value') {
      // Looked up when the action runs, since the device may have gone since the routine was
      // saved.
      const value = find(values(), config.valueId ?? '', 'Value')
      home.command(
        value.deviceId,
        value.valueKey,
        parseDeviceValue(value, config.value),
        'automation',
      )
    } else if (actionType === 'execute_scene') internalEvents.emit('scene', String(config.sceneId))
    else if (actionType === 'send_notification')
      internalEvents.emit('tell', config.userId, config.title ?? '', config.message ?? '')
    else if (config.url) {
      const { url, method = 'POST', headers, body } = config
      // The headers are stored as JSON text. `fetch` refuses a GET request with a body, so it is
      // left out there. An address that doesn't answer is given up after 10 seconds.
      await fetch(url, {
        method,
        headers: headers ? (JSON.parse(headers) as Record<string, string>) : {},
        body: method === 'GET' ? undefined : body,
        signal: AbortSignal.timeout(10_000),
      })
    }
  }

  /** Returns all enabled triggers, each with its routine. */
  const enabledTriggers = () =>
    list.flatMap((routine) =>
      routine.triggers.filter(({ enabled }) => enabled).map((trigger) => ({ routine, trigger })),
    )

  internalEvents.on('value', ({ id, currentValue }, previousValue) => {
    for (const { routine, trigger } of enabledTriggers()) {
      const { valueId, condition, value } = trigger.config
      if (trigger.triggerType !== 'device_state' || valueId !== id) continue
      // Starts only when the comparison becomes true. With `> 25`, a change from 24 to 26 starts
      // the routine, but from 26 to 27 doesn't.
      if (
        matchesValue(currentValue, condition, value) &&
        !matchesValue(previousValue, condition, value)
      )
        start(routine)
    }
  })

  // The minute in which the hub starts counts as checked, so its triggers don't fire.
  let lastMinute = new Date().getMinutes()
  function checkTriggers() {
    const now = new Date()
    // The check runs every second but passes here once a minute, since a trigger is due for a
    // whole minute and would otherwise start up to 60 times.
    if (now.getMinutes() === lastMinute) return
    lastMinute = now.getMinutes()
    for (const { routine, trigger } of enabledTriggers()) {
      if (!isDue(trigger, now)) continue
      const count = (dueCounts.get(trigger.id) ?? 0) + 1
      dueCounts.set(trigger.id, count)
      // With `everyNth` 3, the routine starts on counts 3, 6 and 9. The count rises before the
      // conditions are checked, so a time when they fail uses up a turn too.
      if (count % (trigger.config.everyNth ?? 1) === 0) start(routine)
    }
  }
  if (simulateActivity) every(1000, checkTriggers)

  files.post('/webhooks/:hookId', (call) => {
    // A disabled trigger isn't found, so its address answers like an unknown one.
    const webhook = enabledTriggers().find(
      ({ trigger }) => trigger.hookId === call.req.param('hookId'),
    )
    if (!webhook) throw new HubError(404, 'There is no such webhook')
    start(webhook.routine)
    return call.json({ success: true })
  })

  for (const [kind, catalogue] of Object.entries(types)) {
    api.get(`/routines/meta/${kind}-types`, (call) => call.json(catalogue))
  }
  api.post('/routines/triggers/:id/regenerate-hook', (call) => {
    allowHousehold(call)
    const triggers = list.flatMap((routine) => routine.triggers).filter(isWebhook)
    const trigger = find(triggers, call.req.param('id'), 'Webhook')
    // The old address stops working at once, because webhooks are looked up by the current id.
    trigger.hookId = newHook()
    return call.json({ hookId: trigger.hookId })
  })

  api.get('/routines', (call) => {
    allowHousehold(call)
    return call.json(list)
  })
  api.get('/routines/:id', (call) => {
    allowHousehold(call)
    return call.json(routineOf(call))
  })
  api.post('/routines', async (call) => {
    allowHousehold(call)
    const routine = { ...routineFields(await bodyOf(call)), id: randomUUID() }
    list.push(routine)
    return call.json(routine, 201)
  })
  api.put('/routines/:id', async (call) => {
    allowHousehold(call)
    const routine = routineOf(call)
    const body = await bodyOf(call)
    // A body with nothing but `enabled` is a plain switch. Any other body must be a complete
    // routine, as `routineFields` checks all of it.
    const changesOnlyEnabled = Object.keys(body).join() === 'enabled'
    const changes = changesOnlyEnabled
      ? { enabled: flagOf(body, 'enabled') }
      : routineFields(body, routine.triggers)
    // Changes the stored object itself, so it keeps its id and its position in the list.
    return call.json(Object.assign(routine, changes))
  })
  api.post('/routines/:id/execute', (call) => {
    allowHousehold(call)
    // Calls `run` instead of `start`, so a routine started by hand ignores its conditions and also
    // runs while disabled.
    run(routineOf(call))
    return call.json({ success: true })
  })
  api.delete('/routines/:id', (call) => {
    allowHousehold(call)
    list.splice(list.indexOf(routineOf(call)), 1)
    return call.json({ success: true })
  })

  function routineFields(body: Body, existingTriggers: RoutineTrigger[] = []): Omit<Routine, 'id'> {
    const triggers = entriesOf(body, 'trigger').map((trigger) => {
      // A trigger keeps its id only if this routine already has it. That preserves its count of
      // due times and its webhook address across edits.
      const existingTrigger = existingTriggers.find(({ id }) => id === trigger.id)
      const id = existingTrigger?.id ?? randomUUID()
      const hookId = isWebhook(trigger) ? (existingTrigger?.hookId ?? newHook()) : undefined
      // The fields after the spread replace what the caller sent, so nobody can choose a hook id.
      return { ...trigger, id, enabled: flagOf(trigger, 'enabled'), hookId }
    })
    if (triggers.length === 0) throw new HubError(400, 'A routine needs a trigger')
    const actions = entriesOf(body, 'action')
    for (const { delayMs } of actions) {
      if (typeof delayMs !== 'number' || delayMs < 0)
        throw new HubError(400, 'delayMs must be a number from 0')
    }
    return {
      routineName: textOf(body, 'routineName'),
      description: String(body.description ?? ''),
      enabled: flagOf(body, 'enabled'),
      triggers: triggers as unknown as Routine['triggers'],
      conditions: entriesOf(body, 'condition') as unknown as Routine['conditions'],
      actions: actions as unknown as Routine['actions'],
    }
  }

  function entriesOf(body: Body, kind: keyof typeof types): Entry[] {
    const entries = body[`${kind}s`]
    if (!Array.isArray(entries)) throw new HubError(400, `${kind}s must be a list`)
    return (entries as Entry[]).map((entry) => {
      // For a null entry the optional access gives undefined, which matches no type, so `config`
      // is never read from it.
      if (!types[kind].some(({ type }) => type === entry?.[`${kind}Type`]) || !entry.config) {
        throw new HubError(400, `This is no ${kind}`)
      }
      const { cronExpression, valueId } = entry.config
      // A missing expression becomes the text `undefined`, which is a single field and so no valid
      // schedule.
      if (entry.triggerType === 'time' && !parseCron(String(cronExpression))) {
        throw new HubError(400, `${String(cronExpression)} is no schedule`)
      }
      if (valueId) find(values(), String(valueId), 'Value')
      return entry
    })
  }
}

/**
 * 18 random bytes make 24 characters that can stand in a URL without escaping.
 */
const newHook = () => randomBytes(18).toString('base64url')

const isWebhook = <T extends object>(trigger: T): trigger is T & { id: string } =>
  'triggerType' in trigger && trigger.triggerType === 'webhook'
