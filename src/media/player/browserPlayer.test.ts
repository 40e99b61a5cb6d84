/*
 * Tests the shared player state together with the mounted `BrowserPlayer` component, which renders
 * the `<audio>` or `<video>` element. Playback itself is simulated: mocks of `play`, `pause` and
 * `paused` keep the playing elements in a set and emit the matching events. The tests then change
 * the state or send events to an element, and compare both sides. The player's state belongs to a
 * module, so `stopBrowser` resets the current item between tests, but the volume carries over.
 */
import { mount } from '@vue/test-utils'
import { createPinia, setActivePinia } from 'pinia'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { nextTick } from 'vue'
import { startTalk } from '@/calls/talks'
import { loadRuntimeConfig } from '@/core/runtimeConfig'
import type { MediaLibraryItem } from '../types'
import BrowserPlayer from './BrowserPlayer.vue'
import { formatPlayerTime, useBrowserPlayer } from './useBrowserPlayer'

const song: MediaLibraryItem = { id: 'a song', title: 'Late Ferry', mediaType: 'audio' }
const film: MediaLibraryItem = { id: 'film', title: 'Hedgehog', mediaType: 'video' }
const player = useBrowserPlayer()
/**
 * The elements that count as playing. The mocked `paused` is derived from this set for each
 * element, so an old and a new element can differ.
 */
const playing = new WeakSet<object>()
let host: ReturnType<typeof mount>

beforeEach(async () => {
  vi.spyOn(console, 'log').mockReturnValue()
  vi.spyOn(console, 'error').mockReturnValue()
  setActivePinia(createPinia())
  await loadRuntimeConfig()
  const media = HTMLMediaElement.prototype
  vi.spyOn(media, 'paused', 'get').mockImplementation(function (this: object) {
    return !playing.has(this)
  })
  vi.spyOn(media, 'play').mockImplementation(async function (this: HTMLMediaElement) {
    // Change the set before the event is sent, because `onPlayingChange` reads `paused` and not
    // the event.
    playing.add(this)
    this.dispatchEvent(new Event('play'))
  })
  vi.spyOn(media, 'pause').mockImplementation(function (this: HTMLMediaElement) {
    playing.delete(this)
    this.dispatchEvent(new Event('pause'))
  })
  host = mount(BrowserPlayer)
})
afterEach(() => {
  // Stop while the mocks are still in place, because `stopBrowser` calls `pause` on the active
  // element.
  player.stopBrowser()
  host.unmount()
  vi.restoreAllMocks()
})

test('when a film replaces a song, late events of the song’s element are ignored', async () => {
  await player.playInBrowser(song, 'a&b')
  const audio = host.get('audio').element as HTMLAudioElement
  // Both values are encoded: the space becomes `%20`, and the `&` becomes `%26`, so it can't end
  // the token early.
  expect(audio.src).toMatch(/\/api\/media-library\/a%20song\/stream\?token=a%26b$/)
  expect(player.browserPlaying.value).toBe(true)

  await player.playInBrowser(film, 't')
  // The song's element now emits `pause`, but the state is read from the film's element, which
  // still plays.
  audio.pause()
  expect(player.browserPlaying.value).toBe(true)
  expect(host.find('audio').exists()).toBe(false)

  // The film is already the current item, so the same call now pauses it.
  await player.playInBrowser(film, 't')
  expect(player.browserPlaying.value).toBe(false)

  player.toggleBrowserPlay()
  // Closing the window ends playback, but the film stays the current item, so that it can be
  // continued.
  player.showVideoPopup.value = false
  await nextTick()
  expect([player.browserPlaying.value, player.currentItem.value?.id]).toEqual([false, 'film'])
})

test('a film whose window was closed continues at the same position', async () => {
  await player.playInBrowser(film, 't')
  const oldVideo = host.get('video')
  player.seekTo(42)
  player.showVideoPopup.value = false
  await nextTick()
  // A late event of the closed window's element must not replace the stored position of 42 by 0.
  oldVideo.element.dispatchEvent(new Event('timeupdate'))
  player.showVideoPopup.value = true
  await nextTick()
  // The old video may still be in the page while its window fades out, so take the last one.
  const video = host.findAll('video').at(-1)!
  // The new element starts at 0. Its metadata makes `onMetadata` seek to the stored position.
  await video.trigger('loadedmetadata')
  expect((video.element as HTMLVideoElement).currentTime).toBe(42)
})

test('seeking stays within the song, and the volume is stored', async () => {
  await player.playInBrowser(song, 't')
  const audio = host.get('audio')
  // Nothing is really loaded here, so give the element a duration, which `onMetadata` then stores
  // as the upper limit for `seekRelative`.
  Object.defineProperty(audio.element, 'duration', { value: 100 })
  await audio.trigger('loadedmetadata')
  player.seekTo(95)
  // 95 + 10 = 105 is limited to the duration of 100, and below, 3 - 10 = -7 is limited to 0.
  player.seekRelative(10)
  expect(player.browserCurrentTime.value).toBe(100)
  player.seekTo(3)
  player.seekRelative(-10)
  expect(player.browserCurrentTime.value).toBe(0)

  // Volume 0 also mutes, and any other volume turns the sound on again.
  player.onVolumeInput(0)
  expect((audio.element as HTMLAudioElement).muted).toBe(true)
  player.onVolumeInput(0.4)
  // The watcher that stores the volume runs only after the current code, so wait for it.
  await nextTick()
  expect([localStorage.player_volume, localStorage.player_muted]).toEqual(['0.4', 'false'])
})

test('a film is muted during a talk, and afterwards has its sound back', async () => {
  await player.playInBrowser(film, 't')
  const video = host.get('video').element as HTMLVideoElement
  /** Returns whether the film has sound before, during and after a talk. */
  async function soundAroundTalk() {
    const beforeTalk = !video.muted
    const leaveFloor = startTalk(() => {})
    await nextTick()
    // If the hub is slow, the film's metadata may only arrive during the talk. The film must stay
    // muted then.
    video.dispatchEvent(new Event('loadedmetadata'))
    const duringTalk = !video.muted
    leaveFloor()
    await nextTick()
    return [beforeTalk, duringTalk, !video.muted]
  }
  expect(await soundAroundTalk()).toEqual([true, false, true])
  // The user mutes the film by the video element's own button, which doesn't change the state of
  // the player's bar. The film must stay muted after a talk.
  video.muted = true
  expect(await soundAroundTalk()).toEqual([false, false, false])
  // The volume of 0.4 was set by the previous test and is still in the module, so this test
  // depends on their order.
  expect([player.browserMuted.value, player.browserVolume.value]).toEqual([false, 0.4])
})

// Fractions of a second are cut off and not rounded, and minutes go on past 59 instead of turning
// into hours. An unknown duration is shown as zero.
test.each([
  [undefined, '0:00'],
  [Number.NaN, '0:00'],
  [59.9, '0:59'],
  [61, '1:01'],
  [3600, '60:00'],
])('%s seconds are shown as %s', (seconds, text) => {
  expect(formatPlayerTime(seconds)).toBe(text)
})
