import { watch } from 'vue'
// @ts-expect-error The library has no types for this file, because it doesn't export it.
import { context } from '../../node_modules/reka-ui/dist/DismissableLayer/context.js' // eslint-disable-line no-restricted-imports

/**
 * Fixes a memory leak. A reactive set keeps a reference to everything that was ever looked up in
 * it, and the library looks up each dialog and menu in this one. So closed dialogs would stay in
 * memory with all their content. A new set frees them. This file can be deleted once the test of
 * closed dialogs in `tests/devices.spec.ts` passes without it.
 */
watch(
  () => context.layersWithOutsidePointerEventsDisabled.size,
  (open) => {
    if (!open) context.layersWithOutsidePointerEventsDisabled = new Set()
  },
  { flush: 'post' },
)
