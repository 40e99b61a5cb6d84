import { useIntervalFn } from '@vueuse/core'
import { computed, reactive, ref, shallowRef } from 'vue'
import { withQuery } from '@/core/apiPath'
import { eachLimited } from '@/core/async'
import { hubList, isRecord } from '@/core/hubList'
import { hubAddress } from '@/core/hubAddress'
import { apiJson } from '@/core/transport'
import { reasonOf } from '@/ui/useActions'
import type { TimelineSegment } from '../recordings/types'
import { clearFilm, keepInStep, showFilm } from './films'

const HOUR_MS = 3600_000
/** So far to both sides of the playhead the timeline reaches. */
const REACH_MS = 12 * HOUR_MS
const TICK_MS = 1000
const LOADS_AT_ONCE = 4

export type Playback = ReturnType<typeof usePlayback>
export type VideoTable = ReadonlyMap<string, HTMLVideoElement>

/** Several cameras' recordings around one moment, the playhead. */
export function usePlayback() {
  const selectedCameraIds = ref<string[]>([])
  const currentTime = ref(new Date(Date.now() - HOUR_MS))
  const playing = ref(false)
  const speed = ref(1)
  const segments = shallowRef<ReadonlyMap<string, TimelineSegment[]>>(new Map())
  const rangeStart = computed(() => new Date(currentTime.value.getTime() - REACH_MS))
  const rangeEnd = computed(() => new Date(currentTime.value.getTime() + REACH_MS))
  /** Why a camera's recordings aren't known. */
  const failures = reactive(new Map<string, string>())

  let videos: VideoTable = new Map()
  /** Cameras that a jump or a start has asked for a film: it may have to wait for the timeline. */
  const asked = new Set<string>()
  /** The playhead for which a camera's timeline was last asked. */
  const windows = new Map<string, number>()

  /** The playhead is moved once a second; films are held to the moment in between. */
  let movedAt = 0
  const moment = () =>
    currentTime.value.getTime() + (playing.value ? (performance.now() - movedAt) * speed.value : 0)

  function moveTo(time: number) {
    currentTime.value = new Date(time)
    movedAt = performance.now()
  }

  const tick = useIntervalFn(
    () => {
      moveTo(moment())
      for (const video of videos.values()) keepInStep(video, moment(), speed.value)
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

  /** Answers whether the camera has recorded this moment. */
  function show(cameraId: string, video: HTMLVideoElement, isJump: boolean): boolean {
    asked.add(cameraId)
    const segment = segmentAt(cameraId)
    const address = hubAddress(segment?.fileUrl)
    if (!segment || !address) return false
    const film = { address: address.href, start: Date.parse(segment.startTime) }
    showFilm(video, film, moment(), isJump)
    video.playbackRate = speed.value
    // Before the first press a browser may refuse to play.
    if (playing.value) void video.play().catch(() => {})
    return true
  }

  function keep(cameraId: string, list: TimelineSegment[] | null) {
    const next = new Map(segments.value)
    if (list) next.set(cameraId, list)
    else next.delete(cameraId)
    segments.value = next
  }

  async function load(cameraId: string) {
    const time = currentTime.value.getTime()
    if (windows.get(cameraId) === time) return
    windows.set(cameraId, time)
    const isLatest = () => windows.get(cameraId) === time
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
        // What was known before still holds; nothing known means that nothing was recorded.
        return keep(cameraId, segments.value.get(cameraId) ?? [])
      }
      const texts = { startTime: '', endTime: '', fileUrl: '' }
      keep(cameraId, hubList<TimelineSegment>(answer[cameraId], 'id', texts))
      const video = videos.get(cameraId)
      if (video && asked.has(cameraId) && !video.hasAttribute('src')) show(cameraId, video, true)
    } catch (error) {
      if (!isLatest()) return
      windows.delete(cameraId)
      failures.set(cameraId, reasonOf(error))
      console.warn('[usePlayback] Failed to load segments for', cameraId, error)
    }
  }

  const loadSegmentsIfNeeded = () => eachLimited(selectedCameraIds.value, LOADS_AT_ONCE, load)

  function toggleCamera(cameraId: string) {
    const others = selectedCameraIds.value.filter((id) => id !== cameraId)
    const isChosen = others.length === selectedCameraIds.value.length
    selectedCameraIds.value = isChosen ? [...others, cameraId] : others
    if (isChosen) return void load(cameraId)
    asked.delete(cameraId)
    windows.delete(cameraId)
    failures.delete(cameraId)
    keep(cameraId, null)
  }

  function seekTo(time: Date) {
    // Segments so far away have yet to be read.
    if (Math.abs(time.getTime() - moment()) > REACH_MS) segments.value = new Map()
    moveTo(time.getTime())
    for (const [cameraId, video] of videos) {
      if (!show(cameraId, video, true)) clearFilm(video)
    }
    void loadSegmentsIfNeeded()
  }

  const skip = (seconds: number) => seekTo(new Date(moment() + seconds * 1000))

  /** Another day at the same time of day. */
  function setDate(day: Date) {
    const time = new Date(day)
    const now = currentTime.value
    time.setHours(now.getHours(), now.getMinutes(), now.getSeconds())
    seekTo(time)
  }

  function setSpeed(value: number) {
    moveTo(moment())
    speed.value = value
    for (const video of videos.values()) video.playbackRate = value
  }

  function setPlaying(value: boolean) {
    moveTo(moment())
    playing.value = value
    if (value) {
      tick.resume()
      for (const [cameraId, video] of videos) show(cameraId, video, false)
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
    /** The boxes that are shown, by camera; the table is read each time. */
    setVideoElements: (table: VideoTable) => {
      videos = table
    },
    /** Brings a film back into step that had to wait for its data. */
    catchUp: (cameraId: string) => {
      const video = videos.get(cameraId)
      if (video && playing.value) keepInStep(video, moment(), speed.value)
    },
  })
}
