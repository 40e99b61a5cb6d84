/*
 * Defines the tabs of a Matter bridge's page, in a fixed order, as data: each has a key, a label
 * path and the component to show. The logs tab reuses the component from the shared logs folder,
 * while the others belong to the bridge.
 */
import type { IntegrationTab } from '../frame/integrations'
import LogsTab from '../logs/LogsTab.vue'
import MatterBridgeCommissioningTab from './commissioning/MatterBridgeCommissioningTab.vue'
import MatterBridgeDevicesTab from './devices/MatterBridgeDevicesTab.vue'
import MatterBridgeSettingsTab from './settings/MatterBridgeSettingsTab.vue'

export const bridgeTabs: IntegrationTab[] = [
  {
    key: 'devices',
    label: 'views.integrationMatterBridge.bridgedDevicesTab',
    component: MatterBridgeDevicesTab,
  },
  {
    key: 'commissioning',
    label: 'views.integrationMatterBridge.commissioningTab',
    component: MatterBridgeCommissioningTab,
  },
  {
    key: 'settings',
    label: 'views.integrationMatterBridge.settingsTab',
    component: MatterBridgeSettingsTab,
  },
  { key: 'logs', label: 'views.integrationMatterBridge.logsTab', component: LogsTab },
]
