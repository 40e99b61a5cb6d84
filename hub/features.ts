import { cloudServices } from './administration/cloudServices'
import { systemSettings } from './administration/systemSettings'
import { logs } from './administration/audit'
import { backups } from './administration/backups'
import { updates } from './administration/updates'
import { users } from './administration/users'
import { agent } from './agent'
import { auth } from './auth'
import { buildingModels } from './buildingModels'
import { announcements } from './calls/announcements'
import { connectedDevices } from './calls/connectedDevices'
import { peopleCalls } from './calls/peopleCalls'
import { calendar } from './calendar/calendar'
import { cameras } from './cameras/cameras'
import { cameraSettings } from './cameras/cameraSettings'
import { dashboards } from './dashboards'
import { deviceAutomations } from './deviceAutomations/deviceAutomations'
import { deviceClasses } from './deviceClasses'
import { devicePictures } from './devicePictures'
import { devices } from './devices'
import { energy } from './energy/energy'
import { gallery } from './gallery'
import { history } from './history'
import type { Feature } from './hub'
import { images } from './images'
import { homeAssistant } from './integrations/homeAssistant'
import { integrations } from './integrations/integrations'
import { knx } from './integrations/knx/knx'
import { matter } from './integrations/matter/matter'
import { matterBridge } from './integrations/matterBridge/matterBridge'
import { zigbee } from './integrations/zigbee/zigbee'
import { zwave } from './integrations/zwave/zwave'
import { media } from './media/media'
import { newCameras } from './cameras/newCameras'
import { notes } from './notes'
import { notifications } from './notifications'
import { order } from './order'
import { panelCalls } from './panels/panelCalls'
import { panelPairing } from './panels/pairing'
import { panels } from './panels/panels'
import { panelPresence } from './panels/presence'
import { panelVoice } from './panels/voice'
import { people } from './people'
import { pictures } from './pictures'
import { presence } from './presence'
import { records } from './records'
import { routines } from './routines'
import { scenes } from './scenes'
import { security } from './security/security'
import { shopping } from './shopping'
import { solar } from './solar'
import { system } from './system'
import { timekeeping } from './timekeeping'
import { valueLinks } from './valueLinks'
import { water } from './water/water'
import { weather } from './weather'

/**
 * All features of the hub. Each new feature needs an entry in this list. If two features have a
 * route for the same path, the earlier one handles the request. So features with fixed paths such
 * as `/devices/status-values` must come before `devices`, whose path `/devices/:id` also matches
 * these requests.
 */
export const features: Feature[] = [
  auth,
  system,
  systemSettings,
  cloudServices,
  users,
  logs,
  backups,
  updates,
  integrations,
  homeAssistant,
  knx,
  matter,
  matterBridge,
  zigbee,
  zwave,
  deviceClasses,
  devicePictures,
  devices,
  valueLinks,
  deviceAutomations,
  history,
  pictures,
  cameras,
  records,
  scenes,
  media,
  people,
  peopleCalls,
  connectedDevices,
  announcements,
  presence,
  agent,
  calendar,
  newCameras,
  cameraSettings,
  notes,
  shopping,
  notifications,
  order,
  timekeeping,
  routines,
  panels,
  panelPairing,
  panelPresence,
  panelCalls,
  panelVoice,
  buildingModels,
  dashboards,
  solar,
  water,
  weather,
  security,
  energy,
  gallery,
  images,
]
