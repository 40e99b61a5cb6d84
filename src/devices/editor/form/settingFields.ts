import type { SettingDefinition, Settings } from '../deviceClasses'

export type SettingKind = 'select' | 'number' | 'value' | 'boolean' | 'text'

/**
 * Returns the kind of input for a setting. It depends on the setting's definition and on the type
 * of its value.
 */
export function settingKind(
  definition: SettingDefinition | undefined,
  value: unknown,
): SettingKind {
  if (definition?.settingType === 'select' || definition?.type === 'select') return 'select'
  if (typeof value === 'number') return 'number'
  if (definition?.settingType === 'value_picker') return 'value'
  return typeof value === 'boolean' ? 'boolean' : 'text'
}

/**
 * Returns undefined if `list` isn't an array. A setting with the condition `in` or `not_in` is then
 * hidden.
 */
const isListed = (current: unknown, list: unknown) =>
  Array.isArray(list) ? list.includes(current) : undefined

/**
 * Compares a setting (`current`) with the value in a `visibleWhen` condition (`wanted`). Both can
 * also be numbers. They are declared as strings, because TypeScript doesn't allow `<` and `>` for
 * `unknown`.
 */
const comparisons: Record<string, (current: string, wanted: string) => boolean> = {
  '==': (current, wanted) => current === wanted,
  '!=': (current, wanted) => current !== wanted,
  '>': (current, wanted) => current > wanted,
  '<': (current, wanted) => current < wanted,
  '>=': (current, wanted) => current >= wanted,
  '<=': (current, wanted) => current <= wanted,
  in: (current, wanted) => isListed(current, wanted) === true,
  not_in: (current, wanted) => isListed(current, wanted) === false,
}

export function isSettingVisible(
  definition: Pick<SettingDefinition, 'visibleWhen'> | undefined,
  settings: Settings,
): boolean {
  if (!definition?.visibleWhen) return true
  const { settingKey, operator, value } = definition.visibleWhen
  if (!Object.hasOwn(comparisons, operator)) return true
  return comparisons[operator]!(settings[settingKey] as string, value as string)
}
