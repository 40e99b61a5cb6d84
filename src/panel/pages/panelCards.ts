import { defineAsyncComponent, type Component } from 'vue'
import type { WidgetConfig } from '@/dashboards/types'
import CardLoading from '@/dashboards/widget/CardLoading.vue'
import type { PanelWidget, PanelWidgetType } from '../types'

const lazyCard = (loader: () => Promise<{ default: Component }>) =>
  defineAsyncComponent({ loader, loadingComponent: CardLoading, delay: 150 })

/**
 * The component for each type of widget. It is only loaded when a page shows the first widget of
 * that type.
 */
const cards: Record<PanelWidgetType, Component> = {
  'device-control': lazyCard(() => import('@/dashboards/cards/DeviceControlCard.vue')),
  'device-button': lazyCard(() => import('@/dashboards/cards/DeviceButtonCard.vue')),
  'device-grid': lazyCard(() => import('./TouchDeviceGridCard.vue')),
  scene: lazyCard(() => import('@/dashboards/cards/scenes/SceneCard.vue')),
  camera: lazyCard(() => import('@/dashboards/cards/cameras/CameraCard.vue')),
  time: lazyCard(() => import('@/dashboards/cards/TimeCard.vue')),
  weather: lazyCard(() => import('./PanelWeatherWidget.vue')),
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
