import { defineStore } from 'pinia'
import { apiPath } from '@/core/apiPath'
import { onHubEvent } from '@/core/hubEvents'
import { parseRecords } from '@/core/parseRecords'
import { liveList } from '@/core/liveList'
import { apiDelete, apiJson, apiSend, nullIfNoRecord } from '@/core/transport'
import { parsePages, parseWidgets } from './parsePages'
import type { PanelHardware, PanelPage, PanelStatus, PanelWidget, TouchPanel } from './types'

export interface NewPanel {
  name: string
  roomId?: string | null
  hardwareType: PanelHardware
}

/**
 * All wall panels of the home, for administrators. Requests that the hub refuses throw an error.
 */
export const usePanelsStore = defineStore('panels', () => {
  const readPanels = async () =>
    parseRecords<TouchPanel>(await apiJson('/touch-panels'), 'id', { name: '' })
  const panelList = liveList<TouchPanel>({ read: readPanels })

  /** Loads the list. If that fails, it sets `error` and throws. */
  async function loadPanels() {
    const request = readPanels()
    await panelList.load(() => request)
    await request
  }

  onHubEvent<{ panelId: string; status: PanelStatus }>('touch:panel:status', (change) =>
    panelList.update(change.panelId, { status: change.status }),
  )

  const loadPanel = (id: string) => apiJson<TouchPanel>(apiPath`/touch-panels/${id}`)

  const createPanel = (fields: Partial<TouchPanel>) =>
    panelList.send(apiSend<TouchPanel>('POST', '/touch-panels', fields), panelList.add)

  const updatePanel = (id: string, changes: Partial<TouchPanel>) =>
    panelList.send(
      apiSend<TouchPanel | null>('PUT', apiPath`/touch-panels/${id}`, changes),
      (updated) => panelList.update(id, updated ? () => updated : changes),
    )

  async function deletePanel(id: string) {
    await panelList.send(apiDelete(apiPath`/touch-panels/${id}`), () => panelList.remove(id))
  }

  /**
   * Returns the device that represents the panel among the home's devices. If there is none, the
   * hub creates it.
   */
  const ensureDevice = (id: string) =>
    apiSend<{ deviceId: string }>('POST', apiPath`/touch-panels/${id}/ensure-device`)

  const sendCommand = (id: string, command: string, payload?: object) =>
    apiSend('POST', apiPath`/touch-panels/${id}/command`, { command, payload })

  const pairing = ({ name, roomId, hardwareType }: NewPanel) => ({
    name,
    roomId: roomId || undefined,
    hardwareType,
  })

  const generatePairingPin = (panel: NewPanel) =>
    apiSend<{ pin: string }>('POST', '/auth/panel/generate-pin', pairing(panel))

  const generateQRPayload = (panel: NewPanel, hubUrl: string) =>
    apiSend('POST', '/auth/panel/generate-qr', { ...pairing(panel), hubUrl })

  const regeneratePairingPin = (id: string) =>
    apiSend<{ pin: string; expiresAt: string }>('POST', apiPath`/auth/panel/${id}/regenerate-pin`)

  async function unpairPanel(id: string) {
    await apiDelete(apiPath`/auth/panel/${id}`)
    await loadPanels()
  }

  const pagesPath = (id: string) => apiPath`/touch-panels/${id}/pages`
  const loadPanelPages = async (id: string) => parsePages(await apiJson(pagesPath(id)))
  /** Saves the pages and returns them. If the hub responds only "OK", they are loaded again. */
  async function savePanelPages(id: string, pages: PanelPage[]): Promise<PanelPage[]> {
    const answer = nullIfNoRecord(await apiSend('PUT', pagesPath(id), { pages }))
    return answer === null ? loadPanelPages(id) : parsePages(answer)
  }

  const widgetsPath = (id: string, pageId: string) =>
    apiPath`/touch-panels/${id}/pages/${pageId}/widgets`
  const widgetPath = (id: string, pageId: string, widgetId: string) =>
    widgetsPath(id, pageId) + apiPath`/${widgetId}`

  const loadPageWidgets = async (id: string, pageId: string) =>
    parseWidgets(await apiJson(widgetsPath(id, pageId)))
  const createPageWidget = (id: string, pageId: string, widget: Partial<PanelWidget>) =>
    apiSend<PanelWidget>('POST', widgetsPath(id, pageId), widget)
  const updatePageWidget = (
    id: string,
    pageId: string,
    widgetId: string,
    changes: Partial<PanelWidget>,
  ) => apiSend<PanelWidget>('PUT', widgetPath(id, pageId, widgetId), changes)
  const deletePageWidget = (id: string, pageId: string, widgetId: string) =>
    apiDelete(widgetPath(id, pageId, widgetId))
  const bulkUpdatePageWidgets = async (id: string, pageId: string, widgets: PanelWidget[]) =>
    parseWidgets(await apiSend('PUT', `${widgetsPath(id, pageId)}/bulk`, { widgets }))

  /**
   * Lets the hub choose the widgets for a page. They control the given room. Without `roomId`, the
   * hub also chooses the room.
   */
  const autoBuildPage = async (id: string, pageId: string, roomId?: string) =>
    parseWidgets(
      await apiSend('POST', apiPath`/touch-panels/${id}/pages/${pageId}/auto-build`, { roomId }),
    )

  return {
    panels: panelList.list,
    loading: panelList.loading,
    loaded: panelList.loaded,
    error: panelList.error,
    readPanels,
    loadPanels,
    /**
     * Loads the list again without showing a loading state. Call it from time to time, because the
     * hub sends no event for some changes, such as a new name.
     */
    reread: panelList.reread,
    loadPanel,
    createPanel,
    updatePanel,
    deletePanel,
    ensureDevice,
    sendCommand,
    generatePairingPin,
    generateQRPayload,
    regeneratePairingPin,
    unpairPanel,
    loadPanelPages,
    savePanelPages,
    loadPageWidgets,
    createPageWidget,
    updatePageWidget,
    deletePageWidget,
    bulkUpdatePageWidgets,
    autoBuildPage,
  }
})
