import { withOwnItems } from '@/core/ownItems'
import { saysSame, withOwnChanges } from '@/core/ownChanges'
import { gridOf } from '../pages/panelGrid'
import type { PanelPage, PanelWidget } from '../types'
import { resolveWidgetOverlaps } from './gridPlaces'

type Pages = readonly PanelPage[]

/** Merges the user's changes to a panel's pages into the pages that the hub has now. */
export const withOwnPages = (
  now: Pages,
  before: Pages,
  mine: Pages,
  tried: readonly Pages[] = [],
) => withOwnItems(now, before, mine, tried, withOwnPage)

function withOwnPage(
  now: PanelPage,
  before: PanelPage,
  mine: PanelPage,
  tried: readonly PanelPage[] = [],
): PanelPage {
  const page = withOwnChanges(now, before, mine, tried)
  const widgetsOf = ({ widgets = [] }: PanelPage) => widgets
  const widgets = withOwnItems(
    widgetsOf(now),
    widgetsOf(before),
    widgetsOf(mine),
    tried.map(widgetsOf),
  )
  // If two users have put widgets into the same cells, move them apart. If the places are exactly
  // those of one user, keep them as they are.
  const isOneOnes = [now, mine].some((other) =>
    saysSame(placesOf(widgetsOf(other)), placesOf(widgets)),
  )
  return { ...page, widgets: isOneOnes ? widgets : resolveWidgetOverlaps(widgets, gridOf(page)) }
}

const placesOf = (widgets: readonly PanelWidget[]) =>
  widgets.map(({ id, col, row, colSpan = 1, rowSpan = 1 }) => ({ id, col, row, colSpan, rowSpan }))
