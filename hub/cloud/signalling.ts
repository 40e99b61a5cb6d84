import type { Server, Socket } from 'socket.io'
import type { RunningHub } from '../server'
import { readCloudToken } from './accounts'
import { openRelayEnd, type Candidate, type Description, type RelayEnd } from './relay'

/**
 * The relay that a client may open with its session token. Only the cloud account `accountId` can
 * use the token. The hub carries out the client's requests in the name of its user `hubUserId`.
 */
export interface RelaySession {
  hubId: string
  accountId: string
  hubUserId: string
}

/**
 * Passes WebRTC offers, answers and candidates between clients and their hubs, so that they can
 * open a relay.
 */
export function signalling(
  io: Server,
  hubOf: (hubId: string) => RunningHub,
  sessions: Map<string, RelaySession>,
) {
  const openRelays = new Set<Promise<RelayEnd>>()

  io.use((socket, next) => {
    socket.data.accountId = readCloudToken(socket.handshake.auth.token)
    next(socket.data.accountId ? undefined : new Error('Unauthorized'))
  })
  io.on('connection', (socket) => handleClient(socket))

  function handleClient(socket: Socket) {
    let session: RelaySession | undefined
    let currentRelay: Promise<RelayEnd> | undefined

    socket.on('client:register', ({ sessionToken }: { sessionToken: string }) => {
      const requestedSession = sessions.get(sessionToken)
      if (requestedSession?.accountId !== socket.data.accountId) return
      session = requestedSession
      socket.emit('client:registered')
    })
    socket.on('webrtc:offer', async ({ hubId, offer }: { hubId: string; offer: Description }) => {
      if (!session || session.hubId !== hubId) return
      const newRelay = openRelayEnd(hubOf(hubId), session.hubUserId, offer, () =>
        openRelays.delete(newRelay),
      )
      currentRelay = newRelay
      openRelays.add(newRelay)
      const { answer } = await newRelay
      socket.emit('webrtc:answer', { answer })
    })
    socket.on('webrtc:ice-candidate', async ({ candidate }: { candidate: Candidate }) => {
      await (await currentRelay)?.addCandidate(candidate)
    })
  }

  return {
    async drop() {
      const relayEnds = await Promise.all(openRelays)
      await Promise.all(relayEnds.map(({ close }) => close()))
    },
  }
}
