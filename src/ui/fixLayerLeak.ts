import { watch } from 'vue'
// @ts-expect-error The library has no types for this file, because it doesn't export it.
import { context } from '../../node_modules/reka-ui/dist/DismissableLayer/context.js' // eslint-disable-line no-restricted-imports

/**
 * Fixes a memory leak. Vue's reactive sets keep a reference to everything that was ever looked up
 * in them, and the library looks up each dialog and menu in
 * `layersWithOutsidePointerEventsDisabled`. So closed dialogs would stay in memory with all their
 * content. Replacing the set by a new one frees them. This file can be deleted once the test of
 * closed dialogs in `tests/devices.spec.ts` passes without it.
 */
watch(
  () => context.layersWithOutsidePointerEventsDisabled.size,
  (open) => {
    if (!open) context.layersWithOutsidePointerEventsDisabled = new Set()
  },
  { flush: 'post' },
)
