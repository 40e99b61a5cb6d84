import { mergeOwnItems } from '@/core/mergeOwnItems'
import { isSameValue, mergeOwnChanges } from '@/core/mergeOwnChanges'
import { gridOf } from '../pages/panelGrid'
import type { PanelPage, PanelWidget } from '../types'
import { resolveWidgetOverlaps } from './gridPlaces'

type Pages = readonly PanelPage[]

/** Merges the user's changes to a panel's pages into the pages that the hub has now. */
export const mergeOwnPages = (
  current: Pages,
  original: Pages,
  edited: Pages,
  attempts: readonly Pages[] = [],
) => mergeOwnItems(current, original, edited, attempts, mergeOwnPage)

function mergeOwnPage(
  current: PanelPage,
  original: PanelPage,
  edited: PanelPage,
  attempts: readonly PanelPage[] = [],
): PanelPage {
  const page = mergeOwnChanges(current, original, edited, attempts)
  const widgetsOf = ({ widgets = [] }: PanelPage) => widgets
  const widgets = mergeOwnItems(
    widgetsOf(current),
    widgetsOf(original),
    widgetsOf(edited),
    attempts.map(widgetsOf),
  )
  // Two users may have put widgets into the same cells, so move overlapping widgets apart. But if
  // all widgets are exactly where one of the users has put them, leave them there.
  const isFromOneUser = [current, edited].some((version) =>
    isSameValue(placesOf(widgetsOf(version)), placesOf(widgets)),
  )
  return {
    ...page,
    widgets: isFromOneUser ? widgets : resolveWidgetOverlaps(widgets, gridOf(page)),
  }
}

const placesOf = (widgets: readonly PanelWidget[]) =>
  widgets.map(({ id, col, row, colSpan = 1, rowSpan = 1 }) => ({ id, col, row, colSpan, rowSpan }))
