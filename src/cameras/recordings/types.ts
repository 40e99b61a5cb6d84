/** A recording is kept in numbered parts, each a file of its own. */
export interface RecordingSegment {
  cameraId: string
  recordingEventId: string
  segmentNumber: number
  startTime: string
  durationSeconds: number
  fileSizeBytes: number
}

/** One recorded file on a camera's timeline; both ends belong to it. */
export interface TimelineSegment {
  id: string
  startTime: string
  endTime: string
  fileUrl: string
}
