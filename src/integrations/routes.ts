import type { RouteRecordRaw } from 'vue-router'

export const routes: RouteRecordRaw[] = [
  { path: '/integrations', redirect: '/settings/integrations' },
  {
    path: '/integrations/:id/homeassistant',
    name: 'IntegrationHomeAssistant',
    component: () => import('./homeassistant/IntegrationHomeAssistant.vue'),
    props: true,
  },
  {
    path: '/integrations/:id/knx',
    name: 'IntegrationSettings',
    component: () => import('./knx/IntegrationKNX.vue'),
    props: true,
  },
  {
    path: '/integrations/:id/datapoints',
    name: 'IntegrationDatapoints',
    component: () => import('./datapoints/IntegrationDatapoints.vue'),
    props: true,
  },
  {
    path: '/integrations/:id/matter',
    name: 'IntegrationMatter',
    component: () => import('./matter/IntegrationMatter.vue'),
    props: true,
  },
  {
    path: '/integrations/:id/matter-bridge',
    name: 'IntegrationMatterBridge',
    component: () => import('./matter-bridge/IntegrationMatterBridge.vue'),
    props: true,
  },
  {
    path: '/integrations/:id/zigbee',
    name: 'IntegrationZigbee',
    component: () => import('./zigbee/IntegrationZigbee.vue'),
    props: true,
  },
  {
    path: '/integrations/:id/zwave',
    name: 'IntegrationZWave',
    component: () => import('./zwave/IntegrationZWave.vue'),
    props: true,
  },
]

export const settingsPages: RouteRecordRaw[] = [
  {
    path: 'integrations',
    name: 'SettingsIntegrations',
    component: () => import('./overview/Integrations.vue'),
  },
  {
    path: 'matter-bridge',
    name: 'SettingsMatterBridge',
    component: () => import('./matter-bridge/SettingsMatterBridge.vue'),
  },
]
