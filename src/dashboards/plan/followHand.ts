interface Hand {
  /** The hand has gone far enough to mean it. */
  begin: () => void
  move: (event: PointerEvent) => void
  /** The hand let go, or, with `false`, the gesture was broken off. */
  end: (isKept: boolean) => void
}

const SLOP = 4

/** Follows the pointer of a press over the whole page. Answers how to break it off. */
export function followHand(press: PointerEvent, { begin, move, end }: Hand): () => void {
  const listening = new AbortController()
  const { signal } = listening
  let hasBegun = false

  function finish(isKept: boolean) {
    if (signal.aborted) return
    listening.abort()
    if (hasBegun) end(isKept)
  }

  const ofPress = (run: (event: PointerEvent) => void) => (event: PointerEvent) => {
    if (event.pointerId === press.pointerId) run(event)
  }
  window.addEventListener(
    'pointermove',
    ofPress((event) => {
      if (!hasBegun) {
        const way = Math.hypot(event.clientX - press.clientX, event.clientY - press.clientY)
        if (way < SLOP) return
        hasBegun = true
        begin()
      }
      move(event)
    }),
    { signal },
  )
  const lifted = ofPress(({ type }) => finish(type === 'pointerup'))
  window.addEventListener('pointerup', lifted, { signal })
  window.addEventListener('pointercancel', lifted, { signal })
  window.addEventListener('keydown', ({ key }) => key === 'Escape' && finish(false), { signal })
  return () => finish(false)
}
