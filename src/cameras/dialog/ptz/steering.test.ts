/*
 * Steers a camera with pointer, wheel and joystick input and checks which commands reach `fetch`,
 * and in which order. `fetch` is replaced by `send`, whose record `sentCommands` empties on each
 * call, so a check covers only what was sent since the check before it. The clock is fake: delays
 * and retries pass only when a test advances it, while pointer events carry a time stamp of their
 * own. Some tests hold back or reject single responses to imitate a slow or broken connection.
 */
import { enableAutoUnmount, mount } from '@vue/test-utils'
import { createPinia, setActivePinia } from 'pinia'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { effectScope } from 'vue'
import { loadRuntimeConfig } from '@/core/runtimeConfig'
import { useToastStore } from '@/shell/useToastStore'
import { pointInPicture } from './pointerToPtz'
import { recallPreset } from './presets'
import PtzSurface from './PtzSurface.vue'
import { usePtz } from './usePtz'

const send = vi.fn<(url: string, init: RequestInit) => Promise<Response>>()

// The configuration is loaded before the clock and `fetch` are replaced, so that loading can't
// hang on the fake clock or add to the recorded commands.
beforeEach(async () => {
  vi.spyOn(console, 'log').mockReturnValue()
  vi.spyOn(console, 'error').mockReturnValue()
  setActivePinia(createPinia())
  await loadRuntimeConfig()
  vi.useFakeTimers()
  // The hub's response to a PTZ command is empty.
  send.mockReset().mockImplementation(async () => new Response())
  vi.stubGlobal('fetch', send)
})
afterEach(() => {
  vi.useRealTimers()
  vi.unstubAllGlobals()
})
// The surfaces are attached to the page and react to events of the window and the document. One
// left over from an earlier test could send commands of its own.
enableAutoUnmount(afterEach)

/**
 * Returns the commands that were sent since the last call: each with its name, and its body if it
 * has one.
 */
const sentCommands = () =>
  send.mock.calls
    .splice(0)
    .map(([url, { body }]) => [url.split('/').at(-1), ...(body ? [JSON.parse(String(body))] : [])])
const toastTexts = () => useToastStore().toasts.map(({ message }) => message)

/** Mounts a picture of 400 × 200 px in the page's corner. `hand` sends it pointer events. */
function open() {
  const surface = mount(PtzSurface, { props: { cameraId: 'gate' }, attachTo: document.body })
  surface.element.getBoundingClientRect = () => new DOMRect(0, 0, 400, 200)
  const hand = (type: string, x: number, y: number, at = 0, more: PointerEventInit = {}) => {
    const init = { clientX: x, clientY: y, pointerId: 1, isPrimary: true, bubbles: true, ...more }
    const event = new PointerEvent(`pointer${type}`, init)
    // `timeStamp` is read-only and set by the browser, so it is overridden on the event itself.
    // This lets a test choose the time between two moves.
    Object.defineProperty(event, 'timeStamp', { value: at })
    surface.element.dispatchEvent(event)
  }
  return { surface, hand }
}

// Each row has the clicked point, the picture's own size and the expected position, in an area of
// 400 × 200. A picture of 1600 × 400 is scaled by 0.25 to 400 × 100, so its upper edge is at y =
// 50. One of 300 × 600 is scaled to 100 × 200, so its right edge is at x = 250, and a click at 390
// is limited to 1.
test.each([
  ['the middle', [200, 100], [400, 200], { x: 0, y: 0 }],
  ['a quarter to the right', [300, 100], [400, 200], { x: 0.5, y: 0 }],
  ['the upper edge of a wide picture', [200, 50], [1600, 400], { x: 0, y: 1 }],
  ['the right edge of a narrow picture', [250, 100], [300, 600], { x: 1, y: 0 }],
  ['the black bar beside a narrow picture', [390, 100], [300, 600], { x: 1, y: 0 }],
  ['a picture that has not loaded yet', [0, 200], [0, 0], { x: -1, y: -1 }],
])('a click is converted to a point in the picture: %s', (_, [clientX, clientY], size, point) => {
  const [width, height] = size as [number, number]
  const press = new MouseEvent('click', { clientX, clientY })
  expect(pointInPicture(press, new DOMRect(0, 0, 400, 200), { width, height })).toEqual(point)
})

test('a click with a small movement centres the camera, and a drag turns it and stops it at the end', async () => {
  const { surface, hand } = open()
  hand('down', 200, 100)
  // The pointer strays by 4 and 3 px, which is still a click. The point is taken where the pointer
  // is released: 4 / 400 * 2 = 0.02 across, and 0 upwards.
  hand('move', 204, 103)
  hand('up', 204, 100)
  expect(sentCommands()).toEqual([['stop'], ['click-center', { x: 0.02, y: 0 }]])
  await surface.vm.$nextTick()
  expect(surface.find('[data-marker]').exists()).toBe(true)

  hand('down', 200, 100)
  // 10 px to the right give -10 * 6 / 400 = -0.15. The move 60 ms later is too soon and sends
  // nothing, but the one after 80 ms does. It is measured from the last point sent, (210, 100), so
  // it is 0 across and 10 * 6 / 200 = 0.3 down.
  hand('move', 210, 100, 1000)
  hand('move', 250, 100, 1060)
  hand('move', 210, 110, 1080)
  hand('up', 200, 100)
  expect(sentCommands()).toEqual([
    ['move', { x: -0.15, y: 0, zoom: 0 }],
    ['move', { x: 0, y: 0.3, zoom: 0 }],
    ['stop'],
  ])
  hand('move', 300, 100, 2000)
  expect(sentCommands()).toEqual([])
})

