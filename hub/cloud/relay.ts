import { io } from 'socket.io-client'
import { RTCPeerConnection, type RTCDataChannel } from 'werift'
import type { RelayRequest, RelayResponse } from '@/core/cloud/relayFrames'
import { isLocalName, withoutLocalNames } from '../sdp'
import type { RunningHub } from '../server'
import { issueToken } from '../sessions'

/*
 * The hub's end of a relay: the WebRTC connection through which a client reaches the hub when away
 * from home. It passes the client's requests on to the hub, and the hub's responses and events to
 * the client.
 */

export interface Description {
  type: 'offer' | 'answer'
  sdp: string
}

export interface Candidate {
  candidate?: string
  sdpMid?: string
  sdpMLineIndex?: number
}

export interface RelayEnd {
  answer: Description
  addCandidate: (candidate: Candidate) => Promise<void>
  close: () => Promise<void>
}

/**
 * The largest size of a message, in bytes. Browsers guarantee only 256 KB but accept several
 * megabytes, which the device list of a large home needs.
 */
export const MESSAGE_LIMIT = 4 * 1024 * 1024

/**
 * Opens the hub's end of a relay. The client's requests are sent to the hub in the name of this
 * user.
 */
export async function openRelayEnd(
  hub: RunningHub,
  userId: string,
  offer: Description,
  onClosed: () => void,
): Promise<RelayEnd> {
  const token = issueToken('access', userId)
  const peer = new RTCPeerConnection({ iceServers: [], maxMessageSize: MESSAGE_LIMIT })
  const events = io(hub.url, { auth: { token }, transports: ['websocket'], forceNew: true })
  // Wait until the connection for the hub's events is open. Otherwise the client would miss the
  // first changes.
  await new Promise<void>((resolve) => {
    events.once('connect', resolve)
    events.once('connect_error', () => resolve())
  })

  peer.connectionStateChange.subscribe((state) => {
    if (!['closed', 'failed', 'disconnected'].includes(state)) return
    events.close()
    onClosed()
  })
  const channels: RTCDataChannel[] = []
  peer.onDataChannel.subscribe((channel) => {
    channels.push(channel)
    if (channel.label === 'request') {
      channel.onMessage.subscribe((message) => void handleRequest(hub, token, channel, message))
    }
    if (channel.label === 'status') {
      events.onAny((type: string, data: unknown) => {
        if (channel.readyState === 'open') channel.send(JSON.stringify({ type, data }))
      })
    }
  })
  const sdp = withoutLocalNames(offer.sdp).replace(
    /(?<=a=max-message-size:)\d+/,
    `${MESSAGE_LIMIT}`,
  )
  await peer.setRemoteDescription({ type: offer.type, sdp })
  await peer.setLocalDescription(await peer.createAnswer())

  return {
    answer: { type: 'answer', sdp: peer.localDescription!.sdp },
    async addCandidate(candidate) {
      if (!isLocalName(candidate.candidate ?? '')) await peer.addIceCandidate(candidate)
    },
    async close() {
      channels.forEach((channel) => channel.close())
      // The client is notified of the closed channels through the connection, so the connection has
      // to stay open for a moment.
      await new Promise((resolve) => setTimeout(resolve, 50))
      await peer.close()
    },
  }
}

async function handleRequest(
  hub: RunningHub,
  token: string,
  channel: RTCDataChannel,
  message: string | Buffer,
) {
  const request = JSON.parse(String(message)) as RelayRequest
  const send = (response: Omit<RelayResponse, 'id'>) => {
    if (channel.readyState === 'open') channel.send(JSON.stringify({ id: request.id, ...response }))
  }
  try {
    send(await forwardToHub(hub, token, request))
  } catch (error) {
    send({ error: (error as Error).message })
  }
}

async function forwardToHub(
  hub: RunningHub,
  token: string,
  { method, path, headers, body }: RelayRequest,
): Promise<Omit<RelayResponse, 'id'>> {
  const url = new URL(path.startsWith('/api/') ? path : `/api${path}`, hub.url)
  if (url.origin !== new URL(hub.url).origin) throw new Error('Not a path of this hub')
  const isForm = headers['Content-Type'] === 'application/x-www-form-urlencoded'
  const response = await fetch(url, {
    method,
    headers: {
      Authorization: `Bearer ${token}`,
      ...(body && !isForm ? { 'Content-Type': 'application/json' } : {}),
    },
    body: body && isForm ? formOf(body) : body,
  })
  const type = response.headers.get('Content-Type') ?? ''
  if (type && !/json|text|xml/.test(type)) throw new Error('A file does not fit into a frame')
  return {
    status: response.status,
    statusText: response.statusText,
    headers: type ? { 'Content-Type': type } : {},
    body: await response.text(),
  }
}

/** Restores a form, which the client sends through the relay as the JSON text of its fields. */
function formOf(body: string): FormData {
  const form = new FormData()
  for (const [name, value] of Object.entries(JSON.parse(body) as Record<string, string>)) {
    form.set(name, value)
  }
  return form
}
