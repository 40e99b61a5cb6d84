import type { ValueSelection } from '../values/valueSelection'
import type {
  AutomationBinding,
  AutomationChange,
  AutomationTypeMeta,
  DeviceAutomation,
} from './deviceAutomations'

/** The device value that the user has chosen in a field of the form, or null if none. */
export type BindingSlot = Partial<ValueSelection> | null

/**
 * The chosen device values by role, which is what the automation uses them for, such as `trigger`
 * or `output`. Most roles have one field. For the roles in `listRoles`, the user can add more
 * fields.
 */
export type Bindings = Record<string, BindingSlot[]>

export interface AutomationForm {
  name: string
  enabled: boolean
  config: Record<string, unknown>
  bindings: Bindings
}

interface ListRole {
  itemLabel: string
  note: string
}

/** Roles that can be bound to several values. The order of these values is kept. */
export const listRoles = new Map<string, ListRole>([
  [
    'zone',
    { itemLabel: 'Zone', note: 'Zones will be watered sequentially in the order listed above.' },
  ],
  [
    'heat_source',
    {
      itemLabel: 'Thermostat Output',
      note: 'Heat demand activates when any zone output exceeds the threshold.',
    },
  ],
])

const rolesOf = ({ requiredBindings, optionalBindings }: AutomationTypeMeta) => [
  ...requiredBindings,
  ...optionalBindings,
]

const defaultsOf = ({ configSchema }: AutomationTypeMeta) =>
  Object.fromEntries(
    configSchema
      .filter((field) => field.default !== undefined)
      .map((field) => [field.key, field.default]),
  )

/** Returns the default settings and empty bindings for a new automation of this type. */
export const emptySettings = (type: AutomationTypeMeta) => ({
  config: defaultsOf(type),
  bindings: Object.fromEntries(rolesOf(type).map((role) => [role, [null]])) as Bindings,
})

/**
 * Fills the form with a stored automation. Without `type` the roles aren't known, so the bindings
 * stay empty.
 */
export function formOf(automation: DeviceAutomation, type?: AutomationTypeMeta): AutomationForm {
  const { name, enabled, config, bindings = [] } = automation
  const form: AutomationForm = { name, enabled, config: { ...config }, bindings: {} }
  if (!type) return form
  form.config = { ...defaultsOf(type), ...config }
  for (const role of rolesOf(type)) {
    const slots = bindings
      .filter(({ bindingRole }) => bindingRole === role)
      .map(({ valueId, deviceName, valueName, valueKey }) => ({
        valueId,
        deviceName,
        propertyName: valueName || valueKey,
      }))
    if (slots.length === 0) form.bindings[role] = [null]
    else form.bindings[role] = listRoles.has(role) ? slots : slots.slice(-1)
  }
  return form
}

/**
 * Returns the form as `formOf` will fill it after a save: without empty slots, and with only those
 * fields of a bound value that the hub returns. If the response to a save gets lost, the next save
 * can then recognise the user's changes in the hub's record.
 */
export const asSavedForm = ({ bindings, ...form }: AutomationForm): AutomationForm => ({
  ...form,
  name: form.name.trim(),
  bindings: Object.fromEntries(
    Object.entries(bindings).map(([role, slots]) => {
      const filledSlots = slots
        .filter((slot) => slot !== null)
        .map(({ valueId, deviceName, propertyName }) => ({ valueId, deviceName, propertyName }))
      return [role, filledSlots.length > 0 ? filledSlots : [null]]
    }),
  ),
})

export const isComplete = ({ name, bindings }: AutomationForm, type: AutomationTypeMeta) =>
  name.trim() !== '' && type.requiredBindings.every((role) => bindings[role]?.some(Boolean))

export function toAutomationChange(
  form: AutomationForm,
  type: AutomationTypeMeta,
): AutomationChange {
  const { name, enabled, config } = form
  const bindings = rolesOf(type).flatMap((bindingRole) =>
    (form.bindings[bindingRole] ?? []).flatMap((slot): AutomationBinding[] =>
      slot?.valueId ? [{ bindingRole, valueId: slot.valueId }] : [],
    ),
  )
  return { name: name.trim(), enabled, config, bindings }
}
