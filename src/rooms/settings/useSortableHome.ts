import { useTimeoutFn } from '@vueuse/core'
import { computed, onScopeDispose, shallowRef } from 'vue'
import { apiPath } from '@/core/apiPath'
import { eachLimited } from '@/core/async'
import { apiSend } from '@/core/transport'
import { useEntitiesStore } from '@/devices/model/useEntitiesStore'
import { useToast } from '@/shell/useToast'
import { reasonOf } from '@/ui/useActions'
import { withPlaces, type Place, type Places } from './placing'

type RecordKind = 'devices' | 'rooms' | 'areas'

interface PendingChange {
  kind: RecordKind
  id: string
  field: keyof Place
  value: string | number | null
}

const CONCURRENT_REQUESTS = 4
/**
 * After a move by keyboard, wait this long before saving. If another move follows in this time,
 * only the last position is sent.
 */
const SAVE_DELAY_MS = 1000

const failureTexts: Record<RecordKind, string> = {
  devices: 'Failed to update devices',
  rooms: 'Failed to reorder rooms',
  areas: 'Failed to reorder areas',
}

/**
 * The home's areas, rooms and devices while the user sorts them. A record that was moved is shown
 * at its new place at once. If the hub refuses the change, the record goes back to its old place.
 */
export function useSortableHome() {
  const entities = useEntitiesStore()
  const toast = useToast()
  /** Changes that the hub hasn't saved yet. */
  const pendingChanges = shallowRef(new Map<string, PendingChange>())
  let saving = false

  const recordOf = ({ kind, id }: PendingChange) =>
    ({ devices: entities.getDevice, rooms: entities.getRoom, areas: entities.getArea })[kind](id)

  function pendingPlacesOf(kind: RecordKind): Places {
    const places: Places = new Map()
    for (const pendingChange of pendingChanges.value.values()) {
      if (pendingChange.kind !== kind) continue
      places.set(pendingChange.id, {
        ...places.get(pendingChange.id),
        [pendingChange.field]: pendingChange.value,
      })
    }
    return places
  }

  function arrange(kind: RecordKind, places: Places, isLastStep = true) {
    const next = new Map(pendingChanges.value)
    for (const [id, place] of places) {
      for (const [field, value] of Object.entries(place) as [
        keyof Place,
        PendingChange['value'],
      ][]) {
        next.set(`${kind}/${id}/${field}`, { kind, id, field, value })
      }
    }
    pendingChanges.value = next
    if (isLastStep) void save()
    else delayedSave.start()
  }

  /**
   * True if a change has to be sent. A device that is back at its old place needs no request. For
   * rooms and areas, every sort order is sent, even an unchanged one, so that the hub gets the
   * whole new order.
   */
  const needsRequest = (pendingChange: PendingChange) => {
    const record = recordOf(pendingChange) as Place | undefined
    return (
      record &&
      (pendingChange.kind !== 'devices' ||
        (record[pendingChange.field] || null) !== (pendingChange.value || null))
    )
  }

  async function send(pendingChange: PendingChange) {
    const path = apiPath`/${pendingChange.kind}/${pendingChange.id}`
    const change = { [pendingChange.field]: pendingChange.value }
    await apiSend('PATCH', pendingChange.field === 'roomId' ? path : `${path}/sort-order`, change)
    const update = {
      devices: entities.updateDevice,
      rooms: entities.updateRoom,
      areas: entities.updateArea,
    }
    update[pendingChange.kind](pendingChange.id, change)
  }

  async function save() {
    delayedSave.stop()
    if (saving) return
    saving = true
    const errors = new Map<RecordKind, unknown>()
    while (pendingChanges.value.size > 0) {
      const batch = [...pendingChanges.value]
      await eachLimited(batch, CONCURRENT_REQUESTS, async ([, pendingChange]) => {
        if (!needsRequest(pendingChange)) return
        await send(pendingChange).catch((error: unknown) => errors.set(pendingChange.kind, error))
      })
      // Remove the changes that were sent. If the user has moved a record again meanwhile, the
      // newer change stays, and is sent in the next round.
      const sent = new Map(batch)
      pendingChanges.value = new Map(
        [...pendingChanges.value].filter(([key, pendingChange]) => sent.get(key) !== pendingChange),
      )
    }
    saving = false
    if (errors.size === 0) return
    for (const [kind, error] of errors) {
      console.error(`${failureTexts[kind]}:`, error)
      toast.error(`${failureTexts[kind]}: ${reasonOf(error)}`)
    }
    void entities.refresh()
  }

  const delayedSave = useTimeoutFn(() => void save(), SAVE_DELAY_MS, { immediate: false })
  onScopeDispose(() => void save())

  return {
    devices: computed(() => withPlaces(entities.devices, pendingPlacesOf('devices'))),
    rooms: computed(() => withPlaces(entities.rooms, pendingPlacesOf('rooms'))),
    areas: computed(() => withPlaces(entities.areas, pendingPlacesOf('areas'))),
    arrange,
  }
}