test("the camera stops however a drag ends, and isn't centred", () => {
  const { surface, hand } = open()
  // 40 px to the right give -40 * 6 / 400 = -0.6. The check also empties the record, so what
  // follows shows only how the drag ended.
  const drag = () => {
    hand('down', 200, 100)
    hand('move', 240, 100)
    expect(sentCommands()).toEqual([['move', { x: -0.6, y: 0, zoom: 0 }]])
  }
  drag()
  hand('cancel', 240, 100)
  expect(sentCommands()).toEqual([['stop']])

  // If the browser cancels a touch that hasn't moved yet, no command is sent: the camera isn't
  // moving, and the touch wasn't a click.
  hand('down', 200, 100)
  hand('cancel', 200, 100)
  expect(sentCommands()).toEqual([])

  drag()
  window.dispatchEvent(new Event('blur'))
  // The pointer was never released, yet the drag is over: moving on must not start the camera
  // again.
  hand('move', 300, 100, 5000)
  expect(sentCommands()).toEqual([['stop']])

  drag()
  // The page counts as hidden for a single read, so the drags after this one see it as visible
  // again.
  vi.spyOn(document, 'hidden', 'get').mockReturnValueOnce(true)
  document.dispatchEvent(new Event('visibilitychange'))
  expect(sentCommands()).toEqual([['stop']])
  // This release only finishes the gesture before the next part. Whatever it sends is discarded,
  // not checked.
  hand('up', 240, 100)
  sentCommands()

  // A second finger doesn't move the camera.
  hand('down', 20, 20, 0, { pointerId: 2, isPrimary: false })
  hand('up', 20, 20, 0, { pointerId: 2, isPrimary: false })
  expect(sentCommands()).toEqual([])

  drag()
  surface.unmount()
  expect(sentCommands()).toEqual([['stop']])
})

test('the wheel zooms in steps, and the zoom stops when the wheel does', () => {
  const { surface } = open()
  // Returns whether the surface kept the event for itself, so that the page doesn't scroll as
  // well.
  const turn = (init: WheelEventInit) => {
    const event = new WheelEvent('wheel', { cancelable: true, ...init })
    surface.element.dispatchEvent(event)
    return event.defaultPrevented
  }
  // The steps are 200 ms apart, and no stop may come between them. It is due only after a longer
  // pause: 200 ms after the last step there is none, and 100 ms later it has been sent.
  for (let step = 0; step < 3; step++) {
    expect(turn({ deltaY: 100 })).toBe(true)
    vi.advanceTimersByTime(200)
  }
  const away = ['move', { x: 0, y: 0, zoom: -0.8 }]
  expect(sentCommands()).toEqual([away, away, away])
  vi.advanceTimersByTime(100)
  expect(sentCommands()).toEqual([['stop']])

  // Turning sideways does nothing, and with Ctrl held the wheel is left to the browser, which uses
  // it to zoom the page.
  turn({ deltaX: 100 })
  expect(turn({ deltaY: 100, ctrlKey: true })).toBe(false)
  expect(sentCommands()).toEqual([])
})

test('moves of the joystick are sent every 200 ms, and its release at once', () => {
  const scope = effectScope()
  const { steer } = scope.run(() => usePtz('gate'))!
  const push = (x: number) => steer({ x, y: 0, zoom: 0 })
  const move = (x: number) => ['move', { x, y: 0, zoom: 0 }]

  // The first push goes out at once. The other two fall into the next 200 ms, where 0.3 replaces
  // 0.2, so only the latest direction is sent.
  for (const x of [0.1, 0.2, 0.3]) push(x)
  expect(sentCommands()).toEqual([move(0.1)])
  vi.advanceTimersByTime(200)
  expect(sentCommands()).toEqual([move(0.3)])
  vi.advanceTimersByTime(1000)
  push(0.4)
  // 0.5 is still waiting when the stick is released. It has to be dropped, because sent after the
  // stop it would set the camera moving again.
  push(0.5)
  push(0)
  vi.advanceTimersByTime(1000)
  expect(sentCommands()).toEqual([move(0.4), ['stop']])

  push(0.6)
  vi.advanceTimersByTime(1000)
  // Ending the scope while the camera moves has to stop it, since nobody is left to release the
  // stick.
  scope.stop()
  expect(sentCommands()).toEqual([move(0.6), ['stop']])
})

