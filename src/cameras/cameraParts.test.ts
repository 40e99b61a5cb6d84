/*
 * Mounts the camera components and checks what reaches the user or the parent: the tile's text,
 * the `muted` state of the videos, the emitted events, and whether the dialog and the floating
 * window are open. The tests act on the same shared state as the components, through the cameras
 * store and the composables, and they inject hub events with `dispatchHubEvent`. Vue updates the
 * page after a state change, not during it, so the checks of rendered output first wait for a tick
 * or for pending promises.
 */
import { flushPromises, mount } from '@vue/test-utils'
import { createPinia, setActivePinia } from 'pinia'
import { beforeEach, expect, test, vi } from 'vitest'
import { effectScope } from 'vue'
import { startTalk } from '@/calls/talks'
import { dispatchHubEvent, setHubLink } from '@/core/hubEvents'
import CameraWidget from './CameraWidget.vue'
import CameraModal from './dialog/CameraModal.vue'
import PTZJoystick from './dialog/ptz/PTZJoystick.vue'
import { useMotionEvents } from './dialog/useMotionEvents'
import FloatingCameraPlayer from './FloatingCameraPlayer.vue'
import PlaybackControls from './playback/PlaybackControls.vue'
import { useCameraModal } from './useCameraModal'
import { useCamerasStore } from './useCamerasStore'
import { useFloatingCamera } from './useFloatingCamera'
import WebRTCPlayer from './WebRTCPlayer.vue'

// The tests reuse the ids `7` and `gate` with different fields. A new Pinia keeps a camera of one
// test, perhaps a secret one, out of the next.
beforeEach(() => setActivePinia(createPinia()))

test('a tile shows a badge while its own camera detects motion', async () => {
  // The id is the number 7 here but the text '7' in the store, and the two have to match.
  const tile = mount(CameraWidget, { props: { cameraId: 7, cameraName: 'Gate' } })
  // The camera is added after the tile is mounted, because the list of cameras may load later than
  // the tile.
  useCamerasStore().addCamera({ cameraId: '7', cameraName: 'Gate', deviceId: 'gate-device' })
  // The defaults describe an event that fits the camera. Each call therefore changes only the part
  // it is about: the value, the device or the key.
  const shows = async (value: unknown, deviceId = 'gate-device', valueKey = 'motion_detected') => {
    dispatchHubEvent('device_value_changed', { deviceId, valueKey, value })
    await tile.vm.$nextTick()
    return tile.text().includes('MOTION')
  }
  expect(await shows(true, 'other-device')).toBe(false)
  expect(await shows(true, 'gate-device', 'occupancy')).toBe(false)
  // Both the text 'true' and the boolean count as motion, but the number 1 doesn't. Since the
  // badge is already shown when 1 arrives, 1 must remove it, not just be ignored.
  expect(await shows('true')).toBe(true)
  expect(await shows(1)).toBe(false)
  expect(await shows(true)).toBe(true)
  expect(await shows('false')).toBe(false)

  // A reconnect removes the badge, because the event for the end of the motion may have been
  // missed.
  await shows(true)
  setHubLink('socket', true)
  await tile.vm.$nextTick()
  expect(tile.text()).not.toContain('MOTION')
  setHubLink('socket', false)

  // A disconnected camera has no badge, because it won't report the end of the motion.
  await shows(true)
  // Only the store changes here, without a motion event, so the badge has to depend on the
  // connection as well as on the last value.
  useCamerasStore().updateCamera('7', { connected: false })
  await tile.vm.$nextTick()
  expect(tile.text()).not.toContain('MOTION')
})

test('the live dialog keeps the latest 50 motion events', () => {
  useCamerasStore().addCamera({ cameraId: '7', cameraName: 'Gate', deviceId: 'gate-device' })
  // Outside a component, the scope owns the composable's effects. `run` returns undefined for a
  // scope that has been stopped, hence the `!`.
  const { hasMotion, events } = effectScope().run(() => useMotionEvents(() => 7))!
  for (let turn = 0; turn < 60; turn++) {
    // Turns 0 to 58 send false and turn 59 sends true. Repeated equal values have to be listed
    // too, or there would be far fewer than 50 entries.
    const value = turn === 59
    dispatchHubEvent('device_value_changed', {
      deviceId: 'gate-device',
      valueKey: 'motion_detected',
      value,
    })
  }
  expect(hasMotion.value).toBe(true)
  expect(events.value).toHaveLength(50)
  // The newest event comes first: the true of turn 59, then the false of turn 58. The ten oldest
  // are gone.
  expect(events.value.slice(0, 2).map(({ active }) => active)).toEqual([true, false])
})

