/*
 * Checks where the focus goes when the focused element is deleted, replaced or renamed. The tests
 * press Enter on buttons, confirm in the alert dialog where there is one, and then look at the
 * focused element. The heir is the next row, else the last one left, else a control that outlives
 * the list. The other tests cover controls that change in place and a field that takes the focus
 * on opening.
 */
import type { Locator, Page } from '@playwright/test'
import { routinesOfHome } from '../hub/home/routines'
import { expect, signIn, test } from './hub'

/*
 * Users without a mouse lose their place on the page if a deleted element takes the focus with it.
 */

const answerYes = async (page: Page) => {
  // `press` focuses the button before it sends the key, so the focus is inside the dialog when
  // that closes.
  const yes = page.getByRole('alertdialog').getByRole('button', { name: 'Delete', exact: true })
  await yes.press('Enter')
}
/**
 * True only if the row itself has the focus, not a button inside it. It looks once, so callers
 * poll.
 */
const hasFocus = (row: Locator) => row.evaluate((element) => element === document.activeElement)

for (const [path, rows, bin] of [
  ['/alarms', 'main ul > li', 'Delete'],
  ['/timers', 'main ul > li', 'Delete'],
  ['/reminders', 'main ul > li', 'Delete'],
  ['/notes', 'main [data-rows] > *', 'Delete note'],
  ['/shopping', 'main [data-rows] > *', 'Delete list'],
  ['/settings/routines', 'main [data-rows] > *', 'Delete'],
] as const) {
  test(`on ${path} the focus moves to the next row after one is deleted`, async ({ page, hub }) => {
    await signIn(page, hub)
    await page.goto(path)
    const list = page.locator(rows)
    const button = page.getByRole('button', { name: bin, exact: true })
    // The first row with a delete button need not be the first row of the list, which is why its
    // position is read below.
    const row = list.filter({ has: button }).first()
    await expect(row).toBeVisible()
    const before = await list.count()
    const at = await row.evaluate((element) =>
      [...element.parentElement!.children].indexOf(element),
    )
    await row.getByRole('button', { name: bin, exact: true }).press('Enter')
    await answerYes(page)
    await expect(list).toHaveCount(before - 1)
    // One row fewer is left, so the last index is `before - 2`. Of three rows, deleting index 0
    // leaves the heir at 0, while deleting index 2 gives min(2, 1) = 1. The page needs at least
    // two rows at the start.
    await expect.poll(() => hasFocus(list.nth(Math.min(at, before - 2)))).toBe(true)
  })
}

test('after the last row is deleted the focus moves to the button for a new one, even if the hub is slow', async ({
  page,
  hub,
}) => {
  await signIn(page, hub)
  await page.goto('/settings/routines')
  const routines = routinesOfHome(hub.home.devices)
  const rows = page.locator('main [data-rows] > *')
  await expect(rows.first()).toBeVisible()
  for (let left = await rows.count(); left > 0; left--) {
    // The row doesn't tell its id, so the deletion of every routine is held. The dialog must close
    // while the answer is still out, and the row count is checked only after the release.
    const holds = routines.map(({ id }) => hub.faults.hold(`DELETE /routines/${id}`))
    await rows.last().getByRole('button', { name: 'Delete' }).press('Enter')
    await answerYes(page)
    await expect(page.getByRole('alertdialog')).toBeHidden()
    holds.forEach((release) => release())
    await expect(rows).toHaveCount(left - 1)
    // The last row is deleted each time, so the one above it inherits the focus. In the final
    // round no row is left, and the button below takes over.
    if (left > 1) await expect.poll(() => hasFocus(rows.last())).toBe(true)
  }
  const add = page.getByRole('main').getByRole('button', { name: 'Create Routine' })
  await expect(add).toBeFocused()
})

test('after a scene is deleted in its dialog, the focus moves to the next scene', async ({
  page,
  hub,
}) => {
  await signIn(page, hub)
  await page.goto('/settings/scenes')
  const tiles = page.locator('main [data-rows]').first().locator('> *')
  // A second tile must be there, or no neighbour could inherit the focus.
  await expect(tiles.nth(1)).toBeVisible()
  const before = await tiles.count()
  await tiles.first().getByRole('button', { name: 'Edit scene' }).press('Enter')
  await page.getByRole('dialog').getByRole('button', { name: 'Delete Scene' }).press('Enter')
  await answerYes(page)
  await expect(tiles).toHaveCount(before - 1)
  await expect.poll(() => hasFocus(tiles.first())).toBe(true)
})

