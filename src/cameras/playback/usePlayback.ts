import { useIntervalFn } from '@vueuse/core'
import { computed, reactive, ref, shallowRef } from 'vue'
import { withQuery } from '@/core/apiPath'
import { eachLimited } from '@/core/async'
import { parseRecords, isRecord } from '@/core/parseRecords'
import { hubFileUrl } from '@/core/hubFileUrl'
import { apiJson } from '@/core/transport'
import { reasonOf } from '@/ui/useActions'
import type { TimelineSegment } from '../recordings/types'
import { unloadVideo, syncVideo, showRecording } from './videoSync'

const HOUR_MS = 3600_000
/** How far the timeline reaches to each side of the playhead. */
const REACH_MS = 12 * HOUR_MS
const TICK_MS = 1000
const LOADS_AT_ONCE = 4

export type Playback = ReturnType<typeof usePlayback>
export type VideoTable = ReadonlyMap<string, HTMLVideoElement>

/**
 * Plays the recordings of several cameras in sync. The playhead, `currentTime`, is the moment that
 * all of them show.
 */
export function usePlayback() {
  const selectedCameraIds = ref<string[]>([])
  const currentTime = ref(new Date(Date.now() - HOUR_MS))
  const playing = ref(false)
  const speed = ref(1)
  const segments = shallowRef<ReadonlyMap<string, TimelineSegment[]>>(new Map())
  const rangeStart = computed(() => new Date(currentTime.value.getTime() - REACH_MS))
  const rangeEnd = computed(() => new Date(currentTime.value.getTime() + REACH_MS))
  /** Why a camera's recordings couldn't be loaded, by camera id. */
  const failures = reactive(new Map<string, string>())

  let videos: VideoTable = new Map()
  /**
   * The ids of the cameras that were selected at the last jump or start of playback. As soon as the
   * timeline of such a camera has loaded, its video appears. A camera that was added later appears
   * after the next jump or start.
   */
  const shownCameras = new Set<string>()
  /** By camera id: the value of `currentTime` when the camera's timeline was last requested. */
  const requestedTimes = new Map<string, number>()

  /**
   * The value of `performance.now()` when `currentTime` was last set. During playback,
   * `currentTime` changes only once a second, which isn't precise enough to sync the videos. So
   * `exactTime` adds the time that has passed since `movedAt`.
   */
  let movedAt = 0
  const exactTime = () =>
    currentTime.value.getTime() + (playing.value ? (performance.now() - movedAt) * speed.value : 0)

  function moveTo(time: number) {
    currentTime.value = new Date(time)
    movedAt = performance.now()
  }

  const tick = useIntervalFn(
    () => {
      moveTo(exactTime())
      for (const video of videos.values()) syncVideo(video, exactTime(), speed.value)
    },
    TICK_MS,
    { immediate: false },
  )

  function segmentAt(cameraId: string, time = currentTime.value.getTime()) {
    return segments.value
      .get(cameraId)
      ?.find(
        ({ startTime, endTime }) => Date.parse(startTime) <= time && time <= Date.parse(endTime),
      )
  }

  /**
   * Shows a camera's recording at the playhead. Returns false if the camera has no recording of
   * that time.
   */
  function showAtPlayhead(cameraId: string, video: HTMLVideoElement, isJump: boolean): boolean {
    shownCameras.add(cameraId)
    const segment = segmentAt(cameraId)
    const address = hubFileUrl(segment?.fileUrl)
    if (!segment || !address) return false
    const recording = { address: address.href, start: Date.parse(segment.startTime) }
    showRecording(video, recording, exactTime(), isJump)
    video.playbackRate = speed.value
    // Browsers may refuse to play before the user has clicked on the page.
    if (playing.value) void video.play().catch(() => {})
    return true
  }

  function setSegments(cameraId: string, list: TimelineSegment[] | null) {
    const next = new Map(segments.value)
    if (list) next.set(cameraId, list)
    else next.delete(cameraId)
    segments.value = next
  }

  async function loadTimeline(cameraId: string) {
    const time = currentTime.value.getTime()
    if (requestedTimes.get(cameraId) === time) return
    requestedTimes.set(cameraId, time)
    const isLatest = () => requestedTimes.get(cameraId) === time
    const path = withQuery('/cameras/recordings/timeline', {
      cameraIds: cameraId,
      startDate: rangeStart.value.toISOString(),
      endDate: rangeEnd.value.toISOString(),
    })
    try {
      const answer = await apiJson(path)
      if (!isLatest()) return
      failures.delete(cameraId)
      if (!isRecord(answer) || !(cameraId in answer)) {
        // The hub sent nothing new about this camera. Keep what was loaded before, or an empty
        // list.
        return setSegments(cameraId, segments.value.get(cameraId) ?? [])
      }
      const texts = { startTime: '', endTime: '', fileUrl: '' }
      setSegments(cameraId, parseRecords<TimelineSegment>(answer[cameraId], 'id', texts))
      const video = videos.get(cameraId)
      if (video && shownCameras.has(cameraId) && !video.hasAttribute('src'))
        showAtPlayhead(cameraId, video, true)
    } catch (error) {
      if (!isLatest()) return
      requestedTimes.delete(cameraId)
      failures.set(cameraId, reasonOf(error))
      console.warn('[usePlayback] Failed to load segments for', cameraId, error)
    }
  }

  const loadSegmentsIfNeeded = () =>
    eachLimited(selectedCameraIds.value, LOADS_AT_ONCE, loadTimeline)

  function toggleCamera(cameraId: string) {
    const otherIds = selectedCameraIds.value.filter((id) => id !== cameraId)
    const isAdded = otherIds.length === selectedCameraIds.value.length
    selectedCameraIds.value = isAdded ? [...otherIds, cameraId] : otherIds
    if (isAdded) return void loadTimeline(cameraId)
    shownCameras.delete(cameraId)
    requestedTimes.delete(cameraId)
    failures.delete(cameraId)
    setSegments(cameraId, null)
  }

  function seekTo(time: Date) {
    // If the new time is outside the loaded part of the timeline, remove the loaded recordings.
    // Otherwise, the page would say "No recording at this time" until the new part has loaded.
    if (Math.abs(time.getTime() - exactTime()) > REACH_MS) segments.value = new Map()
    moveTo(time.getTime())
    for (const [cameraId, video] of videos) {
      if (!showAtPlayhead(cameraId, video, true)) unloadVideo(video)
    }
    void loadSegmentsIfNeeded()
  }

  const skip = (seconds: number) => seekTo(new Date(exactTime() + seconds * 1000))

  /** Jumps to another day, at the same time of day. */
  function setDate(day: Date) {
    const time = new Date(day)
    const playhead = currentTime.value
    time.setHours(playhead.getHours(), playhead.getMinutes(), playhead.getSeconds())
    seekTo(time)
  }

  function setSpeed(value: number) {
    moveTo(exactTime())
    speed.value = value
    for (const video of videos.values()) video.playbackRate = value
  }

  function setPlaying(value: boolean) {
    moveTo(exactTime())
    playing.value = value
    if (value) {
      tick.resume()
      for (const [cameraId, video] of videos) showAtPlayhead(cameraId, video, false)
    } else {
      tick.pause()
      for (const video of videos.values()) video.pause()
    }
  }

  return reactive({
    selectedCameraIds,
    currentTime,
    playing,
    speed,
    segments,
    rangeStart,
    rangeEnd,
    failures,
    setPlaying,
    setSpeed,
    seekTo,
    skip,
    setDate,
    toggleCamera,
    loadSegmentsIfNeeded,
    segmentAt,
    /**
     * Sets the map of video elements by camera id. Elements can be added to the map and removed
     * from it later.
     */
    setVideoElements: (table: VideoTable) => {
      videos = table
    },
    /** Brings a video back in sync after it had to wait for data. */
    resyncVideo: (cameraId: string) => {
      const video = videos.get(cameraId)
      if (video && playing.value) syncVideo(video, exactTime(), speed.value)
    },
  })
}
