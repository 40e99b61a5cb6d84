import { computed, shallowReactive, shallowRef } from 'vue'
import { readBeforeSave, isSameValue } from '@/core/mergeOwnChanges'
import { beginEdit } from '@/core/useRecordForm'
import { reasonOf } from '@/ui/useActions'
import type { DeviceValue } from '../model/types'
import type { IntegrationMapping, ValueTemplate } from './deviceClasses'
import { transformerOf, unwrapLinks, wrapLinks, type WrappedLinks } from './custom/valueLinks'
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
 * Adds the value's stored transformer to its `status` link. Otherwise the transformer would be lost
 * when the value is linked to another address.
 */
function withTransformer({ control, status }: Links, value: DeviceValue): Links {
  const transformerConfig = transformerOf(value)
  const isKept = isLinked(status) && Object.keys(transformerConfig).length > 0
  return { control, status: isKept ? { ...status!, transformerConfig } : status }
}

const isLinked = (link: Links['status']) => Boolean(link?.groupAddress || link?.propertyId)

/**
 * Returns the links to send for a value. This form only shows links to KNX and Matter. If the value
 * has a link of another kind, its field looks empty. Then nothing is sent, unless the user has
 * chosen a new link: sending the empty field would delete the link.
 */
function changedBusLinks(links: Links, storedLinks: Links, value: DeviceValue): ValueLinks {
  const changes: ValueLinks = withTransformer(links, value)
  for (const side of ['control', 'status'] as const) {
    const isHidden = value[`${side}Reference`] && !isLinked(storedLinks[side])
    if (isHidden && !isLinked(links[side])) delete changes[side]
  }
  return changes
}

/**
 * The values that a device has with the settings in the form, and their links to KNX or Matter.
 * Stored values are kept until the device is saved: if the user changes a setting and then changes
 * it back, the values and their links are there again.
 */
export function useDeviceValues(deviceId?: string) {
  const storedValues = shallowRef<DeviceValue[]>([])
  /**
   * The values that the class defines for the settings in the form. While this is null, because the
   * class has not been loaded, the stored values are shown.
   */
  const templates = shallowRef<ValueTemplate[] | null>(null)
  const references = shallowReactive(emptyReferences())

  const values = computed<ValueTemplate[]>(() => {
    if (!templates.value) return storedValues.value
    const storedByKey = new Map(storedValues.value.map((value) => [value.valueKey, value]))
    const classValues = templates.value.map(
      (value) => storedByKey.get(value.valueKey) ?? { ...value, deviceId, currentValue: null },
    )
    const keys = new Set(classValues.map(({ valueKey }) => valueKey))
    const customValues = storedValues.value.filter(
      (value) => isCustom(value) && !keys.has(value.valueKey),
    )
    return [...classValues, ...customValues]
  })

  /**
   * The links with which the form was filled. A save compares the form with them to find the user's
   * changes.
   */
  let initialLinks = emptyReferences()
  /**
   * The result of `beginEdit` for each value. If the response to a save gets lost, the hub may have
   * stored the new links. The next save recognises them with the help of this result.
   */
  const edits = new Map<string, ReturnType<typeof beginEdit<WrappedLinks<Links>>>>()

  /** Fills the list with the hub's records and their links. */
  function setStoredValues(list: DeviceValue[]) {
    storedValues.value = list
    initialLinks = withStoredLinks(emptyReferences(), list)
    edits.clear()
    Object.assign(references, initialLinks)
  }

  const add = (value: DeviceValue) => (storedValues.value = [...storedValues.value, value])
  const remove = (valueId: string) =>
    (storedValues.value = storedValues.value.filter(({ id }) => id !== valueId))

  /** Reloads the links of one value. Unsaved links of the other values stay. */
  async function reloadLinks(valueId: string) {
    const list = await readValues(deviceId!)
    storedValues.value = list
    const reloadedValues = list.filter(({ id }) => id === valueId)
    for (const { valueKey } of reloadedValues) edits.delete(valueKey)
    initialLinks = withStoredLinks(initialLinks, reloadedValues)
    Object.assign(references, withStoredLinks(references, reloadedValues))
  }

  /**
   * Saves the links of all values, one after another. Returns a line of text for each value that
   * the hub refused.
   */
  async function save(bus: Bus, mappings: readonly IntegrationMapping[]): Promise<string[]> {
    if (!deviceId) return []
    // Load the values again, because another user may have changed links. Besides, a changed
    // setting can give the device new values, whose links can only be saved with the ids from the
    // hub.
    storedValues.value = (await readBeforeSave(() => readValues(deviceId))) ?? storedValues.value
    const refusals: string[] = []
    for (const value of values.value) {
      const { id, valueKey, name = valueKey } = value
      const linksIn = (maps: ReferenceMaps) => referencesOf(valueKey, bus, maps, mappings)
      const storedLinks = linksIn(withStoredLinks(emptyReferences(), [value as DeviceValue]))
      const edit = edits.get(valueKey) ?? beginEdit(wrapLinks(linksIn(initialLinks)))
      edits.set(valueKey, edit)
      const send = async (mergedLinks: WrappedLinks<Links>, currentLinks: WrappedLinks<Links>) => {
        const links = unwrapLinks<Links>(mergedLinks)
        // A custom value has its own "Save Links" button. Don't send its links here, unless the
        // user has changed them in this list.
        if (isCustom(value) && isSameValue(mergedLinks, currentLinks)) return
        if (!id && !Object.values(links).some(isLinked)) return
        if (!id) throw new Error('The hub has no such value')
        const changes = changedBusLinks(
          links,
          unwrapLinks<Links>(currentLinks),
          value as DeviceValue,
        )
        if (Object.keys(changes).length > 0) await linkValue(deviceId, id, changes)
      }
      try {
        await edit.save(wrapLinks(linksIn(references)), async () => wrapLinks(storedLinks), send)
      } catch (error) {
        refusals.push(`Failed to update ${name}: ${reasonOf(error)}`)
      }
    }
    return refusals
  }

  return {
    storedValues,
    templates,
    references,
    values,
    setStoredValues,
    add,
    remove,
    reloadLinks,
    save,
  }
}
