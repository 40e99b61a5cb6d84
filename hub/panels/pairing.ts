/*
 * Creates panels together with a PIN or QR token, and exchanges either of them for a long-lived
 * device token. The installer's routes add the panel first, and `/auth/pair-device` later finds it
 * through `panelOf`. PINs are stored in `home.panelPins`, QR tokens only in this function's
 * memory.
 */
import { randomUUID } from 'node:crypto'
import type { PanelHardware, TouchPanel } from '@/panel/types'
import { newPin } from '../home/panels'
import type { Hub } from '../hub'
import { allow, bodyOf, find, HubError, textOf } from '../http'
import { issueToken } from '../sessions'
import { newPanel } from './panels'

const PIN_LIFETIME_MS = 10 * 60_000
/**
 * Ten years of 365 days.
 */
const TOKEN_SECONDS = 10 * 365 * 24 * 3600

/**
 * Pairs a tablet as a wall panel. For this, an administrator or installer creates either a PIN of
 * six digits or a QR code.
 */
export function panelPairing({ api, publicApi, home, io }: Hub) {
  const panelIdsByToken = new Map<string, string>()

  // The expiry is stored as a number for comparison and returned as an ISO date.
  function pinFor({ id: panelId }: TouchPanel) {
    const expiresAt = Date.now() + PIN_LIFETIME_MS
    const pin = newPin()
    home.panelPins.set(pin, { panelId, expiresAt })
    return { pin, expiresAt: new Date(expiresAt).toISOString() }
  }

  function panelOf(body: Record<string, unknown>): TouchPanel {
    // A QR token takes precedence over a PIN in the same request.
    if (typeof body.qrToken === 'string') {
      return find(home.panels, panelIdsByToken.get(body.qrToken) ?? '', 'Panel')
    }
    const pin = textOf(body, 'pin')
    const storedPin = home.panelPins.get(pin)
    if (!storedPin || storedPin.expiresAt < Date.now())
      throw new HubError(401, 'Invalid or expired PIN')
    // A PIN works once, unless it is stored with an endless lifetime; such a PIN can pair several
    // tablets.
    if (storedPin.expiresAt !== Infinity) home.panelPins.delete(pin)
    return find(home.panels, storedPin.panelId, 'Panel')
  }

  publicApi.post('/auth/pair-device', async (call) => {
    const panel = panelOf(await bodyOf(call))
    // Takes the admin PIN and the pages out of what the tablet receives.
    const { adminPin: _adminPin, pages: _pages, ...about } = panel
    const deviceToken = issueToken('panel', panel.id, TOKEN_SECONDS)
    return call.json({ deviceToken, panelId: panel.id, panel: about })
  })

  function addPanel(body: Record<string, unknown>): TouchPanel {
    const panel = newPanel(textOf(body, 'name'))
    // Looked up before the panel is stored, so an unknown room doesn't leave a panel behind.
    const room = body.roomId ? find(home.rooms, textOf(body, 'roomId'), 'Room') : null
    const hardwareType = (body.hardwareType ?? 'TABLET') as PanelHardware
    const roomFields = { roomId: room?.id ?? null, room: room && { roomName: room.roomName } }
    home.panels.push(Object.assign(panel, roomFields, { hardwareType }))
    return panel
  }

  api.post('/auth/panel/generate-pin', async (call) => {
    allow(call, 'installer')
    return call.json({ pin: pinFor(addPanel(await bodyOf(call))).pin })
  })
  api.post('/auth/panel/generate-qr', async (call) => {
    allow(call, 'installer')
    const body = await bodyOf(call)
    const token = randomUUID()
    panelIdsByToken.set(token, addPanel(body).id)
    return call.json({ hub: textOf(body, 'hubUrl'), token })
  })
  api.post('/auth/panel/:id/regenerate-pin', (call) => {
    allow(call, 'installer')
    return call.json(pinFor(find(home.panels, call.req.param('id'), 'Panel')))
  })
  api.delete('/auth/panel/:id', (call) => {
    allow(call, 'installer')
    const panel = find(home.panels, call.req.param('id'), 'Panel')
    home.panels.splice(home.panels.indexOf(panel), 1)
    // Also closes the connections of the removed panel, which would otherwise stay open.
    io.in(`panel:${panel.id}`).disconnectSockets(true)
    return call.json({})
  })
}
