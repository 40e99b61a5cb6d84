import { useTimeoutFn } from '@vueuse/core'
import { computed, onScopeDispose, shallowRef } from 'vue'
import { apiPath } from '@/core/apiPath'
import { eachLimited } from '@/core/async'
import { apiSend } from '@/core/transport'
import { useEntitiesStore } from '@/devices/model/useEntitiesStore'
import { useToast } from '@/shell/useToast'
import { reasonOf } from '@/ui/useActions'
import { withPlaces, type Place, type Places } from './placing'

type Kind = 'devices' | 'rooms' | 'areas'

interface PendingChange {
  kind: Kind
  id: string
  field: keyof Place
  value: string | number | null
}

const AT_ONCE = 4
/**
 * After a move by keyboard, saving waits this long for the next one, so that only the last position
 * is sent.
 */
const LAST_STEP_MS = 1000

const failures: Record<Kind, string> = {
  devices: 'Failed to update devices',
  rooms: 'Failed to reorder rooms',
  areas: 'Failed to reorder areas',
}

/**
 * The home's areas, rooms and devices while the user sorts them. What was moved shows at its new
 * place at once, and goes back if the hub refuses.
 */
export function useSortableHome() {
  const entities = useEntitiesStore()
  const toast = useToast()
  /** Changes that the hub hasn't saved yet. */
  const pendingChanges = shallowRef(new Map<string, PendingChange>())
  let saving = false

  const recordOf = ({ kind, id }: PendingChange) =>
    ({ devices: entities.getDevice, rooms: entities.getRoom, areas: entities.getArea })[kind](id)

  function placesOf(kind: Kind): Places {
    const places: Places = new Map()
    for (const wish of pendingChanges.value.values()) {
      if (wish.kind !== kind) continue
      places.set(wish.id, { ...places.get(wish.id), [wish.field]: wish.value })
    }
    return places
  }

  function arrange(kind: Kind, places: Places, isLastStep = true) {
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
   * rooms and areas, all numbers are sent, so that the hub gets the whole new order.
   */
  const needsRequest = (wish: PendingChange) => {
    const record = recordOf(wish) as Place | undefined
    return (
      record && (wish.kind !== 'devices' || (record[wish.field] || null) !== (wish.value || null))
    )
  }

  async function send(wish: PendingChange) {
    const path = apiPath`/${wish.kind}/${wish.id}`
    const change = { [wish.field]: wish.value }
    await apiSend('PATCH', wish.field === 'roomId' ? path : `${path}/sort-order`, change)
    const update = {
      devices: entities.updateDevice,
      rooms: entities.updateRoom,
      areas: entities.updateArea,
    }
    update[wish.kind](wish.id, change)
  }

  async function save() {
    delayedSave.stop()
    if (saving) return
    saving = true
    const refusals = new Map<Kind, unknown>()
    while (pendingChanges.value.size > 0) {
      const round = [...pendingChanges.value]
      await eachLimited(round, AT_ONCE, async ([, wish]) => {
        if (!needsRequest(wish)) return
        await send(wish).catch((error: unknown) => refusals.set(wish.kind, error))
      })
      // Keep what was moved again meanwhile: it is sent in the next round.
      const sent = new Map(round)
      pendingChanges.value = new Map(
        [...pendingChanges.value].filter(([key, wish]) => sent.get(key) !== wish),
      )
    }
    saving = false
    if (refusals.size === 0) return
    for (const [kind, error] of refusals) {
      console.error(`${failures[kind]}:`, error)
      toast.error(`${failures[kind]}: ${reasonOf(error)}`)
    }
    void entities.refresh()
  }

  const delayedSave = useTimeoutFn(() => void save(), LAST_STEP_MS, { immediate: false })
  onScopeDispose(() => void save())

  return {
    devices: computed(() => withPlaces(entities.devices, placesOf('devices'))),
    rooms: computed(() => withPlaces(entities.rooms, placesOf('rooms'))),
    areas: computed(() => withPlaces(entities.areas, placesOf('areas'))),
    arrange,
  }
}
