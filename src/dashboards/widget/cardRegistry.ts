import { defineAsyncComponent, type Component } from 'vue'
import CardLoading from './CardLoading.vue'

/**
 * One line a widget type: its card, and the form of its settings. Both are loaded when the type is
 * first drawn. A type without a card is not offered, and shows as a plain card where it is stored.
 */
const registry: Record<string, { card: Loader; form?: Loader }> = {
  'device-control': {
    card: () => import('../cards/DeviceControlCard.vue'),
    form: () => import('../cards/DeviceControlConfig.vue'),
  },
  'device-button': {
    card: () => import('../cards/DeviceButtonCard.vue'),
    form: () => import('../cards/DeviceButtonConfig.vue'),
  },
  'device-icon': {
    card: () => import('../cards/DeviceIconCard.vue'),
    form: () => import('../cards/DeviceIconConfig.vue'),
  },
  weather: {
    card: () => import('../weather/WeatherCard.vue'),
    form: () => import('../weather/WeatherConfig.vue'),
  },
  time: {
    card: () => import('../cards/TimeCard.vue'),
    form: () => import('../cards/TimeConfig.vue'),
  },
  status: {
    card: () => import('../cards/StatusCard.vue'),
    form: () => import('../cards/StatusConfig.vue'),
  },
}

type Loader = () => Promise<{ default: Component }>

const components = new Map<Loader, Component>()

function component(loader: Loader | undefined): Component | undefined {
  if (!loader) return undefined
  let found = components.get(loader)
  if (!found) {
    found = defineAsyncComponent({ loader, loadingComponent: CardLoading, delay: 150 })
    components.set(loader, found)
  }
  return found
}

const entry = (type: string) => (Object.hasOwn(registry, type) ? registry[type] : undefined)

export const hasCard = (type: string) => entry(type) !== undefined
export const cardOf = (type: string) => component(entry(type)?.card)
export const formOf = (type: string) => component(entry(type)?.form)
