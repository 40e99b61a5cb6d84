import { computed, type Ref } from 'vue'
import { useWidth } from '@/ui/useWidth'
import type { PanelPage } from '../types'
import { gridOf } from './panelGrid'

/** A tile can't be narrower. */
const LEAST_CELL = 124

/** A page's grid, and how much smaller all of it is drawn where its cells are narrower than a tile. */
export function usePanelGrid(page: () => PanelPage, frame: Readonly<Ref<HTMLElement | null>>) {
  const grid = computed(() => gridOf(page()))
  const width = useWidth(frame)
  /** The style of what fills a cell. Not `zoom`, since Safari shrinks some letters twice by it. */
  const shrunk = computed(() => {
    const cell = width.value / grid.value.columns - grid.value.gap
    if (width.value === 0 || cell >= LEAST_CELL) return undefined
    const scale = Math.max(0.5, cell / LEAST_CELL)
    const size = `${100 / scale}%`
    return { width: size, height: size, transform: `scale(${scale})`, transformOrigin: '0 0' }
  })
  return { grid, shrunk }
}
