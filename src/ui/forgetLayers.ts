import { watch } from 'vue'
// @ts-expect-error The library keeps it to itself.
import { context } from '../../node_modules/reka-ui/dist/DismissableLayer/context.js' // eslint-disable-line no-restricted-imports

/**
 * A reactive set remembers whatever was looked for in it for as long as it lives: here every dialog
 * and menu that was ever open, with all that it showed. A new set forgets them. This file can go once
 * `tests/devices.spec.ts` finds without it that a closed dialog leaves nothing behind.
 */
watch(
  () => context.layersWithOutsidePointerEventsDisabled.size,
  (open) => {
    if (!open) context.layersWithOutsidePointerEventsDisabled = new Set()
  },
  { flush: 'post' },
)
