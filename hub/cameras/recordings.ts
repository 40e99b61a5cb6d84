import { randomUUID } from 'node:crypto'
import type { RecordingSegment, TimelineSegment } from '@/cameras/recordings/types'
import type { Camera } from '@/cameras/types'
import { drawView, ROUND_SECONDS, viewOf } from '../home/drawings/cameras'
import type { Hub } from '../hub'
import { HubError, type RequestContext } from '../http'
import { toWebm } from '../media/film'
import { sendFile } from '../media/sendFile'

const DAYS = 8
const HOUR_MS = 3600_000
/**
 * Each camera has recorded an event every two hours, all cameras at about the same time. The last
 * one was an hour ago.
 */
const EVERY_MS = 2 * HOUR_MS
const LAST_MS = HOUR_MS + 2 * 60_000
/**
 * How often each part of an event repeats the camera's short film. Events take these three patterns
 * in turn.
 */
const PARTS = [[20, 20], [30], [15, 20, 10]]

/**
 * One part of a recorded event. `key` is its random file name, which is all that a client needs to
 * read the file.
 */
interface Recorded extends RecordingSegment {
  key: string
  rounds: number
}

/** Invents recordings of the last days, and adds the endpoints for them. */
export function recordings(hub: Hub, cameraOf: (call: RequestContext) => Camera) {
  const { api, files, home } = hub
  const recordingsByCamera = new Map(
    home.cameras.map((camera, at) => [camera.cameraId, record(camera, at)]),
  )

  function record({ cameraId }: Camera, place: number): Recorded[] {
    const first = Date.now() - LAST_MS
    return Array.from({ length: (DAYS * 24 * HOUR_MS) / EVERY_MS }, (_, index) => {
      const recordingEventId = randomUUID()
      let start = first - index * EVERY_MS + place * 7000
      return PARTS[(index + place) % PARTS.length]!.map((rounds, part): Recorded => {
        const startTime = new Date(start).toISOString()
        const durationSeconds = rounds * ROUND_SECONDS
        start += durationSeconds * 1000
        return {
          cameraId,
          recordingEventId,
          segmentNumber: part + 1,
          startTime,
          durationSeconds,
          fileSizeBytes: filmOf(cameraId, rounds).length,
          key: randomUUID(),
          rounds,
        }
      })
    }).flat()
  }

  const of = (cameraId: string) => recordingsByCamera.get(cameraId) ?? []
  const addressOf = (call: RequestContext, { key }: Recorded) =>
    `${new URL(call.req.url).origin}/api/recordings/${key}.webm`
  const endOf = ({ startTime, durationSeconds }: Recorded) =>
    Date.parse(startTime) + durationSeconds * 1000

  function partOf(call: RequestContext): Recorded {
    const { event, part } = call.req.param()
    const found = of(cameraOf(call).cameraId).find(
      ({ recordingEventId, segmentNumber }) =>
        recordingEventId === event && String(segmentNumber) === part,
    )
    if (!found) throw new HubError(404, 'Recording not found')
    return found
  }

  api.get('/cameras/recordings/timeline', (call) => {
    const { cameraIds = '', startDate = '', endDate = '' } = call.req.query()
    const [from, to] = [Date.parse(startDate), Date.parse(endDate)]
    if (!(from <= to)) throw new HubError(400, 'startDate and endDate are needed')
    const isAdmin = call.get('user')?.role === 'admin'
    const seen = home.cameras.filter(({ hidden }) => isAdmin || !hidden)
    const asked = cameraIds.split(',').filter((id) => seen.some(({ cameraId }) => cameraId === id))
    const entries = asked.map((id): [string, TimelineSegment[]] => [
      id,
      of(id)
        .filter((part) => endOf(part) >= from && Date.parse(part.startTime) <= to)
        .sort((one, other) => one.startTime.localeCompare(other.startTime))
        .map((part) => ({
          id: part.key,
          startTime: part.startTime,
          endTime: new Date(endOf(part)).toISOString(),
          fileUrl: addressOf(call, part),
        })),
    ])
    return call.json(Object.fromEntries(entries))
  })

  api.get('/cameras/:id/recordings', (call) => {
    const { startDate, endDate, limit } = call.req.query()
    const within = of(cameraOf(call).cameraId).filter(({ startTime }) => {
      const day = startTime.slice(0, 10)
      return (!startDate || day >= startDate) && (!endDate || day <= endDate)
    })
    const sent = within.slice(0, Number(limit) || 50)
    return call.json(sent.map(({ key: _key, rounds: _rounds, ...segment }) => segment))
  })
  api.delete('/cameras/:id/recordings', (call) => {
    recordingsByCamera.set(cameraToClear(call).cameraId, [])
    return call.json({})
  })
  api.get('/cameras/:id/stats', (call) => {
    const kept = of(cameraOf(call).cameraId)
    const storageBytes = kept.reduce((sum, { fileSizeBytes }) => sum + fileSizeBytes, 0)
    const recordingCount = new Set(kept.map(({ recordingEventId }) => recordingEventId)).size
    return call.json({ storageBytes, recordingCount })
  })

  api.get('/cameras/recordings/:id/:event/:part/thumbnail', (call) => {
    const { cameraId, startTime } = partOf(call)
    const turn = (Date.parse(startTime) / 1000 / ROUND_SECONDS) % 1
    const picture = drawView(cameraId, turn)
    picture.text(startTime.slice(0, 19).replace('T', ' '), 14, 336, 3)
    return call.body(new Uint8Array(picture.toPng()), 200, { 'Content-Type': 'image/png' })
  })
  api.get('/cameras/recordings/:id/:event/:part/stream', (call) =>
    call.json({ url: addressOf(call, partOf(call)) }),
  )
  api.delete('/cameras/recordings/:id/:event', (call) => {
    const { cameraId } = cameraToClear(call)
    const kept = of(cameraId).filter(
      ({ recordingEventId }) => recordingEventId !== call.req.param('event'),
    )
    if (kept.length === of(cameraId).length) throw new HubError(404, 'Recording not found')
    recordingsByCamera.set(cameraId, kept)
    return call.json({})
  })

  // Video players can't send a sign-in token, so the random file name is the only protection. They
  // request the file in ranges.
  files.get('/recordings/:file', (call) => {
    const key = call.req.param('file').replace(/\.webm$/, '')
    const part = [...recordingsByCamera.values()].flat().find((item) => item.key === key)
    if (!part) throw new HubError(404, 'Recording not found')
    return sendFile(call, filmOf(part.cameraId, part.rounds), 'video/webm')
  })

  /**
   * Returns the camera if the user may delete its recordings. Only administrators and residents
   * may, because recordings can be evidence.
   */
  function cameraToClear(call: RequestContext): Camera {
    if (!['admin', 'resident'].includes(call.get('user')?.role ?? '')) {
      throw new HubError(403, 'You are not allowed to do this')
    }
    return cameraOf(call)
  }
}

const films = new Map<string, Buffer>()

function filmOf(cameraId: string, rounds: number): Buffer {
  const name = viewOf(cameraId)
  const film = films.get(`${name} ${rounds}`) ?? toWebm(name, rounds)
  films.set(`${name} ${rounds}`, film)
  return film
}
