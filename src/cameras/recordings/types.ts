/**
 * A part of a recording. Each part is a file of its own. `segmentNumber` is its place in the
 * recording.
 */
export interface RecordingSegment {
  cameraId: string
  recordingEventId: string
  segmentNumber: number
  startTime: string
  durationSeconds: number
  fileSizeBytes: number
}

/** A recorded file on a camera's timeline. `startTime` and `endTime` are both inclusive. */
export interface TimelineSegment {
  id: string
  startTime: string
  endTime: string
  fileUrl: string
}
