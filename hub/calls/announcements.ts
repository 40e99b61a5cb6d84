import { randomUUID } from 'node:crypto'
import type { Announcement } from '@/calls/announcements/playAnnouncements'
import type { AnnounceTargets } from '@/calls/announcements/liveAnnouncement'
import type { Hub, HubSocket } from '../hub'
import { allow, bodyOf, find, HubError, textOf } from '../http'

const CLIPS_KEPT = 20
const CLIP_BYTES = 10 * 1024 ** 2

/** Announcements to everybody at home: a text, a recording, or live speech. */
export function announcements(hub: Hub) {
  const { api, files, home, io } = hub
  const clips: { id: string; file: File }[] = []
  /** Who hears a live announcement, by the socket id of the speaker. */
  const speaking = new Map<string, AnnounceTargets>()

  /**
   * Sends an announcement to apps as an event and to wall panels as a command, but not back to the
   * speaker.
   */
  function tell(targets: AnnounceTargets, what: string, payload: object, speaker: string[] = []) {
    const people = home.users.map(({ id }) => `user:${id}`)
    const panels = home.panels.map(({ id }) => `panel:${id}`)
    if (targets !== 'panels') io.to(people).except(speaker).emit(`userDevice:${what}`, payload)
    const command = what === 'announce' ? what : `announce:${what}`
    if (targets !== 'apps')
      io.to(panels).except(speaker).emit('touch:command', { command, payload })
  }
  const announce = (targets: AnnounceTargets, announcement: Announcement) =>
    tell(targets, 'announce', announcement)

  api.post('/touch-panels/announce', async (call) => {
    allow(call, 'resident', 'guest')
    const body = await bodyOf(call)
    announce(targetsOf(body.targets), { text: textOf(body, 'text') })
    return call.json({ success: true })
  })
  api.post('/touch-panels/announce-audio', async (call) => {
    allow(call, 'resident', 'guest')
    const { audio, targets } = await call.req.parseBody()
    if (!(audio instanceof File) || audio.size === 0) throw new HubError(400, 'audio is required')
    if (audio.size > CLIP_BYTES) throw new HubError(413, 'This recording is too long')
    const id = randomUUID()
    clips.unshift({ id, file: audio })
    clips.length = Math.min(clips.length, CLIPS_KEPT)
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

  function stop({ id }: HubSocket) {
    const targets = speaking.get(id)
    speaking.delete(id)
    if (targets) tell(targets, 'broadcast:stop', {}, [id])
  }
  hub.onSocket<{ targets?: unknown } | null>('announce:broadcast:start', (payload, socket) => {
    if (!socket.data.user) return
    const targets = targetsOf(payload?.targets)
    speaking.set(socket.id, targets)
    tell(targets, 'broadcast:start', {}, [socket.id])
  })
  hub.onSocket<Buffer>('announce:broadcast:chunk', (data, { id }) => {
    const targets = speaking.get(id)
    if (targets && Buffer.isBuffer(data)) tell(targets, 'broadcast:chunk', { data }, [id])
  })
  hub.onSocket('announce:broadcast:stop', (_, socket) => stop(socket))
  hub.onConnect((socket) => socket.on('disconnect', () => stop(socket)))
}

function targetsOf(value: unknown): AnnounceTargets {
  const known = (['all', 'panels', 'apps'] as const).find((targets) => targets === value)
  if (!known) throw new HubError(400, 'targets must be all, panels or apps')
  return known
}
