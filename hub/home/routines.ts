/*
 * Builds the sample routines against the devices that are passed in. Actions, triggers and
 * conditions that concern a device go through `valueConfig`, which looks up the device and its
 * value and copies their ids, names and options into the routine. The lookups happen while the
 * list is built, so the devices must be complete before `routinesOfHome` is called.
 */
import type { DeviceValueConfig, Routine } from '@/automation/routines/types'
import type { SentDevice } from './home'

/* Sample routines, as users write them in their first week. */

export function routinesOfHome(devices: SentDevice[]): Routine[] {
  /**
   * Returns the configuration of an action or trigger for a value. As in the client, this includes
   * the names of the device and the value.
   */
  function valueConfig(
    deviceId: string,
    valueKey: string,
    value: string | boolean,
  ): DeviceValueConfig {
    // The `!` only quiets the type checker. If a device id or a value key used below is not among
    // `devices`, reading from the undefined result throws, and no routine is returned at all.
    // Rename both places together.
    const device = devices.find(({ id }) => id === deviceId)!
    const { id, name, enum_options } = device.values.find((item) => item.valueKey === valueKey)!
    // The names are copies, so a device that is renamed later keeps its old name here. A value
    // with `enum_options` gets the trait `Enum`, any other gets `Boolean`, which suits the strings
    // and booleans that are accepted. Whether `value` is one of the options is not checked.
    return {
      valueId: id,
      value,
      _trait: enum_options ? { trait_type: 'Enum', enum_options } : { trait_type: 'Boolean' },
      _deviceName: device.deviceName,
      _propertyName: name,
    }
  }
  // The delay belongs to the action and not to its configuration. In the garden routine the path
  // lights have 0 and the terrace lights 2000, which is two seconds.
  const setAction = (deviceId: string, valueKey: string, value: string | boolean, delayMs = 0) => ({
    actionType: 'set_device_value',
    config: valueConfig(deviceId, valueKey, value),
    delayMs,
  })
  // Needs no device, so unlike `setAction` it cannot fail on a missing one.
  const notifyAction = (title: string, message: string) => ({
    actionType: 'send_notification',
    config: { title, message },
    delayMs: 0,
  })

  // Device conditions and triggers spread the result of `valueConfig` and add the comparison
  // themselves, under `operator` in a condition and under `condition` in a trigger. The garden
  // condition holds while the alarm is in any state but `armed_away`. In the cron expressions, `30
  // 6 * * 1-5` means 6:30 from Monday to Friday, and `0 19 * * 2` means 19:00 on Tuesdays. The
  // leak routine gets one trigger for each sensor, so either of them can start it.
  return [
    {
      id: 'garden-at-sunset',
      routineName: 'Light the garden at sunset',
      description: 'If somebody is home: the path first, then the terrace.',
      enabled: true,
      triggers: [
        { id: 'sunset', triggerType: 'sunset', enabled: true, config: { offsetMinutes: 10 } },
      ],
      conditions: [
        {
          conditionType: 'device_value',
          config: { ...valueConfig('garage-alarm', 'state', 'armed_away'), operator: '!=' },
        },
      ],
      actions: [
        setAction('path-lights', 'on_off', true),
        setAction('terrace-lights', 'on_off', true, 2000),
      ],
    },
    {
      id: 'school-mornings',
      routineName: 'School mornings',
      description: 'Coffee and light in the kitchen before anybody is up',
      enabled: true,
      triggers: [
        {
          id: 'half-past-six',
          triggerType: 'time',
          enabled: true,
          config: { cronExpression: '30 6 * * 1-5' },
        },
      ],
      conditions: [],
      actions: [setAction('coffee-machine', 'on_off', true), setAction('worktop', 'on_off', true)],
    },
    {
      id: 'leak',
      routineName: 'Water on the floor',
      description: 'Stops the washing machine and tells everybody',
      enabled: true,
      triggers: ['utility-leak', 'kitchen-leak'].map((sensor) => ({
        id: sensor,
        triggerType: 'device_state',
        enabled: true,
        config: { ...valueConfig(sensor, 'state', true), condition: '==' },
      })),
      conditions: [],
      actions: [
        setAction('washing-machine', 'on_off', false),
        notifyAction(
          'Water on the floor',
          'A sensor is wet. The washing machine has been switched off.',
        ),
      ],
    },
    {
      id: 'recycling',
      routineName: 'Recycling goes out',
      description: '',
      enabled: true,
      triggers: [
        {
          id: 'tuesdays',
          triggerType: 'time',
          enabled: true,
          config: { cronExpression: '0 19 * * 2', everyNth: 2 },
        },
      ],
      conditions: [],
      actions: [notifyAction('Recycling', 'Paper and glass are collected tomorrow.')],
    },
    {
      id: 'parcel',
      routineName: 'Parcel in the box',
      description: 'The parcel box calls when its lid has been opened',
      enabled: false,
      triggers: [
        { id: 'lid', triggerType: 'webhook', enabled: true, config: {}, hookId: 'parcel-box-lid' },
      ],
      conditions: [
        { conditionType: 'time_of_day', config: { startTime: '07:00', endTime: '20:00' } },
      ],
      actions: [notifyAction('A parcel has come', 'It lies in the box at the gate.')],
    },
  ]
}
