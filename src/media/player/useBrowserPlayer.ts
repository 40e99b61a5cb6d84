import { computed, nextTick, ref, shallowRef, watch } from 'vue'
import { singleFlight } from '@/core/async'
import { onSessionEnd } from '@/core/session'
import { readStored, writeStored } from '@/core/storage'
import { useAuthStore } from '@/core/useAuthStore'
import { muteDuringTalks } from '@/media/audio/muteDuringTalks'
import { formatDuration } from '@/shell/formatDuration'
import { useToast } from '@/shell/useToast'
import { libraryStreamUrl } from '../libraryFiles'
import type { MediaLibraryItem } from '../types'

/*
 * Plays one item of the hub's library on this device. The state is shared by the whole program, and
 * the `<audio>` and `<video>` elements are outside the pages, so playback continues when the user
 * opens another page.
 */

const VOLUME_KEY = 'player_volume'
const MUTED_KEY = 'player_muted'

const currentItem = shallowRef<MediaLibraryItem | null>(null)
const browserSrc = ref('')
const browserPlaying = ref(false)
const browserCurrentTime = ref(0)
const browserDuration = ref(0)
const browserVolume = ref(readStoredVolume())
const browserMuted = ref(readStored(MUTED_KEY) === 'true')
const showVideoPopup = ref(false)

const audioElement = shallowRef<HTMLMediaElement | null>(null)
const videoElement = shallowRef<HTMLMediaElement | null>(null)
const element = computed(() =>
  currentItem.value?.mediaType === 'video' ? videoElement.value : audioElement.value,
)

watch([browserVolume, browserMuted], ([volume, muted]) => {
  writeStored(VOLUME_KEY, String(volume))
  writeStored(MUTED_KEY, String(muted))
})

muteDuringTalks(element)
onSessionEnd(stopBrowser)

function readStoredVolume(): number {
  const volume = Number.parseFloat(readStored(VOLUME_KEY) ?? '')
  return volume >= 0 && volume <= 1 ? volume : 0.8
}

/**
 * Plays an item from its beginning. If it is already the current item, this switches between play
 * and pause.
 */
async function playInBrowser(
  item: MediaLibraryItem,
  token?: string,
  nextUpdate: () => Promise<void> = nextTick,
): Promise<void> {
  if (currentItem.value?.id === item.id) return toggleBrowserPlay()
  currentItem.value = item
  browserSrc.value = ''
  browserCurrentTime.value = 0
  browserDuration.value = 0
  browserPlaying.value = false
  showVideoPopup.value = item.mediaType === 'video'
  // Wait until the element for this kind of item is rendered, and only then set its source.
  await nextUpdate()
  if (currentItem.value !== item) return
  browserSrc.value = libraryStreamUrl(item.id, token)
  await nextUpdate()
  await nextUpdate()
  try {
    await element.value?.play()
  } catch (error) {
    console.warn('[BrowserPlayer] play() blocked:', error)
    toastIfBroken(item)
  }
}

/**
 * Shows a toast if the browser can't play the current item. `play` also fails for other reasons, for
 * example if the user has chosen another item meanwhile.
 */
function toastIfBroken(item: MediaLibraryItem) {
  if (!element.value?.error || currentItem.value !== item) return
  useToast().error(`"${item.title}" can't be played now`)
}

async function toggleBrowserPlay(): Promise<void> {
  const active = element.value
  if (browserPlaying.value) active?.pause()
  else if (active?.error) await resumeBrokenStream(active)
  else await active?.play().catch(() => {})
}

/**
 * Continues a stream that broke off, at the same position. The old address contains a token, which
 * has often expired by then, so the stream gets a new address.
 */
const resumeBrokenStream = singleFlight(async (brokenElement: HTMLMediaElement) => {
  const item = currentItem.value!
  const auth = useAuthStore()
  await auth.confirmToken(auth.token ?? '')
  if (currentItem.value !== item || element.value !== brokenElement) return
  browserSrc.value = libraryStreamUrl(item.id)
  await nextTick()
  // Call `load`, because the element doesn't load the stream again by itself if the address is
  // still the same.
  brokenElement.load()
  try {
    await brokenElement.play()
  } catch (error) {
    console.warn('[BrowserPlayer] The stream is gone:', error)
    toastIfBroken(item)
  }
})

function seekTo(seconds: number) {
  if (!element.value) return
  element.value.currentTime = seconds
  browserCurrentTime.value = seconds
}
const seekRelative = (seconds: number) =>
  seekTo(Math.max(0, Math.min(browserCurrentTime.value + seconds, browserDuration.value)))

function onVolumeInput(volume: number) {
  browserVolume.value = volume
  browserMuted.value = volume === 0
  applyVolume()
}

function applyVolume() {
  if (!element.value) return
  element.value.volume = browserVolume.value
  element.value.muted = browserMuted.value
}

function stopBrowser() {
  element.value?.pause()
  browserSrc.value = ''
  currentItem.value = null
  browserPlaying.value = false
  browserCurrentTime.value = 0
  showVideoPopup.value = false
}

function registerAudioEl(audio?: HTMLMediaElement | null) {
  audioElement.value = audio ?? null
  applyVolume()
}
function registerVideoEl(video?: HTMLMediaElement | null) {
  videoElement.value = video ?? null
  applyVolume()
  onPlayingChange()
}

/**
 * Reads the state from the active element and not from the event, because an element that was
 * removed still emits `pause`.
 */
function onPlayingChange() {
  browserPlaying.value = element.value ? !element.value.paused : false
}

/**
 * Updates `browserPlaying` when a stream breaks off. The element doesn't emit `pause` then, so
 * `onPlayingChange` isn't called.
 */
function onError() {
  browserPlaying.value = false
}

/**
 * While the element has no data, its time is 0, for example while a stream is loaded again or a
 * closed video window fades out. Keep the last position then, because `onMetadata` continues there.
 */
const onTimeUpdate = () => {
  if (element.value?.readyState) browserCurrentTime.value = element.value.currentTime
}

function onMetadata() {
  // Continue a film where the user closed its window, and a stream where it broke off.
  if (browserCurrentTime.value > 0) seekTo(browserCurrentTime.value)
  const duration = element.value?.duration ?? 0
  // A recording that was cut off has no valid duration. Use the library's value instead.
  browserDuration.value = Number.isFinite(duration) ? duration : (currentItem.value?.duration ?? 0)
}

/** Called if a film plays only its sound. */
function onNoPicture() {
  useToast().warning(`This device can't show the picture of "${currentItem.value?.title}"`)
}

function onEnded() {
  browserPlaying.value = false
  browserCurrentTime.value = 0
}

export { formatDuration as formatPlayerTime }

export const useBrowserPlayer = () => ({
  currentItem,
  browserSrc,
  browserPlaying,
  browserCurrentTime,
  browserDuration,
  browserVolume,
  browserMuted,
  showVideoPopup,
  playInBrowser,
  toggleBrowserPlay,
  seekTo,
  seekRelative,
  onVolumeInput,
  applyVolume,
  stopBrowser,
  registerAudioEl,
  registerVideoEl,
  onPlayingChange,
  onTimeUpdate,
  onMetadata,
  onNoPicture,
  onEnded,
  onError,
  formatPlayerTime: formatDuration,
})
