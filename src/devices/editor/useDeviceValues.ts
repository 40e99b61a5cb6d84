import { computed, shallowReactive, shallowRef } from 'vue'
import { heldNow, saysSame } from '@/core/ownChanges'
import { beginEdit } from '@/core/useRecordForm'
import { reasonOf } from '@/ui/useActions'
import type { DeviceValue } from '../model/types'
import type { IntegrationMapping, ValueTemplate } from './deviceClasses'
import { transformerOf, unwhole, whole, type Whole } from './custom/valueLinks'
import { linkValue, readValues, type ValueLinks } from './deviceRequests'
import {
  noReferences,
  referencesOf,
  withStored,
  type Bus,
  type ReferenceMaps,
} from './referenceMaps'

/** A value that people added to their device, beside those of its class. */
export const isCustom = ({ source }: { source?: string }) => source === 'user'

type Links = ReturnType<typeof referencesOf>

/** How the hub turns what it reads into the value outlasts another address. */
function withTransformer({ control, status }: Links, value: DeviceValue): Links {
  const transformerConfig = transformerOf(value)
  const isKept = isLinked(status) && Object.keys(transformerConfig).length > 0
  return { control, status: isKept ? { ...status!, transformerConfig } : status }
}

const isLinked = (link: Links['status']) => Boolean(link?.groupAddress || link?.propertyId)

/**
 * What is sent of a value's links. One to another integration doesn't show among them: it is left out,
 * and so stays, unless something was chosen in its place.
 */
function asChanged(links: Links, now: Links, value: DeviceValue): ValueLinks {
  const sent: ValueLinks = withTransformer(links, value)
  for (const side of ['control', 'status'] as const) {
    const isHidden = value[`${side}Reference`] && !isLinked(now[side])
    if (isHidden && !isLinked(links[side])) delete sent[side]
  }
  return sent
}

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

  /** The links as they were filled in, and what somebody has tried to save of a value's since. */
  let begun = noReferences()
  const edits = new Map<string, ReturnType<typeof beginEdit<Whole<Links>>>>()

  /** The hub's records, with the links that they have now. */
  function take(list: DeviceValue[]) {
    stored.value = list
    begun = withStored(noReferences(), list)
    edits.clear()
    Object.assign(references, begun)
  }

  const add = (value: DeviceValue) => (stored.value = [...stored.value, value])
  const drop = (valueId: string) => (stored.value = stored.value.filter(({ id }) => id !== valueId))

  /** Reads the links that one value was given; what is typed for the others stays. */
  async function renew(valueId: string) {
    const list = await readValues(deviceId!)
    stored.value = list
    const renewed = list.filter(({ id }) => id === valueId)
    for (const { valueKey } of renewed) edits.delete(valueKey)
    begun = withStored(begun, renewed)
    Object.assign(references, withStored(references, renewed))
  }

  /** Sends the links one after another. Answers what the hub refused, a line for each value. */
  async function save(bus: Bus, mappings: readonly IntegrationMapping[]): Promise<string[]> {
    if (!deviceId) return []
    // Colleagues may have linked values meanwhile, and with other settings the hub has made some.
    stored.value = (await heldNow(() => readValues(deviceId))) ?? stored.value
    const refusals: string[] = []
    for (const value of values.value) {
      const { id, valueKey, name = valueKey } = value
      const linksIn = (maps: ReferenceMaps) => referencesOf(valueKey, bus, maps, mappings)
      const held = linksIn(withStored(noReferences(), [value as DeviceValue]))
      const edit = edits.get(valueKey) ?? beginEdit(whole(linksIn(begun)))
      edits.set(valueKey, edit)
      const send = async (merged: Whole<Links>, now: Whole<Links>) => {
        const links = unwhole<Links>(merged)
        // What people added is linked at once; only what was changed in the list of values is sent.
        if (isCustom(value) && saysSame(merged, now)) return
        if (!id && !Object.values(links).some(isLinked)) return
        if (!id) throw new Error('The hub has no such value')
        const changes = asChanged(links, unwhole<Links>(now), value as DeviceValue)
        if (Object.keys(changes).length > 0) await linkValue(deviceId, id, changes)
      }
      try {
        await edit.save(whole(linksIn(references)), async () => whole(held), send)
      } catch (error) {
        refusals.push(`Failed to update ${name}: ${reasonOf(error)}`)
      }
    }
    return refusals
  }

  return { stored, templates, references, values, take, add, drop, renew, save }
}
