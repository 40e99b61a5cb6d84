/*
 * Sends touch events to a canvas inside the container and checks which of them pan the view and
 * which reach the canvas.
 */
import { effectScope, shallowRef } from 'vue'
import { expect, test, vi } from 'vitest'
import { usePanning } from './usePanning'

test('two fingers move the view, and the canvas below receives no pointer events from them', () => {
  const container = document.createElement('div')
  const canvas = container.appendChild(document.createElement('canvas'))
  const pan = vi.fn()
  const onCanvasMove = vi.fn()
  canvas.addEventListener('pointermove', onCanvasMove)
  const scope = effectScope()
  // The listeners belong to this scope, so `scope.stop()` removes them.
  scope.run(() => usePanning(shallowRef(container), pan))

  const dispatchTouch = (type: string, pointerId: number, clientX: number) => {
    const init = { pointerId, clientX, pointerType: 'touch', bubbles: true }
    canvas.dispatchEvent(new PointerEvent(type, init))
  }
  // With one finger down, the move reaches the canvas and doesn't pan.
  dispatchTouch('pointerdown', 1, 100)
  dispatchTouch('pointermove', 1, 110)
  expect(onCanvasMove).toHaveBeenCalledTimes(1)
  dispatchTouch('pointerdown', 2, 300)
  dispatchTouch('pointermove', 1, 130)
  dispatchTouch('pointermove', 2, 320)
  // Both fingers move by 20 pixels, and each counts for half: 20 / 2 = 10 per event, so the view
  // moves by 20 in total.
  expect(pan.mock.calls).toEqual([
    [10, 0],
    [10, 0],
  ])
  expect(onCanvasMove).toHaveBeenCalledTimes(1)
  // One finger is left, so its moves reach the canvas again.
  dispatchTouch('pointerup', 2, 320)
  dispatchTouch('pointermove', 1, 140)
  expect(onCanvasMove).toHaveBeenCalledTimes(2)
  scope.stop()
})
