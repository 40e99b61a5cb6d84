interface DragHandlers {
  /** Called once, when the pointer has moved far enough for a drag. */
  begin: () => void
  move: (event: PointerEvent) => void
  /** Called at the end of the drag, with false if it was cancelled. */
  end: (isKept: boolean) => void
}

const MIN_DRAG_DISTANCE = 4

/** Follows a pressed pointer over the whole page. Returns a function that cancels the drag. */
export function trackDrag(press: PointerEvent, { begin, move, end }: DragHandlers): () => void {
  const listening = new AbortController()
  const { signal } = listening
  let hasBegun = false

  function finish(isKept: boolean) {
    if (signal.aborted) return
    listening.abort()
    if (hasBegun) end(isKept)
  }

  const forPointer = (run: (event: PointerEvent) => void) => (event: PointerEvent) => {
    if (event.pointerId === press.pointerId) run(event)
  }
  window.addEventListener(
    'pointermove',
    forPointer((event) => {
      if (!hasBegun) {
        const distance = Math.hypot(event.clientX - press.clientX, event.clientY - press.clientY)
        if (distance < MIN_DRAG_DISTANCE) return
        hasBegun = true
        begin()
      }
      move(event)
    }),
    { signal },
  )
  const finishDrag = forPointer(({ type }) => finish(type === 'pointerup'))
  window.addEventListener('pointerup', finishDrag, { signal })
  window.addEventListener('pointercancel', finishDrag, { signal })
  window.addEventListener('keydown', ({ key }) => key === 'Escape' && finish(false), { signal })
  // With a second finger, the user zooms instead. But a palm beside a pen is no second finger.
  // Listen in the capture phase, because `useViewGestures` stops the event.
  window.addEventListener(
    'pointerdown',
    ({ pointerType }) => pointerType === press.pointerType && finish(false),
    { signal, capture: true },
  )
  return () => finish(false)
}
