import { computed, reactive, ref, shallowRef } from 'vue'
import { latestWins } from '@/core/async'
import type { Point } from '@/organiser/map/SlippyMap.vue'
import { fetchElevation } from './fetchElevation'

export interface Place extends Point {
  /** Metres. */
  elevation: number
}

export type PartialPlace = { [K in keyof Place]: number | null }

/** The centre of the map if no place was chosen yet. The map then shows the whole world. */
const DEFAULT_CENTER: Point = { latitude: 46.0569, longitude: 14.5058 }

const isWithin = (value: number | null, limit: number) => value !== null && Math.abs(value) <= limit
const isPoint = (place: PartialPlace): place is PartialPlace & Point =>
  isWithin(place.latitude, 90) && isWithin(place.longitude, 180)

const roundCoordinate = (degrees: number) => Number(degrees.toFixed(6))

/**
 * Lets the user choose a place on a map, or by typing its coordinates. The elevation is looked up
 * automatically.
 */
export function usePlacePicker() {
  const place = reactive<PartialPlace>({ latitude: null, longitude: null, elevation: 0 })
  const searching = ref(false)
  /** The centre and zoom of the map, or null while it isn't shown. */
  const view = shallowRef<{ center: Point; zoom: number } | null>(null)
  const latestOpening = latestWins()
  const latestSearch = latestWins()

  /**
   * Null until a place is chosen. Hubs send 0 for a coordinate that was never set, so a place with
   * a coordinate of 0 doesn't count as chosen.
   */
  const chosenPlace = computed<Place | null>(() =>
    isPoint(place) && place.latitude && place.longitude
      ? { ...place, elevation: place.elevation ?? 0 }
      : null,
  )
  const marker = computed<Point | null>(() =>
    isPoint(place) ? { latitude: place.latitude, longitude: place.longitude } : null,
  )

  async function findElevation() {
    if (!chosenPlace.value) return
    const isLatest = latestSearch()
    searching.value = true
    // Clear the elevation of the previous point. If a response for that point is still on its way,
    // it is ignored.
    place.elevation = null
    const elevation = await fetchElevation(chosenPlace.value)
    if (!isLatest()) return
    searching.value = false
    place.elevation = elevation
  }

  function stopSearching() {
    latestSearch.drop()
    searching.value = false
  }

  async function open(initial: PartialPlace) {
    close()
    const isLatest = latestOpening()
    Object.assign(place, initial)
    if (!place.elevation) await findElevation()
    if (!isLatest()) return
    view.value = { center: marker.value ?? DEFAULT_CENTER, zoom: marker.value ? 10 : 2 }
  }

  function close() {
    latestOpening.drop()
    stopSearching()
    view.value = null
  }

  function pick({ latitude, longitude }: Point) {
    Object.assign(place, {
      latitude: roundCoordinate(latitude),
      longitude: roundCoordinate(longitude),
    })
    void findElevation()
  }

  function setField(field: keyof PartialPlace, value: number | null) {
    if (field === 'elevation') {
      stopSearching()
      place.elevation = value
      return
    }
    if (value === null) return
    place[field] = value
    if (view.value && marker.value) view.value = { ...view.value, center: marker.value }
    void findElevation()
  }

  return reactive({ place, searching, view, marker, chosenPlace, open, close, pick, setField })
}
