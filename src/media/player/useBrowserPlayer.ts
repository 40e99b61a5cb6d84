import { computed, nextTick, ref, shallowRef, watch } from 'vue'
import { singleFlight } from '@/core/async'
import { onSessionEnd } from '@/core/session'
import { readStored, writeStored } from '@/core/storage'
import { useAuthStore } from '@/core/useAuthStore'
import { hushInTalks } from '@/media/audio/hushInTalks'
import { formatDuration } from '@/shell/formatDuration'
import { useToast } from '@/shell/useToast'
import { libraryStreamUrl } from '../libraryFiles'
import type { MediaLibraryItem } from '../types'

/*
 * Plays one item of the hub's library on this device. The state is the whole program's, and the
 * elements that sound stand beside the pages: music goes on from screen to screen.
 */

const VOLUME_KEY = 'player_volume'
const MUTED_KEY = 'player_muted'

const currentItem = shallowRef<MediaLibraryItem | null>(null)
const browserSrc = ref('')
const browserPlaying = ref(false)
const browserCurrentTime = ref(0)
const browserDuration = ref(0)
const browserVolume = ref(storedVolume())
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

hushInTalks(element)
onSessionEnd(stopBrowser)

function storedVolume(): number {
  const volume = Number.parseFloat(readStored(VOLUME_KEY) ?? '')
  return volume >= 0 && volume <= 1 ? volume : 0.8
}

/** Plays an item from its beginning; for the one that is loaded it is the play and pause button. */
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
  // First the element for this kind of item has to be there, then its new source.
  await nextUpdate()
  if (currentItem.value !== item) return
  browserSrc.value = libraryStreamUrl(item.id, token)
  await nextUpdate()
  await nextUpdate()
  try {
    await element.value?.play()
  } catch (error) {
    console.warn('[BrowserPlayer] play() blocked:', error)
  }
}

async function toggleBrowserPlay(): Promise<void> {
  const active = element.value
  if (browserPlaying.value) active?.pause()
  else if (active?.error) await playAnew(active)
  else await active?.play().catch(() => {})
}

/**
 * A stream that broke off goes on where it stopped. Its token has often run out meanwhile, so it gets
 * a fresh address.
 */
const playAnew = singleFlight(async (broken: HTMLMediaElement) => {
  const item = currentItem.value!
  const auth = useAuthStore()
  await auth.confirmToken(auth.token ?? '')
  if (currentItem.value !== item || element.value !== broken) return
  browserSrc.value = libraryStreamUrl(item.id)
  await nextTick()
  // The address may be the same as before.
  broken.load()
  try {
    await broken.play()
  } catch (error) {
    if (!broken.error || currentItem.value !== item) return
    console.warn('[BrowserPlayer] The stream is gone:', error)
    useToast().error(`"${item.title}" can't be played now`)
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

/** An element that was taken away still reports that it stopped: only the active one counts. */
function onPlayingChange() {
  browserPlaying.value = element.value ? !element.value.paused : false
}

/** One whose stream broke off doesn't say that it stopped. */
function onError() {
  browserPlaying.value = false
}

/**
 * A window that fades out still tells the time, and so does an element that reads its stream anew:
 * the place where it was closed or broke off is kept.
 */
const onTimeUpdate = () => {
  if (element.value?.readyState) browserCurrentTime.value = element.value.currentTime
}

function onMetadata() {
  // A film goes on where its window was closed.
  if (browserCurrentTime.value > 0) seekTo(browserCurrentTime.value)
  const duration = element.value?.duration ?? 0
  // Recordings that were never finished properly don't know their own length.
  browserDuration.value = Number.isFinite(duration) ? duration : (currentItem.value?.duration ?? 0)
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
  onEnded,
  onError,
  formatPlayerTime: formatDuration,
})
