import { isAtTarget, isMovementKey, moveForward } from './cameraMoves'
import type { BimSceneState } from './sceneState'
import type { World } from './world'

/**
 * In these elements, letters and arrow keys have another function, so they don't move the camera.
 */
const KEYBOARD_ELEMENTS = 'input, textarea, select, [contenteditable], [role=dialog], [role=menu]'

/** Moves the camera by keys and by the wheel. Returns a function that removes the listeners. */
export function listenForCameraInput(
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
      if (
        isCommand ||
        !isMovementKey(key) ||
        (event.target as Element).closest?.(KEYBOARD_ELEMENTS)
      )
        return
      event.preventDefault()
      pressedKeys.add(key)
      wake()
    },
    { signal },
  )
  window.addEventListener('keyup', ({ key }) => pressedKeys.delete(key.toLowerCase()), { signal })
  // If a key is released while another window has the focus, there is no `keyup` event.
  window.addEventListener('blur', () => pressedKeys.clear(), { signal })

  world.renderer.domElement.addEventListener(
    'wheel',
    (event) => {
      if (!isAtTarget(world)) return
      event.preventDefault()
      event.stopImmediatePropagation()
      groundMode.value = true
      moveForward(world, event.deltaY)
    },
    { signal, capture: true, passive: false },
  )

  return () => {
    listening.abort()
    pressedKeys.clear()
  }
}
