import { defineAsyncComponent, type Component } from 'vue'
import DeviceButtonCard from '../cards/DeviceButtonCard.vue'
import DeviceControlCard from '../cards/DeviceControlCard.vue'
import DeviceIconCard from '../cards/DeviceIconCard.vue'
import StatusCard from '../cards/StatusCard.vue'
import TimeCard from '../cards/TimeCard.vue'
import WeatherCard from '../weather/WeatherCard.vue'
import CardLoading from './CardLoading.vue'

const later = (loader: () => Promise<{ default: Component }>) =>
  defineAsyncComponent({ loader, loadingComponent: CardLoading, delay: 150 })

/**
 * One line a widget type: its card, and the form of its settings, if it has any, which is loaded when
 * it is first opened. A type without a card is not offered, and shows as a plain card where it is
 * stored.
 */
const registry: Record<string, { card: Component; form?: Component }> = {
  'device-control': {
    card: DeviceControlCard,
    form: later(() => import('../cards/DeviceControlConfig.vue')),
  },
  'device-button': {
    card: DeviceButtonCard,
    form: later(() => import('../cards/DeviceButtonConfig.vue')),
  },
  'device-icon': {
    card: DeviceIconCard,
    form: later(() => import('../cards/DeviceIconConfig.vue')),
  },
  'device-list': {
    card: later(() => import('../cards/DeviceListCard.vue')),
    form: later(() => import('../cards/DeviceListConfig.vue')),
  },
  room: {
    card: later(() => import('../cards/rooms/RoomCard.vue')),
    form: later(() => import('../cards/rooms/RoomConfig.vue')),
  },
  'room-list': {
    card: later(() => import('../cards/rooms/RoomListCard.vue')),
    form: later(() => import('../cards/rooms/RoomListCardConfig.vue')),
  },
  scene: {
    card: later(() => import('../cards/scenes/SceneCard.vue')),
    form: later(() => import('../cards/scenes/SceneConfig.vue')),
  },
  camera: {
    card: later(() => import('../cards/cameras/CameraCard.vue')),
    form: later(() => import('../cards/cameras/CameraConfig.vue')),
  },
  'camera-list': {
    card: later(() => import('../cards/cameras/CameraListCard.vue')),
    form: later(() => import('../cards/cameras/CameraListConfig.vue')),
  },
  'media-player': { card: later(() => import('../cards/MediaPlayerCard.vue')) },
  solar: { card: later(() => import('../solar/SolarWidget.vue')) },
  webpage: {
    card: later(() => import('../cards/webPage/WebPageCard.vue')),
    form: later(() => import('../cards/webPage/WebPageConfig.vue')),
  },
  weather: { card: WeatherCard, form: later(() => import('../weather/WeatherConfig.vue')) },
  time: { card: TimeCard, form: later(() => import('../cards/TimeConfig.vue')) },
  chart: {
    card: later(() => import('../charts/ChartCard.vue')),
    form: later(() => import('../charts/ChartConfig.vue')),
  },
  status: { card: StatusCard, form: later(() => import('../cards/StatusConfig.vue')) },
}

const entry = (type: string) => (Object.hasOwn(registry, type) ? registry[type] : undefined)

export const hasCard = (type: string) => entry(type) !== undefined
export const cardOf = (type: string) => entry(type)?.card
export const formOf = (type: string) => entry(type)?.form
