import { mount } from '@vue/test-utils'
import { expect, it } from 'vitest'
import UiDoubleTapGuard from './UiDoubleTapGuard.vue'

it('keys that follow an ignored one are ignored as well, so that “Down, Right, OK” doesn’t end on another button', () => {
  const guard = mount(UiDoubleTapGuard, { props: { rings: true }, attachTo: document.body })
  const cover = guard.get<HTMLElement>('.size-full').element
  const isIgnored = (key: string, timeStamp: number) => {
    const event = new KeyboardEvent('keydown', { key, bubbles: true, cancelable: true })
    Object.defineProperty(event, 'timeStamp', { value: timeStamp })
    document.body.dispatchEvent(event)
    return event.defaultPrevented
  }
  cover.style.pointerEvents = 'auto'
  expect(isIgnored('ArrowDown', 900)).toBe(true)
  cover.style.pointerEvents = 'none'
  expect(isIgnored('ArrowRight', 1300)).toBe(true)
  expect(isIgnored('Enter', 1700)).toBe(true)
  // If the user keeps pressing "OK", it counts now.
  expect(isIgnored('Enter', 1900)).toBe(false)
  expect(isIgnored('ArrowDown', 2500)).toBe(false)
  guard.unmount()
})
