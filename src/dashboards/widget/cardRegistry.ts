/*
 * Maps a widget's type to the component that draws it, to its settings form and to its place in
 * the "Add Widget" dialog. The table is fixed when the module loads, and the exported lookups read
 * it through `entryOf`, which also accepts types it doesn't know. Cards imported at the top are
 * available at once, while those wrapped in `lazyComponent` are fetched when first rendered.
 * Because the table is keyed by `WidgetType`, a new type without an entry is a type error.
 */
import { defineAsyncComponent, type Component } from 'vue'
import DeviceButtonCard from '../cards/DeviceButtonCard.vue'
import DeviceControlCard from '../cards/DeviceControlCard.vue'
import DeviceIconCard from '../cards/DeviceIconCard.vue'
import StatusCard from '../cards/StatusCard.vue'
import TimeCard from '../cards/TimeCard.vue'
import WeatherCard from '../weather/WeatherCard.vue'
import { isKnownType, type WidgetType } from '../widgetTypes'
import CardLoading from './CardLoading.vue'

/**
 * An unlisted type still has a card, so its stored widgets are drawn although the dialog doesn't
 * offer it. That differs from `null`, which leaves the type without a card.
 */
interface RegistryEntry {
  card: Component
  /**
   * The form for the widget's settings, if it has any. The code of the form is loaded when the form
   * is first opened.
   */
  form?: Component
  /** True if the "Add Widget" dialog lists it. */
  isListed: boolean
}

/**
 * Each `import()` has to stay inside a function, because calling it directly would start the
 * download together with this module. `CardLoading` only appears if loading takes longer than 150
 * ms, so a fast load doesn't flash a placeholder.
 */
const lazyComponent = (loader: () => Promise<{ default: Component }>) =>
  defineAsyncComponent({ loader, loadingComponent: CardLoading, delay: 150 })

/**
 * The card and the settings form of each type of widget, in the order in which "Add Widget" lists
 * them. If a type has `null` here, its stored widgets show a placeholder.
 */
const registry: Record<WidgetType, RegistryEntry | null> = {
  time: {
    card: TimeCard,
    form: lazyComponent(() => import('../cards/TimeConfig.vue')),
    isListed: true,
  },
  weather: {
    card: WeatherCard,
    form: lazyComponent(() => import('../weather/WeatherConfig.vue')),
    isListed: true,
  },
  solar: { card: lazyComponent(() => import('../solar/SolarWidget.vue')), isListed: true },
  'device-list': {
    card: lazyComponent(() => import('../cards/DeviceListCard.vue')),
    form: lazyComponent(() => import('../cards/DeviceListConfig.vue')),
    isListed: true,
  },
  room: {
    card: lazyComponent(() => import('../cards/rooms/RoomCard.vue')),
    form: lazyComponent(() => import('../cards/rooms/RoomConfig.vue')),
    isListed: true,
  },
  'room-list': {
    card: lazyComponent(() => import('../cards/rooms/RoomListCard.vue')),
    form: lazyComponent(() => import('../cards/rooms/RoomListCardConfig.vue')),
    isListed: true,
  },
  scene: {
    card: lazyComponent(() => import('../cards/scenes/SceneCard.vue')),
    form: lazyComponent(() => import('../cards/scenes/SceneConfig.vue')),
    isListed: true,
  },
  chart: {
    card: lazyComponent(() => import('../charts/ChartCard.vue')),
    form: lazyComponent(() => import('../charts/ChartConfig.vue')),
    isListed: true,
  },
  camera: {
    card: lazyComponent(() => import('../cards/cameras/CameraCard.vue')),
    form: lazyComponent(() => import('../cards/cameras/CameraConfig.vue')),
    isListed: true,
  },
  'media-player': {
    card: lazyComponent(() => import('../cards/MediaPlayerCard.vue')),
    isListed: true,
  },
  webpage: {
    card: lazyComponent(() => import('../cards/webPage/WebPageCard.vue')),
    form: lazyComponent(() => import('../cards/webPage/WebPageConfig.vue')),
    isListed: true,
  },
  status: {
    card: StatusCard,
    form: lazyComponent(() => import('../cards/StatusConfig.vue')),
    isListed: true,
  },
  'device-icon': {
    card: DeviceIconCard,
    form: lazyComponent(() => import('../cards/DeviceIconConfig.vue')),
    isListed: false,
  },
  'device-button': {
    card: DeviceButtonCard,
    form: lazyComponent(() => import('../cards/DeviceButtonConfig.vue')),
    isListed: false,
  },
  'device-control': {
    card: DeviceControlCard,
    form: lazyComponent(() => import('../cards/DeviceControlConfig.vue')),
    isListed: false,
  },
  'camera-list': {
    card: lazyComponent(() => import('../cards/cameras/CameraListCard.vue')),
    form: lazyComponent(() => import('../cards/cameras/CameraListConfig.vue')),
    isListed: false,
  },
  'location-card': null,
}

/**
 * Takes any string. The check narrows it to a key of the table, and an unknown type ends up as
 * `null`, just like `location-card`.
 */
const entryOf = (type: string) => (isKnownType(type) ? registry[type] : null)

export const cardOf = (type: string) => entryOf(type)?.card
/**
 * Undefined has two meanings here: the type has no entry, or its entry has no form, as with
 * `solar`. Use `cardOf` to tell them apart.
 */
export const formOf = (type: string) => entryOf(type)?.form
/**
 * Computed once, after the table exists. `Object.keys` keeps the order in which these keys are
 * written, so moving an entry moves it in the dialog.
 */
export const listedTypes = Object.keys(registry).filter((type) => entryOf(type)?.isListed)
