/*
 * Invents recorded events when the hub sets up this module, keeps them in a map by camera id and
 * serves lists, thumbnails, statistics and films from it. A part stores no video, just the number
 * of rounds from which `filmOf` gets the bytes, so many parts share one film. Signed-in requests
 * name a part by camera, event and segment number, while the film itself is read with the part's
 * random key. Deleting replaces a camera's list in the map, after which the old keys find nothing
 * either.
 */
import { randomUUID } from 'node:crypto'
import type { RecordingSegment, TimelineSegment } from '@/cameras/recordings/types'
import type { Camera } from '@/cameras/types'
import { drawView, FILM_SECONDS, viewOf } from '../home/drawings/cameras'
import type { Hub } from '../hub'
import { HubError, type RequestContext } from '../http'
import { toWebm } from '../media/film'
import { sendFile } from '../media/sendFile'

const RECORDED_DAYS = 8
const HOUR_MS = 3600_000
/**
 * Each camera has recorded an event every two hours, all cameras at about the same time. The latest
 * event was an hour ago.
 */
const EVENT_INTERVAL_MS = 2 * HOUR_MS
/**
 * Counted from the start of the event, which makes 62 minutes.
 */
const LAST_EVENT_AGE_MS = HOUR_MS + 2 * 60_000
/**
 * The number of times that the camera's short film is repeated in each part of an event. `[20, 20]`
 * is an event with two parts. Successive events use the three patterns in turn.
 */
const PART_ROUNDS = [[20, 20], [30], [15, 20, 10]]

/**
 * One part of a recorded event. `key` is the random name of its file, which can be read without a
 * sign-in.
 */
interface RecordedPart extends RecordingSegment {
  key: string
  /**
   * Together with the camera id, this is enough for `filmOf` to find or create the film.
   */
  rounds: number
}

