import { apiPath } from '@/core/apiPath'
import { hubFileUrl } from '@/core/hubFileUrl'
import { parseRecords, isRecord } from '@/core/parseRecords'
import { apiClient, apiDelete, apiSend } from '@/core/transport'
import { unwrapData } from '../unwrapData'
import type { RecordingSegment } from './types'

/* Requests for a camera's recordings. All days are in UTC, because the hub counts them in UTC. */

export interface DayRange {
  startDate: string
  endDate: string
}

const DAY_MS = 24 * 3600_000

export function lastWeek(now = Date.now()): DayRange {
  const dayAt = (time: number) => new Date(time).toISOString().slice(0, 10)
  return { startDate: dayAt(now - 7 * DAY_MS), endDate: dayAt(now) }
}

export async function readRecordings(
  cameraId: string | number,
  { startDate, endDate }: DayRange,
  limit: number,
): Promise<RecordingSegment[]> {
  const params = { startDate, endDate, limit }
  const answer = await apiClient.get(apiPath`/cameras/${cameraId}/recordings`, { params })
  return parseRecords<RecordingSegment>(unwrapData(answer) ?? [], 'recordingEventId', {
    cameraId: String(cameraId),
    recordingEventId: '',
    segmentNumber: 1,
    startTime: '',
    durationSeconds: 0,
    fileSizeBytes: 0,
  })
}

export const segmentKey = ({ recordingEventId, segmentNumber }: RecordingSegment) =>
  `${recordingEventId}_${segmentNumber}`

const pathOf = ({ cameraId, recordingEventId, segmentNumber }: RecordingSegment) =>
  apiPath`/cameras/recordings/${cameraId}/${recordingEventId}/${segmentNumber}`

/**
 * Returns the URL of a segment's video, to play or download it. The URL works without the user's
 * credential, which a video element couldn't send.
 */
export async function requestVideoUrl(segment: RecordingSegment): Promise<string> {
  const answer = unwrapData(await apiClient.get(`${pathOf(segment)}/stream`))
  const address = hubFileUrl(isRecord(answer) && answer.url)
  if (!address) throw new Error('The hub sent no valid address')
  return address.href
}

export async function readThumbnail(segment: RecordingSegment): Promise<Blob> {
  const path = `${pathOf(segment)}/thumbnail`
  const { data } = await apiClient.get<{ data: Blob }>(path, { responseType: 'blob' })
  if (!data.size || /json|html/.test(data.type)) throw new Error('The hub sent no picture')
  return data
}

export function downloadVideo(segment: RecordingSegment, address: string) {
  const link = document.createElement('a')
  link.href = address
  link.download = `recording_${segment.recordingEventId}_seg${segment.segmentNumber}.mp4`
  // `download` only works for videos from the page's own origin. The browser opens any other video,
  // so open it in a new window, where it doesn't replace the app. Videos that are saved get no new
  // window, because Safari would block the window.
  if (link.origin !== window.location.origin) link.target = '_blank'
  link.click()
}

/** Deletes a recording with all its segments. */
export const deleteRecording = (cameraId: string | number, recordingEventId: string) =>
  apiDelete(apiPath`/cameras/recordings/${cameraId}/${recordingEventId}`)

export const deleteRecordings = (cameraId: string | number) =>
  apiSend('DELETE', apiPath`/cameras/${cameraId}/recordings`, null, { slow: true })
