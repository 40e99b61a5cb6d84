/*
 * Shows a short text beside an element while a mouse rests on it or the keyboard focus is in it.
 * The listeners start a shared timer, and when it fires, the page's single tooltip element is
 * filled, linked to the control for screen readers and placed. Leaving, pressing, Escape and
 * unmounting cancel the timer, and remove the tooltip if it belongs to that target.
 */
import { onBeforeUnmount } from 'vue'

export type TooltipSide = 'top' | 'bottom' | 'left' | 'right'

const delay = 400
const gap = 8

/*
 * The whole page shares one tooltip element. A page of device tiles has hundreds of icon buttons,
 * and a tooltip component for each would slow down a wall panel.
 */
let bubble: HTMLElement | undefined
let shownTarget: HTMLElement | undefined
let describedControl: Element | undefined
let timer: ReturnType<typeof setTimeout> | undefined

/**
 * Returns the listeners for the element that the tooltip explains. On touch screens there is no
 * tooltip, because a long press may have a meaning of its own.
 */
export function useTooltip(text: () => string | undefined, side: () => TooltipSide = () => 'top') {
  let target: HTMLElement | undefined

  function showLater(event: Event, wait: number) {
    target = event.currentTarget as HTMLElement
    // The timer needs its own constant, because `target` may point to another element when it
    // fires.
    const element = target
    clearTimeout(timer)
    timer = setTimeout(() => show(element, text(), side()), wait)
  }
  function hideTooltip() {
    if (target) hide(target)
  }
  onBeforeUnmount(hideTooltip)

  return {
    onPointerenter: (event: PointerEvent) =>
      event.pointerType === 'mouse' && showLater(event, delay),
    onPointerleave: hideTooltip,
    onPointerdown: hideTooltip,
    onFocusin: (event: FocusEvent) =>
      (event.target as HTMLElement).matches(':focus-visible') && showLater(event, 0),
    onFocusout: hideTooltip,
    onKeydown: (event: KeyboardEvent) => event.key === 'Escape' && hideTooltip(),
  }
}

function show(target: HTMLElement, text: string | undefined, side: TooltipSide) {
  if (!text || !target.isConnected) return
  if (!bubble) {
    bubble = document.createElement('div')
    bubble.id = 'ui-tooltip'
    bubble.role = 'tooltip'
    bubble.className =
      'pointer-events-none fixed z-55 w-max max-w-64 rounded-lg bg-text px-2.5 py-1.5 text-sm text-page shadow-float'
  }
  bubble.textContent = text
  // The tooltip has to be in the page before `place` measures its size.
  document.body.append(bubble)
  shownTarget = target
  const control = target.querySelector('button, a, input, [tabindex]') ?? target
  // If the label equals the text, a description would only repeat it. A description that the
  // control already has is kept, and `hide` removes only the one set here.
  if (control.ariaLabel !== text && !control.hasAttribute('aria-describedby')) {
    describedControl = control
    control.setAttribute('aria-describedby', bubble.id)
  }
  place(bubble, target.getBoundingClientRect(), side)
}

function hide(target: HTMLElement) {
  clearTimeout(timer)
  // The tooltip may already belong to another element, which keeps it.
  if (shownTarget !== target) return
  shownTarget = undefined
  describedControl?.removeAttribute('aria-describedby')
  describedControl = undefined
  bubble?.remove()
}

function place(bubble: HTMLElement, box: DOMRect, side: TooltipSide) {
  const { offsetWidth: width, offsetHeight: height } = bubble
  const viewport = { width: document.documentElement.clientWidth, height: window.innerHeight }
  const above = box.top - gap - height
  const below = box.bottom + gap
  let left = box.left + (box.width - width) / 2
  let top = side === 'bottom' ? below : above
  if (side === 'left' || side === 'right') {
    left = side === 'left' ? box.left - gap - width : box.right + gap
    top = box.top + (box.height - height) / 2
  } else if (above < 0 || below + height > viewport.height) {
    // With the target's top at 20 and a tooltip 30 high, `above` is 20 - 8 - 30 = -18, so it goes
    // below. If neither side fits, it also goes below, and the limits that follow push it back
    // into view.
    top = above < 0 ? below : above
  }
  bubble.style.left = `${Math.max(gap, Math.min(left, viewport.width - width - gap))}px`
  bubble.style.top = `${Math.max(gap, Math.min(top, viewport.height - height - gap))}px`
}
