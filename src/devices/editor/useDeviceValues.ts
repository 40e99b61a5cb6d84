import { computed, shallowReactive, shallowRef } from 'vue'
import { readBeforeSave, isSameValue } from '@/core/mergeOwnChanges'
import { beginEdit } from '@/core/useRecordForm'
import { reasonOf } from '@/ui/useActions'
import type { DeviceValue } from '../model/types'
import type { IntegrationMapping, ValueTemplate } from './deviceClasses'
import { transformerOf, unwrapLinks, wrapLinks, type Wrapped } from './custom/valueLinks'
import { linkValue, readValues, type ValueLinks } from './deviceRequests'
import {
  emptyReferences,
  referencesOf,
  withStoredLinks,
  type Bus,
  type ReferenceMaps,
} from './referenceMaps'

/** True for a value that a user added to the device. All others come from its class. */
export const isCustom = ({ source }: { source?: string }) => source === 'user'

type Links = ReturnType<typeof referencesOf>

/**
 * Adds the stored transformer to the links, so that it is kept when the value is linked to another
 * address.
 */
function withTransformer({ control, status }: Links, value: DeviceValue): Links {
  const transformerConfig = transformerOf(value)
  const isKept = isLinked(status) && Object.keys(transformerConfig).length > 0
  return { control, status: isKept ? { ...status!, transformerConfig } : status }
}

const isLinked = (link: Links['status']) => Boolean(link?.groupAddress || link?.propertyId)

/**
 * Returns the links that have to be sent for a value. If the value is linked to another
 * integration, the list of values can't show that link. It is then left out, so that the hub keeps
 * it, unless the user has chosen a new link.
 */
function changedLinks(links: Links, now: Links, value: DeviceValue): ValueLinks {
  const sent: ValueLinks = withTransformer(links, value)
  for (const side of ['control', 'status'] as const) {
    const isHidden = value[`${side}Reference`] && !isLinked(now[side])
    if (isHidden && !isLinked(links[side])) delete sent[side]
  }
  return sent
}

/**
 * The values that a device has with the settings in the form, and their links to KNX or Matter.
 * Stored values are kept until the device is saved: if the user changes a setting and then changes
 * it back, the values and their links are there again.
 */
export function useDeviceValues(deviceId?: string) {
  const stored = shallowRef<DeviceValue[]>([])
  /**
   * The values that the class defines for the settings in the form. While this is null, because the
   * class has not been loaded, the stored values are shown.
   */
  const templates = shallowRef<ValueTemplate[] | null>(null)
  const references = shallowReactive(emptyReferences())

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

  /**
   * The links with which the form was filled. `edits` remembers, for each value, which links
   * earlier tries to save have sent.
   */
  let initialLinks = emptyReferences()
  const edits = new Map<string, ReturnType<typeof beginEdit<Wrapped<Links>>>>()

  /** Fills the list with the hub's records and their links. */
  function setStored(list: DeviceValue[]) {
    stored.value = list
    initialLinks = withStoredLinks(emptyReferences(), list)
    edits.clear()
    Object.assign(references, initialLinks)
  }

  const add = (value: DeviceValue) => (stored.value = [...stored.value, value])
  const drop = (valueId: string) => (stored.value = stored.value.filter(({ id }) => id !== valueId))

  /** Reloads the links of one value. Unsaved links of the other values stay. */
  async function reloadLinks(valueId: string) {
    const list = await readValues(deviceId!)
    stored.value = list
    const renewed = list.filter(({ id }) => id === valueId)
    for (const { valueKey } of renewed) edits.delete(valueKey)
    initialLinks = withStoredLinks(initialLinks, renewed)
    Object.assign(references, withStoredLinks(references, renewed))
  }

  /**
   * Saves the links of all values, one after another. Returns a line of text for each value that
   * the hub refused.
   */
  async function save(bus: Bus, mappings: readonly IntegrationMapping[]): Promise<string[]> {
    if (!deviceId) return []
    // Another user may have changed links meanwhile. And if a setting was changed, the hub has
    // created new values, whose ids are needed here.
    stored.value = (await readBeforeSave(() => readValues(deviceId))) ?? stored.value
    const refusals: string[] = []
    for (const value of values.value) {
      const { id, valueKey, name = valueKey } = value
      const linksIn = (maps: ReferenceMaps) => referencesOf(valueKey, bus, maps, mappings)
      const held = linksIn(withStoredLinks(emptyReferences(), [value as DeviceValue]))
      const edit = edits.get(valueKey) ?? beginEdit(wrapLinks(linksIn(initialLinks)))
      edits.set(valueKey, edit)
      const send = async (merged: Wrapped<Links>, now: Wrapped<Links>) => {
        const links = unwrapLinks<Links>(merged)
        // The links of custom values are saved with their own button. Send them here only if they
        // were changed in this list, too.
        if (isCustom(value) && isSameValue(merged, now)) return
        if (!id && !Object.values(links).some(isLinked)) return
        if (!id) throw new Error('The hub has no such value')
        const changes = changedLinks(links, unwrapLinks<Links>(now), value as DeviceValue)
        if (Object.keys(changes).length > 0) await linkValue(deviceId, id, changes)
      }
      try {
        await edit.save(wrapLinks(linksIn(references)), async () => wrapLinks(held), send)
      } catch (error) {
        refusals.push(`Failed to update ${name}: ${reasonOf(error)}`)
      }
    }
    return refusals
  }

  return { stored, templates, references, values, setStored, add, drop, reloadLinks, save }
}
