import type { DeviceValueConfig } from '../types'

/** What `EntryEditor` has to know about triggers, conditions or actions. */
export interface EntryKind<T> {
  noun: 'Trigger' | 'Condition' | 'Action'
  typeField: string & keyof T
  create(): T
  /** Icons by the entry's type. */
  icons: Record<string, string>
  otherIcon: string
  emptyIcon: string
  emptyText: string
  /**
   * Returns a line that is shown between the title and the description, such as the device's name.
   * It can be empty.
   */
  subject?(entry: T): string
  /** Returns the description below the title. */
  describe(entry: T): string
  /** True if all required fields are filled in. */
  isComplete(entry: T): boolean
}

export const operators = [
  { value: '==', label: 'Equals' },
  { value: '!=', label: 'Not Equals' },
  { value: '>', label: 'Greater Than' },
  { value: '<', label: 'Less Than' },
  { value: '>=', label: 'Greater or Equal' },
  { value: '<=', label: 'Less or Equal' },
]

/** An emptied number field holds null, which counts as missing. 0 and false are values. */
export const hasValue = (value: unknown) => value !== undefined && value !== null

/** Returns the part as text, or "?" if it is missing. */
export const textOrPlaceholder = (part: unknown) => (hasValue(part) ? String(part) : '?')

/**
 * Returns the names of the device and its value as one text, or an empty text if the entry was
 * stored without them.
 */
export const valueNameOf = ({ _deviceName, _propertyName }: DeviceValueConfig) =>
  _deviceName && _propertyName ? `${_deviceName} - ${_propertyName}` : ''
