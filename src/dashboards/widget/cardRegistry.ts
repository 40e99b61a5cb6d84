import { defineAsyncComponent, type Component } from 'vue'
import DeviceButtonCard from '../cards/DeviceButtonCard.vue'
import DeviceControlCard from '../cards/DeviceControlCard.vue'
import DeviceIconCard from '../cards/DeviceIconCard.vue'
import StatusCard from '../cards/StatusCard.vue'
import TimeCard from '../cards/TimeCard.vue'
import WeatherCard from '../weather/WeatherCard.vue'
import { isKnownType, type WidgetType } from '../widgetTypes'
import CardLoading from './CardLoading.vue'

interface Entry {
  card: Component
  /** Its settings form, if it has one. The code is loaded when the form is first opened. */
  form?: Component
  /** True if the "Add Widget" dialog lists it. */
  offered: boolean
}

const later = (loader: () => Promise<{ default: Component }>) =>
  defineAsyncComponent({ loader, loadingComponent: CardLoading, delay: 150 })

/**
 * The card and the settings form of each type of widget, in the order in which "Add Widget" lists
 * them. For a type that is `null`, stored widgets show a placeholder.
 */
const registry: Record<WidgetType, Entry | null> = {
  time: { card: TimeCard, form: later(() => import('../cards/TimeConfig.vue')), offered: true },
  weather: {
    card: WeatherCard,
    form: later(() => import('../weather/WeatherConfig.vue')),
    offered: true,
  },
  solar: { card: later(() => import('../solar/SolarWidget.vue')), offered: true },
  'device-list': {
    card: later(() => import('../cards/DeviceListCard.vue')),
    form: later(() => import('../cards/DeviceListConfig.vue')),
    offered: true,
  },
  room: {
    card: later(() => import('../cards/rooms/RoomCard.vue')),
    form: later(() => import('../cards/rooms/RoomConfig.vue')),
    offered: true,
  },
  'room-list': {
    card: later(() => import('../cards/rooms/RoomListCard.vue')),
    form: later(() => import('../cards/rooms/RoomListCardConfig.vue')),
    offered: true,
  },
  scene: {
    card: later(() => import('../cards/scenes/SceneCard.vue')),
    form: later(() => import('../cards/scenes/SceneConfig.vue')),
    offered: true,
  },
  chart: {
    card: later(() => import('../charts/ChartCard.vue')),
    form: later(() => import('../charts/ChartConfig.vue')),
    offered: true,
  },
  camera: {
    card: later(() => import('../cards/cameras/CameraCard.vue')),
    form: later(() => import('../cards/cameras/CameraConfig.vue')),
    offered: true,
  },
  'media-player': { card: later(() => import('../cards/MediaPlayerCard.vue')), offered: true },
  webpage: {
    card: later(() => import('../cards/webPage/WebPageCard.vue')),
    form: later(() => import('../cards/webPage/WebPageConfig.vue')),
    offered: true,
  },
  status: {
    card: StatusCard,
    form: later(() => import('../cards/StatusConfig.vue')),
    offered: true,
  },
  'device-icon': {
    card: DeviceIconCard,
    form: later(() => import('../cards/DeviceIconConfig.vue')),
    offered: false,
  },
  'device-button': {
    card: DeviceButtonCard,
    form: later(() => import('../cards/DeviceButtonConfig.vue')),
    offered: false,
  },
  'device-control': {
    card: DeviceControlCard,
    form: later(() => import('../cards/DeviceControlConfig.vue')),
    offered: false,
  },
  'camera-list': {
    card: later(() => import('../cards/cameras/CameraListCard.vue')),
    form: later(() => import('../cards/cameras/CameraListConfig.vue')),
    offered: false,
  },
  'location-card': null,
}

const entry = (type: string) => (isKnownType(type) ? registry[type] : null)

export const cardOf = (type: string) => entry(type)?.card
export const formOf = (type: string) => entry(type)?.form
export const offeredTypes = Object.keys(registry).filter((type) => entry(type)?.offered)