test('during a call, all cameras are muted except the one of the call', async () => {
  // The two players differ only in `openMicrophone`. The second one has it, so it counts as the
  // camera of the call and keeps its sound.
  const players = [undefined, async () => undefined].map((openMicrophone) =>
    mount(WebRTCPlayer, {
      props: { cameraId: 'gate', autoConnect: false, muted: false, openMicrophone },
    }),
  )
  const areSilent = async () => {
    await flushPromises()
    return players.map((player) => player.get('video').element.muted)
  }
  const leaveFloor = startTalk(() => {})
  expect(await areSilent()).toEqual([true, false])
  leaveFloor()
  expect(await areSilent()).toEqual([false, false])
})

test('a click on a tile opens the live dialog, unless the camera is private or secret', async () => {
  const modal = useCameraModal()
  // The parent's click handler records whether the dialog is open at the moment the handler runs.
  // This shows that the tile opens it during the click, before the parent hears of it.
  const heard = vi.fn(() => modal.isOpen.value)
  const props = { cameraId: 'gate', hasPtz: false }
  const tile = mount(CameraWidget, { props, attrs: { onClick: heard } })
  await tile.setProps({ privacyBlurActive: true })
  await tile.trigger('click')
  expect(modal.isOpen.value).toBe(false)

  // Until the list of cameras has loaded, any camera may be secret. So a click loads the list
  // first.
  const store = useCamerasStore()
  // The replaced `initialize` ends without setting `loaded`. The dialog must then stay closed,
  // even though the attempt to load has finished.
  const initialize = vi.spyOn(store, 'initialize').mockResolvedValue()
  await tile.setProps({ privacyBlurActive: false })
  await tile.trigger('click')
  await flushPromises()
  expect(initialize).toHaveBeenCalled()
  expect(modal.isOpen.value).toBe(false)

  store.loaded = true
  await tile.trigger('click')
  expect(heard).toHaveLastReturnedWith(true)
  // The store doesn't know this camera yet, so its name falls back to 'Camera' and it has no
  // audio.
  const target = { cameraId: 'gate', cameraName: 'Camera', hasPtz: false, hasAudio: false }
  expect(modal.current.value).toEqual(target)

  // The tile's `hasPtz` prop is still false. The entry in the store takes precedence, and its
  // `ptzServiceUrl` is what makes the camera movable.
  useCamerasStore().addCamera({
    cameraId: 'gate',
    cameraName: 'Gate',
    ptzServiceUrl: 'http://gate/ptz',
    has_audio: true,
  })
  await tile.trigger('click')
  expect(modal.current.value).toMatchObject({ hasPtz: true, hasAudio: true })

  // The dialog is still open from the click before. Without closing it, the last check couldn't
  // tell whether the click on the secret camera had opened it.
  modal.close()
  useCamerasStore().updateCamera('gate', { secret: true })
  await tile.trigger('click')
  expect(modal.isOpen.value).toBe(false)
})

