/*
 * Tests how `usePanZoom` turns wheel, mouse and touch input into a scale and two offsets, and
 * which presses still reach the content. `open` mounts a view with fixed bounds and returns
 * helpers that send events to the button inside it, from where they bubble up to the view. The
 * tests then compare the scale and offsets with numbers worked out from those bounds, and count
 * the calls of the button's listeners.
 */
import { mount } from '@vue/test-utils'
import { expect, test, vi } from 'vitest'
import { defineComponent, h, ref } from 'vue'
import { usePanZoom, type PanZoom, type PanZoomOptions } from './usePanZoom'

/** Mounts a view of 400 × 300 px at (100, 50), with a button in it that acts on `pointerdown`. */
function open(options: PanZoomOptions = {}) {
  const pressed = vi.fn()
  const clicked = vi.fn()
  let view!: PanZoom
  const host = mount(
    defineComponent(() => {
      const element = ref<HTMLElement | null>(null)
      view = usePanZoom(element, options)
      return () =>
        h('div', { ref: element }, h('button', { onPointerdown: pressed, onClick: clicked }))
    }),
    { attachTo: document.body },
  )
  // Fixes the bounds, so that client coordinates convert predictably: client (200, 150) is (100,
  // 100) within the view.
  host.element.getBoundingClientRect = () => new DOMRect(100, 50, 400, 300)
  const button = host.find('button').element

  const send = (type: string, x: number, y: number, more: PointerEventInit = {}) =>
    button.dispatchEvent(
      new PointerEvent(type, { clientX: x, clientY: y, pointerId: 1, bubbles: true, ...more }),
    )
  /** Returns a function that sends the pointer events of one finger: `down`, `move` or `up`. */
  const touch = (pointerId: number) => (type: string, x: number, y: number) =>
    send(`pointer${type}`, x, y, { pointerType: 'touch', pointerId })
  // Dispatched pointer events don't produce a click, so tests send it themselves after
  // `pointerup`. A mouse click has a `detail` of 1, a click from the keyboard 0.
  const click = () => button.dispatchEvent(new MouseEvent('click', { detail: 1, bubbles: true }))
  // Returns plain numbers, so a saved result stays as it was when the view moves on.
  const state = () => [view.scale.value, view.offsetX.value, view.offsetY.value]
  return { view, host, button, pressed, clicked, send, touch, click, state }
}

test('large content always fills the view, and at least 50 px of small content stay visible', () => {
  const { view, state } = open({ canvasWidth: 800, canvasHeight: 200 })
  // The content is wider than the view, so x is kept between 400 - 800 = -400 and 0. It is lower
  // than the view, so y may go from 50 - 200 = -150 to 300 - 50 = 250.
  view.setZoom(1, 300, 999)
  expect(state()).toEqual([1, 0, 250])
  view.setZoom(1, -999, -999)
  expect(state()).toEqual([1, -400, -150])
  view.setZoom(99, 0, 0)
  expect(view.scale.value).toBe(5)
})

test('`setFitState` sets the smallest scale, and zooms in if the view is below it', () => {
  const { view, state } = open({ canvasWidth: 1000, canvasHeight: 750 })
  view.setFitState(0.4, 0, 0)
  expect(state()).toEqual([1, 0, 0])
  // One step out from 0.45 would pass the fit scale, so it stops at 0.4.
  view.setZoom(0.45, 0, 0)
  view.zoomOut()
  expect(view.scale.value).toBe(0.4)
  view.setFitState(0.5, -20, 0)
  expect(view.scale.value).toBe(0.5)
  view.resetZoom()
  expect(state()).toEqual([1, 0, 0])
  view.fitToContainer()
  expect(state()).toEqual([0.5, -20, 0])
})

test('the wheel zooms around the pointer, and with Ctrl it is left to the browser', () => {
  const { view, button, state } = open({ canvasWidth: 4000, canvasHeight: 3000 })
  view.setZoom(1, -200, -100)
  const turn = (more: WheelEventInit) => {
    const at = { clientX: 200, clientY: 150, bubbles: true, cancelable: true }
    return button.dispatchEvent(new WheelEvent('wheel', { ...at, ...more }))
  }
  // At scale 1 this is x = 100 + 200 = 300. To keep it under the pointer at 1.1, the x offset has
  // to become 100 - 330 = -230.
  const before = view.clientToLayout(200, 150)!
  // `dispatchEvent` returns false if a listener called `preventDefault`, here to keep the page
  // from scrolling.
  expect(turn({ deltaY: -240 })).toBe(false)
  expect(view.scale.value).toBeCloseTo(1.1)
  expect(view.clientToLayout(200, 150)!.x).toBeCloseTo(before.x)
  const zoomed = state()
  expect(turn({ deltaY: -240, ctrlKey: true })).toBe(true)
  expect(state()).toEqual(zoomed)
})