/** Invents recordings of the last days, and adds the endpoints for them. */
export function recordings(hub: Hub, cameraOf: (call: RequestContext) => Camera) {
  const { api, files, home } = hub
  // Built once, so a camera that is added later has no entry. The position of a camera in the list
  // shifts its times and its patterns.
  const recordingsByCamera = new Map(
    home.cameras.map((camera, at) => [camera.cameraId, createRecordings(camera, at)]),
  )

  // Returns the events from newest to oldest, but the parts within an event in the order they were
  // recorded. Eight days with an event every two hours give 96 events.
  function createRecordings({ cameraId }: Camera, cameraIndex: number): RecordedPart[] {
    const newestStart = Date.now() - LAST_EVENT_AGE_MS
    return Array.from(
      { length: (RECORDED_DAYS * 24 * HOUR_MS) / EVENT_INTERVAL_MS },
      (_, index) => {
        const recordingEventId = randomUUID()
        // Event 1 of the camera at position 2 starts 182 minutes ago, moved 14 seconds later by
        // the position.
        let start = newestStart - index * EVENT_INTERVAL_MS + cameraIndex * 7000
        // Adding the camera's position gives cameras different patterns for the same event: the
        // first event has two parts for camera 0 and one part for camera 1.
        return PART_ROUNDS[(index + cameraIndex) % PART_ROUNDS.length]!.map(
          (rounds, part): RecordedPart => {
            const startTime = new Date(start).toISOString()
            const durationSeconds = rounds * FILM_SECONDS
            // The next part starts where this one ends, so an event has no gaps. `startTime` has
            // to be read before this step.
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
          },
        )
      },
    ).flat()
  }

  // A camera without an entry has an empty list, so its lists and statistics are empty instead of
  // failing.
  const recordingsOf = (cameraId: string) => recordingsByCamera.get(cameraId) ?? []
  // Uses the origin of the request, so the client gets an address on the host it has already
  // reached.
  const addressOf = (call: RequestContext, { key }: RecordedPart) =>
    `${new URL(call.req.url).origin}/api/recordings/${key}.webm`
  const endOf = ({ startTime, durationSeconds }: RecordedPart) =>
    Date.parse(startTime) + durationSeconds * 1000

  // Finds the part that the path names. The path has to call the camera `:id`, because `cameraOf`
  // reads that parameter. Path values are text, so the segment number is converted before it is
  // compared.
  function partOf(call: RequestContext): RecordedPart {
    const { event, part } = call.req.param()
    const matchingPart = recordingsOf(cameraOf(call).cameraId).find(
      ({ recordingEventId, segmentNumber }) =>
        recordingEventId === event && String(segmentNumber) === part,
    )
    if (!matchingPart) throw new HubError(404, 'Recording not found')
    return matchingPart
  }

  api.get('/cameras/recordings/timeline', (call) => {
    const { cameraIds = '', startDate = '', endDate = '' } = call.req.query()
    const [from, to] = [Date.parse(startDate), Date.parse(endDate)]
    // A missing or unreadable date is parsed to NaN, and every comparison with NaN is false. The
    // negated form catches that, whereas `from > to` would let it through.
    if (!(from <= to)) throw new HubError(400, 'startDate and endDate are needed')
    const isAdmin = call.get('user')?.role === 'admin'
    // Several cameras are requested at once, so `cameraOf` can't be used and the rule for hidden
    // ones is applied here. Hidden and unknown ids are left out without an error.
    const visibleCameras = home.cameras.filter(({ hidden }) => isAdmin || !hidden)
    const requestedIds = cameraIds
      .split(',')
      .filter((id) => visibleCameras.some(({ cameraId }) => cameraId === id))
    // A part belongs to the range if it overlaps it, even if it began earlier. The parts are
    // stored newest event first and have to be sorted. ISO times in UTC can be compared as text,
    // and `filter` has made a copy, so the stored order remains.
    const entries = requestedIds.map((id): [string, TimelineSegment[]] => [
      id,
      recordingsOf(id)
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
    const matchingParts = recordingsOf(cameraOf(call).cameraId).filter(({ startTime }) => {
      // The day in UTC, as year, month and day. In this form text comparison follows the calendar,
      // and both the first and the last day are included.
      const day = startTime.slice(0, 10)
      return (!startDate || day >= startDate) && (!endDate || day <= endDate)
    })
    // A limit that is missing, zero or not a number becomes 50. The newest events come first, and
    // the cut can fall between two parts of an event.
    const sentParts = matchingParts.slice(0, Number(limit) || 50)
    // The key is taken out because it is enough to read the film. The `stream` endpoint gives it
    // out for a single part.
    return call.json(sentParts.map(({ key: _key, rounds: _rounds, ...segment }) => segment))
  })
  api.delete('/cameras/:id/recordings', (call) => {
    recordingsByCamera.set(cameraToClear(call).cameraId, [])
    return call.json({})
  })
  api.get('/cameras/:id/stats', (call) => {
    const parts = recordingsOf(cameraOf(call).cameraId)
    const storageBytes = parts.reduce((sum, { fileSizeBytes }) => sum + fileSizeBytes, 0)
    // Sizes are added up per part, but recordings are counted per event, so an event with three
    // parts counts as one.
    const recordingCount = new Set(parts.map(({ recordingEventId }) => recordingEventId)).size
    return call.json({ storageBytes, recordingCount })
  })

  api.get('/cameras/recordings/:id/:event/:part/thumbnail', (call) => {
    const { cameraId, startTime } = partOf(call)
    // The position within the repeating film, from 0 up to but not including 1. If the film lasted
    // 10 seconds, a start at second 123 would give 0.3.
    const progress = (Date.parse(startTime) / 1000 / FILM_SECONDS) % 1
    const picture = drawView(cameraId, progress)
    picture.text(startTime.slice(0, 19).replace('T', ' '), 14, 336, 3)
    return call.body(new Uint8Array(picture.toPng()), 200, { 'Content-Type': 'image/png' })
  })
  api.get('/cameras/recordings/:id/:event/:part/stream', (call) =>
    call.json({ url: addressOf(call, partOf(call)) }),
  )
  api.delete('/cameras/recordings/:id/:event', (call) => {
    const { cameraId } = cameraToClear(call)
    const remainingParts = recordingsOf(cameraId).filter(
      ({ recordingEventId }) => recordingEventId !== call.req.param('event'),
    )
    // An unchanged length means that no part belongs to this event.
    if (remainingParts.length === recordingsOf(cameraId).length)
      throw new HubError(404, 'Recording not found')
    recordingsByCamera.set(cameraId, remainingParts)
    return call.json({})
  })

  // Video players can't send a sign-in token, so only the random file name protects the recording.
  files.get('/recordings/:file', (call) => {
    const key = call.req.param('file').replace(/\.webm$/, '')
    // The address contains no camera, so the lists of all cameras are searched.
    const part = [...recordingsByCamera.values()].flat().find((item) => item.key === key)
    if (!part) throw new HubError(404, 'Recording not found')
    return sendFile(call, filmOf(part.cameraId, part.rounds), 'video/webm')
  })

  /**
   * Returns the camera if the user may delete its recordings. Only administrators and residents
   * may, because recordings can be evidence.
   */
  function cameraToClear(call: RequestContext): Camera {
    // The role is checked before the camera is looked up. Without a user the role is an empty
    // text, which isn't in the list, so the answer is 403 as well.
    if (!['admin', 'resident'].includes(call.get('user')?.role ?? '')) {
      throw new HubError(403, 'You are not allowed to do this')
    }
    return cameraOf(call)
  }
}

/**
 * Shared by all recordings and kept as long as the process runs. The patterns use 10, 15, 20 and
 * 30 rounds, so a view has at most four films.
 */
const films = new Map<string, Buffer>()

/**
 * Creates a film the first time it is needed, which already happens while the recordings are
 * invented, because their file size is read from it. Cameras with the same view share the film.
 * Callers get the stored buffer itself and must not change it.
 */
function filmOf(cameraId: string, rounds: number): Buffer {
  const name = viewOf(cameraId)
  const film = films.get(`${name} ${rounds}`) ?? toWebm(name, rounds)
  films.set(`${name} ${rounds}`, film)
  return film
}