test('the live dialog and the floating window close when their camera becomes private or secret', async () => {
  const store = useCamerasStore()
  store.loaded = true
  store.addCamera({ cameraId: 'gate', cameraName: 'Gate' })
  // The stubs keep the two windows from starting a real stream.
  const global = { stubs: { LiveCamera: true, WebRTCPlayer: true } }
  const shown = [CameraModal, FloatingCameraPlayer].map((part) => mount(part, { global }))
  const tile = mount(CameraWidget, { props: { cameraId: 'gate' } })
  const modal = useCameraModal()
  const floating = useFloatingCamera()
  const isWatched = async () => {
    await flushPromises()
    return [modal.isOpen.value, floating.isOpen.value]
  }
  // The floating window gets its target from the dialog, so both show the same camera. If the
  // click was refused, there is no target and neither opens.
  async function watchIt() {
    await tile.trigger('click')
    if (modal.current.value) floating.open(modal.current.value)
  }

  await watchIt()
  expect(await isWatched()).toEqual([true, true])
  store.updateCamera('gate', { privacyBlurActive: true })
  expect(await isWatched()).toEqual([false, false])
  expect(tile.text()).toContain('Privacy Mode')
  await tile.trigger('click')
  expect(await isWatched()).toEqual([false, false])

  store.updateCamera('gate', { privacyBlurActive: false })
  await flushPromises()
  await watchIt()
  expect(await isWatched()).toEqual([true, true])
  store.updateCamera('gate', { secret: true })
  expect(await isWatched()).toEqual([false, false])
  // Both windows react to shared state, so left mounted they could still act on it in later tests.
  for (const part of shown) part.unmount()
})

test('dragging the joystick emits the direction, and releasing it emits zeros', async () => {
  const joystick = mount(PTZJoystick, { attachTo: document.body })
  // Every element reports this box, whose middle is (150, 150). `point` takes its offsets from
  // there, with positive `y` pointing down.
  const box = { left: 100, top: 100, width: 100, height: 100 } as DOMRect
  vi.spyOn(HTMLElement.prototype, 'getBoundingClientRect').mockReturnValue(box)
  const last = () => joystick.emitted('update')?.at(-1)?.[0]
  // After the press, events go to the window by default, because a drag has to continue when the
  // pointer leaves the control.
  const point = (type: string, x: number, y: number, target: EventTarget = window) => {
    const at = { clientX: 150 + x, clientY: 150 + y, pointerId: 1, bubbles: true }
    target.dispatchEvent(new PointerEvent(type, at))
  }

  const pad = joystick.get('[aria-label="Pan and tilt"]').element
  point('pointerdown', 100, 0, pad)
  expect(last()).toEqual({ x: 1, y: 0, zoom: 0 })
  // 20 px upwards give 0.5, so the full deflection is at 40 px. The press before, at 100 px, was
  // limited to 1.
  point('pointermove', 0, -20)
  expect(last()).toEqual({ x: 0, y: 0.5, zoom: 0 })
  // Each axis alone would give 30 / 40 = 0.75, but the point is about 42 px from the middle. It is
  // pulled back to the circle of radius 1, which gives 0.71 on each axis.
  point('pointermove', 30, 30)
  expect(last()).toEqual({ x: 0.71, y: -0.71, zoom: 0 })
  point('pointerup', 30, 30)
  expect(last()).toEqual({ x: 0, y: 0, zoom: 0 })

  const slider = joystick.get('[data-zoom]').element
  // The slider is longer than the pad's radius: 24 px give 0.5, so 48 px are the full zoom, and 60
  // px are limited to it.
  point('pointerdown', 0, -24, slider)
  expect(last()).toEqual({ x: 0, y: 0, zoom: 0.5 })
  point('pointermove', 0, 60)
  expect(last()).toEqual({ x: 0, y: 0, zoom: -1 })
  point('pointerup', 0, 60)

  // The pointer has been released, so later events must not add anything, not even another set of
  // zeros.
  const sent = joystick.emitted('update')!.length
  point('pointerup', 0, 0)
  point('pointermove', 9, 9)
  expect(joystick.emitted('update')).toHaveLength(sent)
})

test('playback jumps to a typed date or time, although Safari emits no `change` while typing', async () => {
  const currentTime = new Date(2026, 2, 5, 10, 20, 30)
  const controls = mount(PlaybackControls, { props: { currentTime, playing: true, speed: 1 } })
  const type = (field: string, value: string) => {
    const input = controls.get<HTMLInputElement>(`[type=${field}]`)
    input.element.value = value
    return input.trigger('input')
  }
  // A new date keeps the time of day, and a new time keeps the date. The second result is on March
  // 5, not 4, because the `currentTime` prop hasn't changed since the first event.
  await type('date', '2026-03-04')
  await type('time', '07:30:00')
  expect(controls.emitted('update:currentTime')).toEqual([
    [new Date(2026, 2, 4, 10, 20, 30)],
    [new Date(2026, 2, 5, 7, 30, 0)],
  ])
})
