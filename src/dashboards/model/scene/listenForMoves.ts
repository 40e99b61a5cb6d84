import { isAtTarget, isMovementKey, walk } from './moves'
import type { BimSceneState } from './sceneState'
import type { World } from './world'

/** Where letters and arrows mean something else. */
const TYPING = 'input, textarea, select, [contenteditable], [role=dialog], [role=menu]'

/** Walking by keys and by the wheel, while the model is on the screen. Answers how to end it. */
export function listenForMoves(
  world: World,
  { pressedKeys, groundMode }: BimSceneState,
  wake: () => void,
) {
  const listening = new AbortController()
  const { signal } = listening

  window.addEventListener(
    'keydown',
    (event) => {
      const key = event.key.toLowerCase()
      const isCommand = event.ctrlKey || event.metaKey || event.altKey
      if (isCommand || !isMovementKey(key) || (event.target as Element).closest?.(TYPING)) return
      event.preventDefault()
      pressedKeys.add(key)
      wake()
    },
    { signal },
  )
  window.addEventListener('keyup', ({ key }) => pressedKeys.delete(key.toLowerCase()), { signal })
  // Nobody tells when a key is let go of in another window.
  window.addEventListener('blur', () => pressedKeys.clear(), { signal })

  world.renderer.domElement.addEventListener(
    'wheel',
    (event) => {
      if (!isAtTarget(world)) return
      event.preventDefault()
      event.stopImmediatePropagation()
      groundMode.value = true
      walk(world, event.deltaY)
    },
    { signal, capture: true, passive: false },
  )

  return () => {
    listening.abort()
    pressedKeys.clear()
  }
}
