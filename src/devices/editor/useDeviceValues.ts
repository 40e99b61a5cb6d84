import { computed, shallowReactive, shallowRef } from 'vue'
import { reasonOf } from '@/ui/useActions'
import type { DeviceValue } from '../model/types'
import type { IntegrationMapping, ValueTemplate } from './deviceClasses'
import { linkValue, readValues } from './deviceRequests'
import { noReferences, referencesOf, withStored, type Bus } from './referenceMaps'

/** A value that people added to their device, beside those of its class. */
export const isCustom = ({ source }: { source?: string }) => source === 'user'

/**
 * The values of a device as the settings on the screen make them, with their links to the bus.
 * Nothing that the hub has is given up before the device is saved: a setting that is tried and put
 * back brings its values and their links back with it.
 */
export function useDeviceValues(deviceId?: string) {
  const stored = shallowRef<DeviceValue[]>([])
  /** What the class has; null while that is what the hub has. */
  const templates = shallowRef<ValueTemplate[] | null>(null)
  const references = shallowReactive(noReferences())

  const values = computed<ValueTemplate[]>(() => {
    if (!templates.value) return stored.value
    const known = new Map(stored.value.map((value) => [value.valueKey, value]))
    const ofClass = templates.value.map(
      (value) => known.get(value.valueKey) ?? { ...value, deviceId, currentValue: null },
    )
    const keys = new Set(ofClass.map(({ valueKey }) => valueKey))
    const added = stored.value.filter((value) => isCustom(value) && !keys.has(value.valueKey))
    return [...ofClass, ...added]
  })

  /** The hub's records, with the links that they have now. */
  function take(list: DeviceValue[]) {
    stored.value = list
    Object.assign(references, withStored(noReferences(), list))
  }

  const add = (value: DeviceValue) => (stored.value = [...stored.value, value])
  const drop = (valueId: string) => (stored.value = stored.value.filter(({ id }) => id !== valueId))

  /** Reads the links that one value was given; what is typed for the others stays. */
  async function renew(valueId: string) {
    const list = await readValues(deviceId!)
    stored.value = list
    const renewed = list.filter(({ id }) => id === valueId)
    Object.assign(references, withStored(references, renewed))
  }

  /** What people added is linked at once; only what was changed in the list of values is sent. */
  function isChanged(value: DeviceValue, bus: Bus) {
    const links = (maps = references) => JSON.stringify(referencesOf(value.valueKey, bus, maps, []))
    return links() !== links(withStored(noReferences(), [value]))
  }

  /** Sends the links one after another. Answers what the hub refused, a line for each value. */
  async function save(bus: Bus, mappings: readonly IntegrationMapping[]): Promise<string[]> {
    if (!deviceId) return []
    // With other settings the hub has made and deleted values.
    if (templates.value) stored.value = await readValues(deviceId)
    const refusals: string[] = []
    for (const value of values.value) {
      const { id, valueKey, name = valueKey } = value
      if (isCustom(value) && !isChanged(value as DeviceValue, bus)) continue
      const links = referencesOf(valueKey, bus, references, mappings)
      const isLinked = Object.values(links).some((link) => link?.groupAddress || link?.propertyId)
      if (!id && !isLinked) continue
      try {
        if (!id) throw new Error('The hub has no such value')
        await linkValue(deviceId, id, links)
      } catch (error) {
        refusals.push(`Failed to update ${name}: ${reasonOf(error)}`)
      }
    }
    return refusals
  }

  return { stored, templates, references, values, take, add, drop, renew, save }
}
