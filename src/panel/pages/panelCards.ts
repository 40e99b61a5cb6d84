import { defineAsyncComponent, type Component } from 'vue'
import type { WidgetConfig } from '@/dashboards/types'
import CardLoading from '@/dashboards/widget/CardLoading.vue'
import type { PanelWidget, PanelWidgetType } from '../types'

const later = (loader: () => Promise<{ default: Component }>) =>
  defineAsyncComponent({ loader, loadingComponent: CardLoading, delay: 150 })

/**
 * The component for each type of widget. It is only loaded when a page shows the first widget of
 * that type.
 */
const cards: Record<PanelWidgetType, Component> = {
  'device-control': later(() => import('@/dashboards/cards/DeviceControlCard.vue')),
  'device-button': later(() => import('@/dashboards/cards/DeviceButtonCard.vue')),
  'device-grid': later(() => import('./TouchDeviceGridCard.vue')),
  scene: later(() => import('@/dashboards/cards/scenes/SceneCard.vue')),
  camera: later(() => import('@/dashboards/cards/cameras/CameraCard.vue')),
  time: later(() => import('@/dashboards/cards/TimeCard.vue')),
  weather: later(() => import('./PanelWeatherWidget.vue')),
}

export const panelCardOf = (type: string): Component | undefined =>
  Object.hasOwn(cards, type) ? cards[type as PanelWidgetType] : undefined

/** Converts the settings of a panel's widget to the names that the dashboards' cards expect. */
export function toPanelCardConfig({ widgetType, widgetConfig = {} }: PanelWidget): WidgetConfig {
  const { deviceId, sceneId, cameraId } = widgetConfig
  switch (widgetType) {
    case 'device-button':
    case 'device-control':
    case 'device-grid':
      return { ...widgetConfig, id: deviceId }
    case 'scene':
      return { ...widgetConfig, sceneIds: sceneId ? [sceneId] : [] }
    case 'camera':
      return { ...widgetConfig, id: cameraId, deviceId: cameraId }
    default:
      return widgetConfig
  }
}
