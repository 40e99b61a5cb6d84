import { effectScope, shallowRef } from 'vue'
import { expect, test, vi } from 'vitest'
import { usePanning } from './usePanning'

test('two fingers move the view, and the canvas below receives no pointer events from them', () => {
  const room = document.createElement('div')
  const canvas = room.appendChild(document.createElement('canvas'))
  const pan = vi.fn()
  const below = vi.fn()
  canvas.addEventListener('pointermove', below)
  const scope = effectScope()
  scope.run(() => usePanning(shallowRef(room), pan))

  const finger = (type: string, pointerId: number, clientX: number) => {
    const init = { pointerId, clientX, pointerType: 'touch', bubbles: true }
    canvas.dispatchEvent(new PointerEvent(type, init))
  }
  finger('pointerdown', 1, 100)
  finger('pointermove', 1, 110)
  expect(below).toHaveBeenCalledTimes(1)
  finger('pointerdown', 2, 300)
  finger('pointermove', 1, 130)
  finger('pointermove', 2, 320)
  expect(pan.mock.calls).toEqual([
    [10, 0],
    [10, 0],
  ])
  expect(below).toHaveBeenCalledTimes(1)
  finger('pointerup', 2, 320)
  finger('pointermove', 1, 140)
  expect(below).toHaveBeenCalledTimes(2)
  scope.stop()
})
