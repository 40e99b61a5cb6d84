/*
 * Checks the way from a stored automation to the form and back, without a hub or a mounted
 * component. `formOf` fills the form, `toAutomationChange` turns it into the data to send, and
 * `asSavedForm` has to predict what `formOf` gives after the save. The tests share one pattern and
 * one stored automation, which they copy instead of changing.
 */
import { expect, test } from 'vitest'
import {
  asSavedForm,
  toAutomationChange,
  emptySettings,
  formOf,
  isComplete,
} from './automationForm'
import type { AutomationTypeMeta, DeviceAutomation } from './deviceAutomations'

/**
 * `heat_source` is in `listRoles` and keeps several values, while the other two roles keep one.
 */
const heating: AutomationTypeMeta = {
  automationType: 'heat_demand',
  name: 'Heat Demand',
  description: '',
  requiredBindings: ['output', 'heat_source'],
  optionalBindings: ['inhibit'],
  bindingMetadata: [],
  configSchema: [
    { key: 'above', label: 'Above', type: 'number', default: 10 },
    { key: 'quiet', label: 'Quiet', type: 'boolean', default: false },
    { key: 'note', label: 'Note', type: 'text' },
  ],
}
const bound = (bindingRole: string, valueId: string) => ({ bindingRole, valueId })
const stored: DeviceAutomation = {
  id: 'a',
  name: 'Boiler',
  automationType: 'heat_demand',
  enabled: true,
  deviceId: 'boiler',
  config: { above: 35, other: 1 },
  bindings: [
    bound('heat_source', 'bath'),
    bound('inhibit', 'old'),
    bound('heat_source', 'attic'),
    bound('inhibit', 'window'),
    bound('heat_source', 'cellar'),
    bound('output', 'pump'),
  ],
}

test('saving an unchanged automation keeps its settings and the order of its bindings', () => {
  // The stored 35 wins over the default 10, and `quiet` is filled from its default. `output` moves
  // to the front because bindings follow the order of the roles. Of the two `inhibit` bindings,
  // `formOf` keeps the last.
  expect(toAutomationChange(formOf(stored, heating), heating)).toEqual({
    name: 'Boiler',
    enabled: true,
    config: { above: 35, other: 1, quiet: false },
    bindings: [
      bound('output', 'pump'),
      bound('heat_source', 'bath'),
      bound('heat_source', 'attic'),
      bound('heat_source', 'cellar'),
      bound('inhibit', 'window'),
    ],
  })
})

test('a form with newly picked values equals the form that is filled after the save', () => {
  const trait = { trait_type: 'Boolean' } as const
  const picked = { valueId: 'window', deviceName: 'Window', propertyName: 'Open', trait }
  const form = {
    ...formOf({ ...stored, bindings: [] }, heating),
    name: 'Boiler ',
    bindings: { output: [picked], heat_source: [null, picked, null], inhibit: [null] },
  }
  // Imitates the hub's record after the save, which adds names to each binding.
  const bindings = toAutomationChange(form, heating).bindings.map((binding) => ({
    ...binding,
    deviceName: 'Window',
    valueName: 'Open',
  }))
  // The forms are equal only if the empty slots, the `trait` and the space after the name are
  // gone.
  expect(asSavedForm(form)).toEqual(formOf({ ...stored, bindings }, heating))
})

test('a new automation is complete with a name and one value for each required role', () => {
  const form = { name: ' ', enabled: true, ...emptySettings(heating) }
  expect(form.config).toEqual({ above: 10, quiet: false })
  form.bindings.output = [{ valueId: 'pump' }]
  form.bindings.heat_source = [null, { valueId: 'bath' }, null, { valueId: 'attic' }]
  // Both required roles have a value, so only the blank name is missing.
  expect(isComplete(form, heating)).toBe(false)
  form.name = ' Boiler '
  expect(isComplete(form, heating)).toBe(true)
  const { name, bindings } = toAutomationChange(form, heating)
  expect([name, ...bindings.map(({ valueId }) => valueId)]).toEqual([
    'Boiler',
    'pump',
    'bath',
    'attic',
  ])
  form.bindings.heat_source = [null]
  expect(isComplete(form, heating)).toBe(false)
})