test('a drag moves the view without a click, and a slightly moved press is still a click', () => {
  const all = { canvasWidth: 4000, canvasHeight: 3000, panOnLeftClick: true }
  const { send, click, pressed, clicked, state } = open(all)
  send('pointerdown', 300, 200)
  send('pointermove', 250, 180)
  send('pointerup', 250, 180)
  click()
  expect(state()).toEqual([1, -50, -20])
  expect([pressed, clicked].map(({ mock }) => mock.calls.length)).toEqual([0, 0])

  // This press moves only 2 px and 1 px, so the view stays put and the button gets both its
  // `pointerdown` and its click.
  send('pointerdown', 300, 200)
  send('pointermove', 302, 201)
  send('pointerup', 302, 201)
  click()
  expect(state()).toEqual([1, -50, -20])
  expect([pressed, clicked].map(({ mock }) => mock.calls.length)).toEqual([1, 1])
})

test('without `panOnLeftClick` the left button pans with Shift only', () => {
  const { send, pressed, state } = open({ canvasWidth: 4000, canvasHeight: 3000 })
  const drag = (more: PointerEventInit) => {
    send('pointerdown', 300, 200, more)
    send('pointermove', 200, 200, more)
    send('pointerup', 200, 200, more)
  }
  drag({})
  expect([state()[1], pressed.mock.calls.length]).toEqual([0, 1])
  // Shift with the left button and the middle button alone each pan by -100. Neither press reaches
  // the button, so its count stays at 1.
  drag({ shiftKey: true })
  drag({ button: 1 })
  expect([state()[1], pressed.mock.calls.length]).toEqual([-200, 1])
})

test('two fingers zoom around their middle, and the one that stays down moves nothing', () => {
  const { view, touch, pressed, state } = open({ canvasWidth: 800, canvasHeight: 600 })
  const [one, other] = [touch(1), touch(2)]
  one('down', 250, 200)
  other('down', 350, 200)
  // The fingers start 100 px apart and end 200 px apart, which doubles the scale.
  one('move', 200, 200)
  other('move', 400, 200)
  expect(view.scale.value).toBe(2)
  other('up', 400, 200)
  const zoomed = state()
  one('move', 100, 100)
  one('up', 100, 100)
  expect(state()).toEqual(zoomed)
  expect(pressed).not.toHaveBeenCalled()

  // Both fingers touch the same point.
  one('down', 250, 200)
  // The starting distance is 0, so no ratio can be formed from it. The view must stay unchanged
  // instead of getting an infinite scale.
  other('down', 250, 200)
  other('move', 300, 200)
  expect(state()).toEqual(zoomed)
})

test("dragging an element with `data-no-pan` doesn't move the view, but two fingers zoom it", () => {
  const { view, button, send, touch, pressed, state } = open({ panOnLeftClick: true })
  button.dataset.noPan = ''
  send('pointerdown', 300, 200)
  expect(pressed).toHaveBeenCalledOnce()
  send('pointermove', 200, 100)
  expect(state()).toEqual([1, 0, 0])

  // Pointer 1 is still down, but doesn't count as a finger. The zoom starts from where the first
  // finger is when the second lands: 200 to 300 is 100 px, and 200 to 400 makes it 200 px.
  const [one, other, third] = [touch(2), touch(3), touch(4)]
  one('down', 250, 200)
  one('move', 200, 200)
  expect(state()).toEqual([1, 0, 0])
  other('down', 300, 200)
  other('move', 400, 200)
  expect(view.scale.value).toBe(2)
  third('down', 300, 300)
  // Only the first finger can drag the element.
  expect(pressed).toHaveBeenCalledTimes(2)
})

test('the functions also work without an element', () => {
  let view!: PanZoom
  mount(defineComponent(() => (view = usePanZoom(ref(null), { maxScale: 8 })) && (() => null)))
  // The scale is still limited to `maxScale`, but without bounds the offsets pass through
  // unchanged.
  view.setZoom(12, -30, 900)
  expect([view.transformStyle.value, view.clientToLayout(1, 1)]).toEqual([
    'translate(-30px, 900px) scale(8)',
    null,
  ])
})
