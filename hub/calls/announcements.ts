/*
 * Spreads announcements to the apps and wall panels of the household. Texts and recordings arrive
 * as HTTP requests, live speech as socket events, and all of them leave through
 * `sendAnnouncement`. A recording is kept in memory and announced by its address, from which the
 * players then fetch it. Live speech needs a start event first, because later chunks are sent to
 * the targets remembered for that socket.
 */
import { randomUUID } from 'node:crypto'
import type { Announcement } from '@/calls/announcements/playAnnouncements'
import type { AnnounceTargets } from '@/calls/announcements/liveAnnouncement'
import type { Hub, HubSocket } from '../hub'
import { allow, bodyOf, find, HubError, textOf } from '../http'

/**
 * Together, the two limits keep the stored recordings within 20 × 10 MiB = 200 MiB.
 */
const MAX_CLIPS = 20
const MAX_CLIP_BYTES = 10 * 1024 ** 2

/** Announcements to everybody at home: a text, a recording, or live speech. */
export function announcements(hub: Hub) {
  const { api, files, home, io } = hub
  const clips: { id: string; file: File }[] = []
  /**
   * The recipients of each live announcement (apps, wall panels or both), by the socket id of the
   * speaker.
   */
  const liveTargets = new Map<string, AnnounceTargets>()

  /**
   * Sends an announcement to apps as an event and to wall panels as a command, but not back to the
   * speaker.
   */
  function sendAnnouncement(
    targets: AnnounceTargets,
    event: string,
    payload: object,
    speaker: string[] = [],
  ) {
    const people = home.users.map(({ id }) => `user:${id}`)
    const panels = home.panels.map(({ id }) => `panel:${id}`)
    if (targets !== 'panels') io.to(people).except(speaker).emit(`userDevice:${event}`, payload)
    // Panels get one kind of event with the command inside. For example, `broadcast:start` becomes
    // the command `announce:broadcast:start`, while `announce` keeps its name.
    const command = event === 'announce' ? event : `announce:${event}`
    if (targets !== 'apps')
      io.to(panels).except(speaker).emit('touch:command', { command, payload })
  }
  const announce = (targets: AnnounceTargets, announcement: Announcement) =>
    sendAnnouncement(targets, 'announce', announcement)

  api.post('/touch-panels/announce', async (call) => {
    allow(call, 'resident', 'guest')
    const body = await bodyOf(call)
    announce(targetsOf(body.targets), { text: textOf(body, 'text') })
    return call.json({ success: true })
  })
  api.post('/touch-panels/announce-audio', async (call) => {
    allow(call, 'resident', 'guest')
    const { audio, targets } = await call.req.parseBody()
    // A form field can also arrive as plain text or be absent, so the type is checked before the
    // size.
    if (!(audio instanceof File) || audio.size === 0) throw new HubError(400, 'audio is required')
    if (audio.size > MAX_CLIP_BYTES) throw new HubError(413, 'This recording is too long')
    const id = randomUUID()
    clips.unshift({ id, file: audio })
    // The newest recording is first, so shortening the array drops the oldest. `Math.min` matters
    // while there are fewer than 20, because a greater length would add empty slots that a search
    // by id would trip over.
    clips.length = Math.min(clips.length, MAX_CLIPS)
    announce(targetsOf(targets), { audioUrl: `/api/announcements/${id}` })
    return call.json({ success: true })
  })
  /**
   * Audio players can't send a sign-in token, so only the random id in the address protects the
   * recording.
   */
  files.get('/announcements/:id', async (call) => {
    const { file } = find(clips, call.req.param('id'), 'Recording')
    return call.body(await file.arrayBuffer(), 200, {
      'Content-Type': 'audio/webm',
      'Content-Security-Policy': 'sandbox',
    })
  })

  // Runs both when the speaker stops and when the socket disconnects. The entry is deleted the
  // first time, so listeners are told only once.
  function stopBroadcast({ id }: HubSocket) {
    const targets = liveTargets.get(id)
    liveTargets.delete(id)
    if (targets) sendAnnouncement(targets, 'broadcast:stop', {}, [id])
  }
  hub.onSocket<{ targets?: unknown } | null>('announce:broadcast:start', (payload, socket) => {
    if (!socket.data.user) return
    const targets = targetsOf(payload?.targets)
    // The targets are checked before this, so an unknown value registers nothing. A second start
    // from the same socket replaces the earlier targets.
    liveTargets.set(socket.id, targets)
    sendAnnouncement(targets, 'broadcast:start', {}, [socket.id])
  })
  hub.onSocket<Buffer>('announce:broadcast:chunk', (data, { id }) => {
    // Chunks from a socket that hasn't started a broadcast, or has already stopped it, are dropped
    // without an error.
    const targets = liveTargets.get(id)
    if (targets && Buffer.isBuffer(data))
      sendAnnouncement(targets, 'broadcast:chunk', { data }, [id])
  })
  hub.onSocket('announce:broadcast:stop', (_, socket) => stopBroadcast(socket))
  hub.onConnect((socket) => socket.on('disconnect', () => stopBroadcast(socket)))
}

function targetsOf(value: unknown): AnnounceTargets {
  const knownTargets = (['all', 'panels', 'apps'] as const).find((targets) => targets === value)
  if (!knownTargets) throw new HubError(400, 'targets must be all, panels or apps')
  return knownTargets
}
