/*
 * Keeps a compact plan for each scene, expands the plans into action records and sample runs, and
 * runs a scene on a home. `runSceneActions` reads the actions from `home.sceneActions` and not
 * from the plans, so it follows whatever the home holds at that moment. Each run is written back
 * to `home.sceneRuns`, newest first.
 */
import { randomUUID } from 'node:crypto'
import type { SceneAction, SceneExecution } from '@/automation/scenes/types'
import type { Home, SentScene } from './home'

/* The values that each scene sets, by value id, and the function that runs a scene. */

const lightsOff = (...ids: string[]) => Object.fromEntries(ids.map((id) => [`${id}.on_off`, false]))

/**
 * A key is the id of a value: the device id, a dot and the value key. The order of the keys
 * becomes the order of the actions. If a key appears twice in a plan, also through `lightsOff`,
 * the later value wins but keeps the earlier position.
 */
const sceneValues: Record<string, Record<string, unknown>> = {
  'good-morning': {
    'garage-alarm.state': 'disarmed',
    'bedroom-shutter.position': 0,
    'living-blinds.position': 0,
    'kitchen-ceiling.on_off': true,
    'worktop.on_off': true,
    'coffee-machine.on_off': true,
    'living-heating.operation_mode': 1,
  },
  leaving: {
    ...lightsOff('living-ceiling', 'floor-lamp', 'bookshelf', 'kitchen-ceiling', 'worktop'),
    ...lightsOff('dining-pendant', 'hall-light', 'desk-lamp', 'television', 'coffee-machine'),
    'living-heating.operation_mode': 2,
    'front-door.unlock': false,
    'garage-alarm.state': 'armed_away',
  },
  'coming-home': {
    'garage-alarm.state': 'disarmed',
    'hall-light.on_off': true,
    'living-ceiling.on_off': true,
    'living-heating.operation_mode': 1,
  },
  'good-night': {
    ...lightsOff('living-ceiling', 'floor-lamp', 'bookshelf', 'kitchen-ceiling', 'worktop'),
    ...lightsOff('dining-pendant', 'hall-light', 'landing-light', 'television'),
    'living-heating.operation_mode': 3,
    'bedroom-shutter.position': 100,
    'front-door.unlock': false,
    'garage-door.position': 100,
    'garage-alarm.state': 'armed_night',
  },
  'movie-night': {
    'living-ceiling.on_off': false,
    'floor-lamp.on_off': true,
    'floor-lamp.brightness': 15,
    'bookshelf.on_off': true,
    'living-blinds.position': 100,
    'television.on_off': true,
  },
  reading: {
    'living-ceiling.on_off': false,
    'floor-lamp.on_off': true,
    'floor-lamp.brightness': 70,
    'television.on_off': false,
  },
  cooking: {
    'kitchen-ceiling.on_off': true,
    'kitchen-ceiling.brightness': 100,
    'worktop.on_off': true,
    'cooker-hood.fan_speed': 1,
  },
  dinner: {
    'dining-pendant.on_off': true,
    'dining-pendant.brightness': 45,
    'dining-heating.target_temperature': 21.5,
  },
  'bedtime-story': {
    'night-light.on_off': true,
    'night-light.brightness': 20,
    'nursery-heating.target_temperature': 19.5,
  },
  // The summer fridge is disabled, so this scene ends with an error.
  'garden-party': {
    'terrace-lights.on_off': true,
    'terrace-lights.brightness': 80,
    'awning.position': 60,
    'summer-fridge.on_off': true,
  },
}

/**
 * The limit is for each scene, not for all scenes together.
 */
const MAX_RUNS = 50
const DAY = 86_400_000

/**
 * Counts the values in the built-in plan, not the actions that a home holds. An unknown scene
 * gives 0.
 */
export const actionCountOf = (sceneId: string) => Object.keys(sceneValues[sceneId] ?? {}).length

/**
 * Returns new records on each call, so changing the actions of one home leaves the plans as they
 * are. `sortOrder` counts from 0 within each scene.
 */
export const sceneActions = () =>
  new Map(
    Object.entries(sceneValues).map(([id, plan]) => [
      id,
      Object.entries(plan).map(([valueId, targetValue], sortOrder): SceneAction => ({
        actionType: 'set_device_value',
        config: { valueId, targetValue },
        delayMs: 0,
        sortOrder,
      })),
    ]),
  )

/** Three sample runs of each scene in the last days. One of them was started by a routine. */
export const sceneRuns = () =>
  new Map(
    Object.keys(sceneValues).map((id, sceneIndex) => [
      id,
      [1, 2, 4].map((days): SceneExecution => {
        // Going back 1, 2 and 4 days keeps the newest run first, as `runSceneActions` does. Each
        // further scene is shifted by about 20 minutes, so that the scenes do not all start at
        // once: the fourth lies 3 × 1,234,567 ms, or nearly 62 minutes, earlier than the first.
        const startedAt = new Date(Date.now() - days * DAY - sceneIndex * 1_234_567).toISOString()
        const run = { executionId: randomUUID(), startedAt, executionTimeMs: 90 + sceneIndex * 17 }
        return days === 2
          ? { ...run, executionStatus: 'success', triggerType: 'routine' }
          : { ...run, executionStatus: 'success' }
      }),
    ]),
  )

/** Carries out the actions of a scene. If one of them fails, the others still run. */
export function runSceneActions(
  home: Home,
  { id }: SentScene,
  triggerType?: string,
): SceneExecution {
  // The duration is measured with the monotonic clock, which a change of the system time does not
  // disturb. `startedAt` needs the calendar time and is therefore taken separately.
  const start = performance.now()
  const startedAt = new Date().toISOString()
  // A set, so that two missing devices report `A device is gone` only once.
  const errors = new Set<string>()
  // A scene without an entry has nothing to do and ends as a success.
  for (const { config } of home.sceneActions.get(id) ?? []) {
    // An action names only its value, so the owner is found by searching the values of all
    // devices. The device is needed for its `enabled` flag and for the command. A missing or
    // disabled one adds an error, and the loop goes on.
    const device = home.devices.find(({ values }) =>
      values.some((item) => item.id === config.valueId),
    )
    const value = device?.values.find((item) => item.id === config.valueId)
    if (!device || !value) errors.add('A device is gone')
    else if (!device.enabled) errors.add(`${device.deviceName} is disabled`)
    else home.command(device.id, value.valueKey, config.targetValue, 'scene')
  }
  // One error is enough for `failed`, even if the other commands were sent. In `garden-party`,
  // three values are set and the disabled fridge supplies the message. Without errors the joined
  // text is empty, and `|| undefined` leaves the message unset.
  const run: SceneExecution = {
    executionId: randomUUID(),
    executionStatus: errors.size > 0 ? 'failed' : 'success',
    startedAt,
    executionTimeMs: Math.ceil(performance.now() - start),
    triggerType,
    errorMessage: [...errors].join(', ') || undefined,
  }
  // Puts the new run in front and cuts the list at the end, so with 50 runs stored the oldest one
  // drops out.
  home.sceneRuns.set(id, [run, ...(home.sceneRuns.get(id) ?? [])].slice(0, MAX_RUNS))
  return run
}
