/*
 * Tests which key presses the guard swallows after its cover has blocked one. The tests switch the
 * cover by its `pointerEvents` style and give the events made-up times, so nothing has to wait.
 */
import { mount } from '@vue/test-utils'
import { expect, it } from 'vitest'
import UiDoubleTapGuard from './UiDoubleTapGuard.vue'

function mountGuard() {
  const guard = mount(UiDoubleTapGuard, { props: { rings: true }, attachTo: document.body })
  const cover = guard.get<HTMLElement>('.size-full').element
  const isIgnored = (key: string, timeStamp: number) => {
    const event = new KeyboardEvent('keydown', { key, bubbles: true, cancelable: true })
    // `timeStamp` is read-only on events, so an own property hides it. The event must also be
    // cancelable, or `defaultPrevented` would stay false.
    Object.defineProperty(event, 'timeStamp', { value: timeStamp })
    document.body.dispatchEvent(event)
    return event.defaultPrevented
  }
  return { guard, cover, isIgnored }
}

it('keys that follow an ignored one are ignored as well, so that “Down, Right, OK” doesn’t end on another button', () => {
  const { guard, cover, isIgnored } = mountGuard()
  cover.style.pointerEvents = 'auto'
  expect(isIgnored('ArrowDown', 500)).toBe(true)
  // The cover is gone, yet the next two keys are still ignored, each 600 ms after the one before.
  cover.style.pointerEvents = 'none'
  expect(isIgnored('ArrowRight', 1100)).toBe(true)
  expect(isIgnored('Enter', 1700)).toBe(true)
  // If the user keeps pressing "OK", it counts now.
  expect(isIgnored('Enter', 1900)).toBe(false)
  expect(isIgnored('ArrowDown', 2100)).toBe(false)
  guard.unmount()
})

it('an arrow key that is pressed again and again works after a while', () => {
  const { guard, cover, isIgnored } = mountGuard()
  cover.style.pointerEvents = 'auto'
  expect(isIgnored('ArrowDown', 500)).toBe(true)
  cover.style.pointerEvents = 'none'
  // Gives 850, 1200 and so on up to 4000. The first eight presses are ignored, and the ninth, at
  // 850 + 8 × 350 = 3650, works.
  const times = Array.from({ length: 10 }, (_, index) => 850 + index * 350)
  expect(times.find((time) => !isIgnored('ArrowDown', time))).toBe(3650)
  guard.unmount()
})
