import type { DeviceValueConfig } from '../types'

/** What the editor of a list has to know about triggers, conditions or actions. */
export interface EntryKind<T> {
  noun: 'Trigger' | 'Condition' | 'Action'
  typeField: string & keyof T
  /** What an entry begins as. */
  create(): T
  /** Icons by the entry's type. */
  icons: Record<string, string>
  otherIcon: string
  emptyIcon: string
  emptyText: string
  /** What it is about, where neither its title nor its description tells. */
  subject?(entry: T): string
  /** The line below its title in the list. */
  describe(entry: T): string
  /** Whether it says enough to be taken into the list. */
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

/** False, 0 and empty text are values; an emptied number field holds none. */
export const isGiven = (value: unknown) => value !== undefined && value !== null

/** What a line of text says of a part that may be missing. */
export const shown = (part: unknown) => (isGiven(part) ? String(part) : '?')

/** The value's name, when it was kept beside its id. */
export const valueNameOf = ({ _deviceName, _propertyName }: DeviceValueConfig) =>
  _deviceName && _propertyName ? `${_deviceName} - ${_propertyName}` : ''