test('after a widget is deleted the focus moves to the next one, and after the last to the menu', async ({
  page,
  hub,
}) => {
  // Two widgets are left before the page loads, so the loop below covers both cases: a widget with
  // a successor and the last one.
  hub.home.dashboards.find(({ id }) => id === 'upstairs')!.widgets.splice(2)
  await signIn(page, hub)
  await page.goto('/dashboards/upstairs')
  const actions = page.getByRole('button', { name: 'Dashboard actions' })
  await actions.click()
  await page.getByRole('menuitem', { name: 'Toggle edit mode' }).click()
  const widget = (id: number) => page.locator(`[data-widget=upstairs-${id}]`)
  for (const [id, heir] of [
    [1, widget(2)],
    [2, actions],
  ] as const) {
    await widget(id).getByRole('button', { name: 'Delete Widget' }).press('Enter')
    await answerYes(page)
    await expect(widget(id)).toHaveCount(0)
    await expect(heir).toBeFocused()
  }
})

test('after an album is deleted on its own page, the focus moves to the page behind', async ({
  page,
  hub,
}) => {
  await signIn(page, hub)
  await page.goto('/gallery')
  await page.getByRole('tab', { name: 'Albums' }).click()
  const album = page.getByRole('button', { name: /^Birthdays/ })
  await album.press('Enter')
  await page.getByRole('main').getByRole('button', { name: 'Delete' }).press('Enter')
  await answerYes(page)
  await expect(page.getByRole('tab', { name: 'Albums' })).toBeVisible()
  await expect(album).toBeHidden()
  await expect(page.getByRole('main')).toBeFocused()
})

test('a timer keeps the focus when its buttons change', async ({ page, hub }) => {
  await signIn(page, hub)
  await page.goto('/timers')
  const timer = page
    .getByRole('listitem')
    .filter({ has: page.getByLabel('Pause', { exact: true }) })
  // The locator above finds timers by their pause button and is evaluated anew on each use. Once
  // paused, this timer no longer matches, so its name is kept to find it again.
  const name = await timer.first().locator('p').first().textContent()
  await timer.first().getByRole('button', { name: 'Pause', exact: true }).press('Enter')
  await expect(page.locator('button:focus')).toHaveAccessibleName('Play')
  const paused = page.getByRole('listitem').filter({ hasText: name! })
  await paused.getByRole('button', { name: 'Reset' }).press('Enter')
  await expect(paused.getByRole('button', { name: 'Reset' })).toBeHidden()
  // The reset button disappears while it has the focus, which must then move to something else in
  // the same timer.
  await expect(paused.locator(':focus')).toBeVisible()
})

test('the field of a new calendar has the focus each time it opens', async ({ page, hub }) => {
  await signIn(page, hub)
  await page.goto('/calendar')
  for (const name of ['Choir', 'Garden']) {
    await page.getByRole('button', { name: 'Add calendar' }).click()
    // The keys go to whatever has the focus, so the value proves where it was. The second round
    // expects just Garden, not ChoirGarden, so the field must also open empty.
    await page.keyboard.type(name)
    await expect(page.getByLabel('Calendar name')).toHaveValue(name)
    await page.keyboard.press('Escape')
  }
})

test('a button that begins and ends something keeps the focus', async ({ page, hub }) => {
  await signIn(page, hub)
  const focused = page.locator('button:focus')
  for (const [path, begin, end] of [
    ['/integrations/zwave/zwave', '+ Include Device', 'Stop Inclusion'],
    ['/integrations/zigbee/zigbee', '+ Add Device', /^Stop Pairing/],
    ['/rooms', 'Collapse', 'Expand'],
  ] as const) {
    await page.goto(path)
    await page.getByRole('button', { name: begin, exact: true }).press('Enter')
    await expect(focused).toHaveAccessibleName(end)
    // The locator is evaluated again here, so Enter reaches whichever button has the focus now. If
    // the focus were lost after the first press, nothing would be found.
    await focused.press('Enter')
    await expect(focused).toHaveAccessibleName(begin)
  }
})