test('the stop is sent again if it was lost, or if a move may have arrived after it', async () => {
  const scope = effectScope()
  const { steer } = scope.run(() => usePtz('gate'))!
  const push = (x: number) => steer({ x, y: 0, zoom: 0 })
  const move = ['move', { x: 1, y: 0, zoom: 0 }]

  // `arrive` is set when the request is made and answers it later. Until then, the hub seems not
  // to have responded to the move.
  let arrive = () => {}
  send.mockImplementationOnce(
    () => new Promise((resolve) => (arrive = () => resolve(new Response()))),
  )
  push(1)
  push(0)
  // The first stop was answered, but the move is still open and may arrive after it. The repeat
  // waits for the move's response, however long that takes, and is then sent just once.
  await vi.advanceTimersByTimeAsync(5000)
  expect(sentCommands()).toEqual([move, ['stop']])
  arrive()
  await vi.advanceTimersByTimeAsync(5000)
  expect(sentCommands()).toEqual([['stop']])

  push(1)
  // The short wait lets the response to the move arrive, so that only the lost stop is a reason to
  // repeat.
  await vi.advanceTimersByTimeAsync(10)
  send.mockRejectedValueOnce(new TypeError('Failed to fetch'))
  push(0)
  // The repeat is due a second after the failure, when the scope has already ended, and must still
  // be sent. The long wait then shows that no third stop follows.
  scope.stop()
  await vi.advanceTimersByTimeAsync(60_000)
  expect(sentCommands()).toEqual([move, ['stop'], ['stop']])
})

test('a camera reaches its preset or point even after a slow move or a lost stop', async () => {
  const scope = effectScope()
  const { move, stop, center } = scope.run(() => usePtz('gate'))!
  // The arrow functions read `preset` and `point` only when called, so both can be declared below.
  // `async` lets the loop await either place in the same way.
  const places = { street: () => recallPreset('gate', preset), point: async () => center(point) }
  const preset = { presetToken: 'street', presetName: 'Street', isHome: false }
  const point = { x: 0.5, y: 0 }
  const direction = { x: 1, y: 0, zoom: 0 }
  const isLost = async () => Promise.reject(new TypeError('Failed to fetch'))

  // Centring sends a stop of its own before it waits, so two stops are expected for the point but
  // only one for the preset.
  for (const [place, stops] of [
    ['street', [['stop']]],
    ['point', [['stop'], ['stop']]],
  ] as const) {
    let arrive = () => {}
    send.mockImplementationOnce(
      () => new Promise((resolve) => (arrive = () => resolve(new Response()))),
    )
    move(direction)
    stop()
    await vi.advanceTimersByTimeAsync(500)
    const sent = places[place]()
    await vi.advanceTimersByTimeAsync(500)
    expect(sentCommands()).toEqual([['move', direction], ...stops])
    // Up to here the place was held back, because the move could still have turned the camera
    // away. Once the move is answered the place is requested, and the pending stop sees that it
    // was accepted and isn't repeated.
    arrive()
    await vi.advanceTimersByTimeAsync(5000)
    await sent
    expect(sentCommands()).toEqual([place === 'street' ? ['street'] : ['click-center', point]])
  }

  move(direction)
  await vi.advanceTimersByTimeAsync(10)
  send.mockImplementationOnce(isLost)
  stop()
  // The preset is accepted before the stop's retry is due after a second. Another stop would halt
  // the camera on its way there.
  await places.street()
  await vi.advanceTimersByTimeAsync(60_000)
  expect(sentCommands()).toEqual([['move', direction], ['stop'], ['street']])

  // If both the stop and the preset are lost, the stop is sent again.
  move(direction)
  await vi.advanceTimersByTimeAsync(10)
  // The first rejection is used by the stop and the second by the preset. As the preset wasn't
  // accepted, the camera may still be moving.
  send.mockImplementationOnce(isLost).mockImplementationOnce(isLost)
  stop()
  await expect(places.street()).rejects.toThrow()
  await vi.advanceTimersByTimeAsync(60_000)
  expect(sentCommands()).toEqual([['move', direction], ['stop'], ['street'], ['stop']])
  scope.stop()
})

test('failed moves show one error for a whole drag', async () => {
  const { hand } = open()
  async function drag(from: number) {
    hand('down', 200, 100, from)
    // The moves are 20 px and 100 ms apart, so a drag makes several requests that can fail.
    for (const step of [1, 2, 3]) hand('move', 200 + step * 20, 100, from + step * 100)
    hand('up', 260, 100, from + 400)
    await vi.advanceTimersByTimeAsync(10)
  }
  await drag(0)
  expect(toastTexts()).toEqual([])

  const error = 'The camera cannot be reached'
  // Each request needs a new `Response`, because a body can be read only once.
  send.mockImplementation(async () => Response.json({ error }, { status: 502 }))
  await drag(1000)
  expect(toastTexts()).toEqual([`The camera isn't responding: ${error}`])
})
