/*
 * Draws the hub, the people and the presence zones on a Leaflet map. The layers for people and
 * zones each remember the Leaflet object and its text elements by id, so `draw` changes what
 * already exists instead of building it again. Items that are missing from the new list, or have
 * no finite position, leave the map and are forgotten. The returned `show` attaches or detaches a
 * whole layer, and `draw` also works while the layer is detached.
 */
import {
  circle,
  divIcon,
  layerGroup,
  marker,
  type Circle,
  type Map as LeafletMap,
  type Marker,
} from 'leaflet'
import { initialsOf } from '@/shell/pictures'
import type { PresenceZone, UserLocation } from './types'

/*
 * Names are untrusted text, but Leaflet renders strings as HTML. So pass names to Leaflet only as
 * elements with `textContent`.
 */

interface Place {
  latitude: number
  longitude: number
}

const HUB_SIZE = 32
const USER_SIZE = 40

const toLatLng = ({ latitude, longitude }: Place): [number, number] => [latitude, longitude]
/**
 * An unknown position is NaN, and Leaflet throws on NaN coordinates, so both `draw` functions
 * filter their lists with this before they touch the map.
 */
const hasPlace = ({ latitude, longitude }: Place) =>
  Number.isFinite(latitude) && Number.isFinite(longitude)

/**
 * An empty `fullName` also falls back to `username`, which `??` wouldn't do.
 */
export const displayName = ({ fullName, username }: UserLocation) => fullName || username

function textElement(text: string, className = ''): HTMLElement {
  const element = document.createElement('span')
  element.textContent = text
  element.className = className
  return element
}

/**
 * Leaflet puts the given element itself into the icon, so a caller that keeps its content elements
 * can change their text later without a new icon. The anchor is the centre: a size of 40 gives
 * [20, 20].
 */
function badge(size: number, colorClasses: string, ...content: HTMLElement[]) {
  const face = document.createElement('span')
  face.append(...content)
  return divIcon({
    className: `grid! place-items-center rounded-full border-2 border-white shadow-float ${colorClasses}`,
    html: face,
    iconSize: [size, size],
    iconAnchor: [size / 2, size / 2],
  })
}

export function addHubMarker(map: LeafletMap, place: Place) {
  const house = textElement('', 'icon icon-fill')
  house.dataset.icon = 'home'
  house.style.fontSize = '20px'
  // The hub's marker has no action, so it is kept out of the tab order. The tooltip starts at the
  // badge's upper edge, 16 pixels above the centre.
  marker(toLatLng(place), { icon: badge(HUB_SIZE, 'bg-info text-page', house), keyboard: false })
    .bindTooltip('Hub', { direction: 'top', offset: [0, -HUB_SIZE / 2] })
    .addTo(map)
}

/**
 * Shows a marker for each person whose position is known. `draw` updates the markers to the given
 * list.
 */
export function userLayer(map: LeafletMap, select: (userId: string) => void) {
  const group = layerGroup().addTo(map)
  const markers = new Map<string, { marker: Marker; face: HTMLElement; names: HTMLElement[] }>()

  function create(user: UserLocation) {
    // The visible initials are hidden from screen readers, which get the full name from
    // `spokenName` instead.
    const face = textElement('')
    face.ariaHidden = 'true'
    const spokenName = textElement('', 'sr-only')
    // The tooltip needs its own element for the name, because an element can't be in two places at
    // once.
    const name = textElement('')
    const newMarker = marker(toLatLng(user), {
      // The markers of people at the same place overlap; the one under the mouse comes to the
      // front.
      riseOnHover: true,
      icon: badge(USER_SIZE, 'bg-good text-page text-sm font-bold', face, spokenName),
    })
      .bindTooltip(name, { direction: 'top', offset: [0, -USER_SIZE / 2] })
      .on('click', () => select(user.userId))
      .on('keypress', ({ originalEvent }) => {
        if (['Enter', ' '].includes(originalEvent.key)) select(user.userId)
      })
    const entry = { marker: newMarker, face, names: [spokenName, name] }
    markers.set(user.userId, entry)
    return entry
  }

  function draw(users: UserLocation[]) {
    const locatedUsers = users.filter(hasPlace)
    const locatedUserIds = new Set(locatedUsers.map(({ userId }) => userId))
    // Deleting the current entry while iterating over a Map is allowed and skips no other entry.
    for (const [userId, entry] of markers) {
      if (locatedUserIds.has(userId)) continue
      group.removeLayer(entry.marker)
      markers.delete(userId)
    }
    for (const user of locatedUsers) {
      const entry = markers.get(user.userId) ?? create(user)
      // A new marker has empty texts until here, so new and existing markers are filled in the
      // same way.
      entry.face.textContent = initialsOf(displayName(user))
      for (const name of entry.names) name.textContent = displayName(user)
      entry.marker.setLatLng(toLatLng(user))
      // `create` doesn't put the marker on the map; this does. For a marker that is already in the
      // group it changes nothing.
      group.addLayer(entry.marker)
    }
  }
  return { draw, show: layerToggle(map, group) }
}

/** Shows a circle for each zone. `draw` updates the circles to the given list. */
export function zoneLayer(map: LeafletMap) {
  const group = layerGroup().addTo(map)
  const circles = new Map<string, { circle: Circle; name: HTMLElement }>()

  function create(zone: PresenceZone) {
    const name = textElement('')
    const color = zone.isGlobal ? '#3b82f6' : '#8b5cf6'
    const newCircle = circle(toLatLng(zone), {
      radius: zone.radiusMeters,
      color,
      fillColor: color,
      fillOpacity: 0.1,
      weight: 2,
      dashArray: zone.isGlobal ? undefined : '5, 5',
    }).bindTooltip(name, { direction: 'center' })
    const entry = { circle: newCircle, name }
    circles.set(zone.id, entry)
    return entry
  }

  // Also returned to the caller, to take away one circle without a new list. An unknown id does
  // nothing.
  function remove(id: string) {
    const entry = circles.get(id)
    if (entry) group.removeLayer(entry.circle)
    circles.delete(id)
  }

  function draw(zones: PresenceZone[]) {
    const validZones = zones.filter(hasPlace)
    const validZoneIds = new Set(validZones.map(({ id }) => id))
    for (const id of circles.keys()) if (!validZoneIds.has(id)) remove(id)
    for (const zone of validZones) {
      const entry = circles.get(zone.id) ?? create(zone)
      entry.name.textContent = zone.name
      entry.circle.setLatLng(toLatLng(zone)).setRadius(zone.radiusMeters)
      group.addLayer(entry.circle)
    }
  }
  return { draw, remove, show: layerToggle(map, group) }
}

/**
 * A detached group keeps its members, so switching it on again shows them all without another
 * `draw`.
 */
const layerToggle = (map: LeafletMap, group: ReturnType<typeof layerGroup>) => (on: boolean) => {
  if (on) group.addTo(map)
  else group.remove()
}
