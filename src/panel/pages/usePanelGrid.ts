import { computed, type Ref } from 'vue'
import { useWidth } from '@/ui/useWidth'
import type { PanelPage } from '../types'
import { gridOf } from './panelGrid'

/** The minimum width of a device's tile, in pixels. */
const MIN_CELL_WIDTH = 124

/**
 * Returns a page's grid. If the grid's cells are narrower than `MIN_CELL_WIDTH`, it also returns a
 * style that shrinks the content of the cells.
 */
export function usePanelGrid(page: () => PanelPage, frame: Readonly<Ref<HTMLElement | null>>) {
  const grid = computed(() => gridOf(page()))
  const width = useWidth(frame)
  /**
   * The style for the content of each cell. It scales by `transform`, because with `zoom`, Safari
   * would shrink some texts twice.
   */
  const shrinkStyle = computed(() => {
    const cellWidth = width.value / grid.value.columns - grid.value.gap
    if (width.value === 0 || cellWidth >= MIN_CELL_WIDTH) return undefined
    const scale = Math.max(0.5, cellWidth / MIN_CELL_WIDTH)
    const size = `${100 / scale}%`
    return { width: size, height: size, transform: `scale(${scale})`, transformOrigin: '0 0' }
  })
  return { grid, shrinkStyle }
}
