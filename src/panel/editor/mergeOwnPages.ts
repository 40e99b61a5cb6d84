import { mergeOwnItems } from '@/core/mergeOwnItems'
import { isSameValue, mergeOwnChanges } from '@/core/mergeOwnChanges'
import { gridOf } from '../pages/panelGrid'
import type { PanelPage, PanelWidget } from '../types'
import { resolveWidgetOverlaps } from './gridPlaces'

type Pages = readonly PanelPage[]

/** Merges the user's changes to a panel's pages into the pages that the hub has now. */
export const mergeOwnPages = (
  now: Pages,
  before: Pages,
  mine: Pages,
  attempts: readonly Pages[] = [],
) => mergeOwnItems(now, before, mine, attempts, mergeOwnPage)

function mergeOwnPage(
  now: PanelPage,
  before: PanelPage,
  mine: PanelPage,
  tried: readonly PanelPage[] = [],
): PanelPage {
  const page = mergeOwnChanges(now, before, mine, tried)
  const widgetsOf = ({ widgets = [] }: PanelPage) => widgets
  const widgets = mergeOwnItems(
    widgetsOf(now),
    widgetsOf(before),
    widgetsOf(mine),
    tried.map(widgetsOf),
  )
  // If two users have put widgets into the same cells, move them apart. If all places are those of
  // one user, nothing has collided, so keep them as they are.
  const isFromOneUser = [now, mine].some((other) =>
    isSameValue(placesOf(widgetsOf(other)), placesOf(widgets)),
  )
  return {
    ...page,
    widgets: isFromOneUser ? widgets : resolveWidgetOverlaps(widgets, gridOf(page)),
  }
}

const placesOf = (widgets: readonly PanelWidget[]) =>
  widgets.map(({ id, col, row, colSpan = 1, rowSpan = 1 }) => ({ id, col, row, colSpan, rowSpan }))
