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
 * Names are untrusted text. Leaflet renders strings as HTML, so it only gets elements with
 * `textContent` here.
 */

interface Place {
  latitude: number
  longitude: number
}

const HUB = 32
const USER = 40

const at = ({ latitude, longitude }: Place): [number, number] => [latitude, longitude]
const hasPlace = ({ latitude, longitude }: Place) =>
  Number.isFinite(latitude) && Number.isFinite(longitude)

export const shownName = ({ fullName, username }: UserLocation) => fullName || username

function textElement(text: string, className = ''): HTMLElement {
  const element = document.createElement('span')
  element.textContent = text
  element.className = className
  return element
}

function badge(size: number, look: string, ...content: HTMLElement[]) {
  const face = document.createElement('span')
  face.append(...content)
  return divIcon({
    className: `grid! place-items-center rounded-full border-2 border-white shadow-float ${look}`,
    html: face,
    iconSize: [size, size],
    iconAnchor: [size / 2, size / 2],
  })
}

export function addHubMarker(map: LeafletMap, place: Place) {
  const house = textElement('', 'icon icon-fill')
  house.dataset.icon = 'home'
  house.style.fontSize = '20px'
  marker(at(place), { icon: badge(HUB, 'bg-info text-page', house), keyboard: false })
    .bindTooltip('Hub', { direction: 'top', offset: [0, -HUB / 2] })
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
    const face = textElement('')
    face.ariaHidden = 'true'
    const spoken = textElement('', 'sr-only')
    const name = textElement('')
    const created = marker(at(user), {
      // The markers of people at the same place overlap; the one under the mouse comes to the
      // front.
      riseOnHover: true,
      icon: badge(USER, 'bg-good text-page text-sm font-bold', face, spoken),
    })
      .bindTooltip(name, { direction: 'top', offset: [0, -USER / 2] })
      .on('click', () => select(user.userId))
      .on('keypress', ({ originalEvent }) => {
        if (['Enter', ' '].includes(originalEvent.key)) select(user.userId)
      })
    const entry = { marker: created, face, names: [spoken, name] }
    markers.set(user.userId, entry)
    return entry
  }

  function draw(users: UserLocation[]) {
    const placed = users.filter(hasPlace)
    const known = new Set(placed.map(({ userId }) => userId))
    for (const [userId, entry] of markers) {
      if (known.has(userId)) continue
      group.removeLayer(entry.marker)
      markers.delete(userId)
    }
    for (const user of placed) {
      const entry = markers.get(user.userId) ?? create(user)
      entry.face.textContent = initialsOf(shownName(user))
      for (const name of entry.names) name.textContent = shownName(user)
      entry.marker.setLatLng(at(user))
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
    const created = circle(at(zone), {
      radius: zone.radiusMeters,
      color,
      fillColor: color,
      fillOpacity: 0.1,
      weight: 2,
      dashArray: zone.isGlobal ? undefined : '5, 5',
    }).bindTooltip(name, { direction: 'center' })
    const entry = { circle: created, name }
    circles.set(zone.id, entry)
    return entry
  }

  function remove(id: string) {
    const entry = circles.get(id)
    if (entry) group.removeLayer(entry.circle)
    circles.delete(id)
  }

  function draw(zones: PresenceZone[]) {
    const placed = zones.filter(hasPlace)
    const known = new Set(placed.map(({ id }) => id))
    for (const id of circles.keys()) if (!known.has(id)) remove(id)
    for (const zone of placed) {
      const entry = circles.get(zone.id) ?? create(zone)
      entry.name.textContent = zone.name
      entry.circle.setLatLng(at(zone)).setRadius(zone.radiusMeters)
      group.addLayer(entry.circle)
    }
  }
  return { draw, remove, show: layerToggle(map, group) }
}

const layerToggle = (map: LeafletMap, group: ReturnType<typeof layerGroup>) => (on: boolean) => {
  if (on) group.addTo(map)
  else group.remove()
}
