/*
 * Checks when a setting in the device form is visible, which input it gets, what an empty number
 * field emits, and how rooms are grouped for a select. The rules for settings and rooms are called
 * directly with plain values, while the number field is mounted and driven through its input
 * element.
 */
import { mount } from '@vue/test-utils'
import { expect, test } from 'vitest'
import { roomOptions } from './roomOptions'
import SettingField from './SettingField.vue'
import { isSettingVisible, settingKind } from './settingFields'

// Values are compared without conversion, so '5' doesn't equal 5. An operator without a
// comparison, such as `~`, leaves the setting visible.
test.each([
  ['==', 5, 5, true],
  ['==', '5', 5, false],
  ['!=', 'rgb', 'white', true],
  ['>', 10, 9, true],
  ['<=', 'b', 'a', false],
  ['in', 'rgb', ['rgb', 'white'], true],
  ['in', 'rgb', 'rgb', false],
  ['not_in', 'rgb', ['white'], true],
  ['not_in', 'rgb', 'white', false],
  ['~', 1, 2, true],
])(
  'a setting is visible if another one is %s: %j compared with %j',
  (operator, current, value, visible) => {
    const visibleWhen = { settingKey: 'mode', operator, value }
    expect(isSettingVisible({ visibleWhen }, { mode: current })).toBe(visible)
  },
)

// The type of the value can outweigh the definition: a `value_picker` that holds 3 is edited as a
// number, and only without a number as a value.
test.each([
  [{ settingType: 'select' }, 3, 'select'],
  [{ type: 'select' }, 'a', 'select'],
  [{ settingType: 'value_picker' }, 3, 'number'],
  [{ settingType: 'value_picker' }, null, 'value'],
  [undefined, false, 'boolean'],
  [{ settingType: 'boolean' }, '', 'text'],
])('a setting defined as %j that holds %j is edited as %s', (definition, value, kind) => {
  expect(settingKind(definition && { settingKey: 'x', ...definition }, value)).toBe(kind)
})

test('a number setting keeps its field while it is empty, and becomes 0 if it is left empty', async () => {
  const field = mount(SettingField, { props: { name: 'min_level', modelValue: 40 } })
  expect(field.text()).toContain('Min Level')
  await field.get('input').setValue('')
  expect(field.emitted('update:modelValue')).toBeUndefined()
  await field.get('input').trigger('blur')
  expect(field.emitted('update:modelValue')).toEqual([[0]])
})

test('rooms are grouped by area, and those without an area come last', () => {
  const room = (roomName: string, areaId?: string) => ({ id: roomName, roomName, areaId }) as never
  const areas: Record<string, { areaName: string }> = {
    up: { areaName: 'Upstairs' },
    out: { areaName: 'Garden' },
  }
  const options = roomOptions(
    [room('Cellar'), room('Bath', 'up'), room('Shed', 'gone'), room('Lawn', 'out')],
    (id) => areas[id],
  )
  // By name alone, "Unassigned" would come before "Upstairs", so this order shows that the group
  // is put last on purpose. Shed belongs there because its area `gone` isn't found.
  expect(options.map(({ group, label }) => `${group}: ${label}`)).toEqual([
    'Garden: Lawn',
    'Upstairs: Bath',
    'Unassigned: Cellar',
    'Unassigned: Shed',
  ])
})
