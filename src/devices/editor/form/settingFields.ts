import type { SettingDefinition, Settings } from '../deviceClasses'

export type SettingKind = 'select' | 'number' | 'value' | 'boolean' | 'text'

/** What a setting is edited with: by its definition, else by what it holds. */
export function settingKind(
  definition: SettingDefinition | undefined,
  value: unknown,
): SettingKind {
  if (definition?.settingType === 'select' || definition?.type === 'select') return 'select'
  if (typeof value === 'number') return 'number'
  if (definition?.settingType === 'value_picker') return 'value'
  return typeof value === 'boolean' ? 'boolean' : 'text'
}

/** Nothing, neither yes nor no, where there is no list. */
const isListed = (current: unknown, list: unknown) =>
  Array.isArray(list) ? list.includes(current) : undefined

/** Numbers compare as numbers, whatever the types say here. */
const compare: Record<string, (current: string, wanted: string) => boolean> = {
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
  if (!Object.hasOwn(compare, operator)) return true
  return compare[operator]!(settings[settingKey] as string, value as string)
}
