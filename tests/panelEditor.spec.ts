/*
 * Edits panels in the settings and compares what the page shows with what the hub has stored. Each
 * test signs in, works through the page, and reads or alters the records in hub.home, which are
 * the hub's own objects. Changes made there before the editor opens prepare a case, and changes
 * made later stand for another user. hub.faults delays, loses or fails chosen requests, and has to
 * be set before the click that sends them.
 */
import { io } from 'socket.io-client'
import type { PanelPage } from '@/panel/types'
import { issueToken } from '../hub/sessions'
import { expect, signIn, test } from './hub'

test('an edited page is on the panel as soon as it is saved', async ({ page, hub }) => {
  const heard: PanelPage[][] = []
  // Connects as the panel itself, with a token for its ID, so the test hears what a real terrace
  // panel would hear. It connects before the first edit, so that no update is missed.
  const panel = io(hub.url, {
    auth: { token: issueToken('panel', 'terrace-panel') },
    transports: ['websocket'],
  })
  // An update may carry only settings and no pages, and such a one is left out.
  panel.on('touch:config:updated', ({ pages }) => pages && heard.push(pages))

  await signIn(page, hub)
  await page.goto('/settings/touch')
  const row = page.getByRole('listitem').filter({ hasText: 'Terrace Panel' })
  await row.getByRole('link', { name: 'Edit' }).click()
  const tabs = page.getByRole('navigation', { name: 'Pages' })
  await tabs.getByRole('button', { name: 'Add page' }).click()
  const saved = page.getByText('Saved!')
  // Adding a page saves it at once, so this waits for that save before the page is renamed.
  await expect(saved).toBeVisible()
  await tabs.getByRole('button', { name: 'New Page' }).dblclick()
  // Nothing is cleared first, so the rename field must have its old text selected for the name to
  // become exactly "Evenings".
  await page.keyboard.type('Evenings')
  await page.keyboard.press('Enter')

  // The second click must not add another clock.
  await page.getByRole('button', { name: 'Time & Date' }).dblclick()
  await page.getByRole('button', { name: 'Device Button' }).click()
  const picker = page.getByRole('dialog', { name: 'Pick Device' })
  await picker.getByRole('searchbox').fill('awn')
  await picker.getByRole('button', { name: 'Awning' }).click()
  const clock = page.getByRole('button', { name: 'Time & Date', exact: true, pressed: false })
  const awning = page.getByRole('button', { name: 'Device Button: Terrace Awning', exact: true })
  // Both places are measured before the mouse goes down, because widgets may move during the drag.
  const [from, to] = [(await clock.boundingBox())!, (await awning.boundingBox())!]
  await page.mouse.move(from.x + 20, from.y + 20)
  await page.mouse.down()
  // Moves in five steps, so the page sees a drag under way and not a single jump. A clock at x =
  // 100 is grabbed at x = 120, and it is released 40 pixels inside the awning's button.
  await page.mouse.move(to.x + 40, to.y + 40, { steps: 5 })
  await page.mouse.up()
  await page.getByRole('button', { name: 'Save' }).click()

  // The clock is dropped on the awning's button, and both end up side by side in row 1, in columns
  // 2 and 3.
  const arranged = {
    name: 'Evenings',
    widgets: [
      { widgetType: 'time', col: 2, row: 1 },
      { widgetType: 'device-button', widgetConfig: { deviceId: 'awning' }, col: 3, row: 1 },
    ],
  }
  // Looks at the last page of the latest update. Adding the page has already caused a save, so an
  // earlier update may still have the old name, and the poll goes on until the arranged page
  // arrives. Before the first update, the value is undefined.
  await expect.poll(() => heard.at(-1)?.at(-1)).toMatchObject(arranged)
  const kept = hub.home.panels.find(({ id }) => id === 'terrace-panel')!.pages!
  expect(kept).toHaveLength(2)
  expect(kept[1]).toMatchObject(arranged)
  expect(JSON.stringify(kept)).not.toContain('new-')
  panel.close()
})

test('a double click on a page’s tab renames the page, and one on its delete button only deletes that page', async ({
  page,
  hub,
}) => {
  await signIn(page, hub)
  await page.goto('/settings/touch')
  const row = page.getByRole('listitem').filter({ hasText: 'Hall Panel' })
  await row.getByRole('link', { name: 'Edit' }).click()
  const tabs = page.getByRole('navigation', { name: 'Pages' })
  const downstairs = tabs.getByRole('button', { name: 'Downstairs' })
  const { width, height } = (await downstairs.boundingBox())!
  // After the first click, the delete button is in this place.
  await downstairs.dblclick({ position: { x: width - 5, y: height / 2 } })
  // Shows that the second click renamed the page and didn't reach the delete button that had
  // appeared under the pointer.
  await expect(tabs.getByLabel('Page name')).toBeFocused()
  await page.keyboard.press('Escape')
  const add = tabs.getByRole('button', { name: 'Add page' })
  // Once the delete button is gone, "Add page" covers the whole window, so that the second click
  // hits it.
  await tabs.evaluate((row) => {
    const style = document.createElement('style')
    // The rule takes effect only while the navigation has no delete button, so the first click
    // still meets the normal layout.
    style.textContent =
      'nav:not(:has([aria-label="Delete page"])) > [aria-label="Add page"] { position: fixed !important; inset: 0; width: auto; height: auto }'
    row.append(style)
  })
  await tabs.getByRole('button', { name: 'Delete page' }).dblclick()
  await expect(downstairs).toHaveCount(0)
  await expect(add).toBeVisible()
  await expect(tabs.getByRole('button', { name: 'New Page' })).toHaveCount(0)
  // Deleting changes only the editor's copy until the user saves, so no request may have been
  // sent.
  expect(hub.journal.of('PUT /touch-panels/hall-panel/pages')).toEqual([])
})

test('a widget whose device was deleted can be found and removed', async ({ page, hub }) => {
  const { widgets } = hub.home.panels.find(({ id }) => id === 'hall-panel')!.pages![0]!
  const button = widgets!.find(({ widgetType }) => widgetType === 'device-button')!
  // This ID stands for a device that is gone. The widget then has no device name to show, so its
  // label is just "Device Button", without a colon and a name after it.
  button.widgetConfig = { deviceId: 'deleted' }
  await signIn(page, hub)
  await page.goto('/settings/touch/hall-panel')
  // Found by its ID, because the label is the same for any such button.
  const widget = page.locator(`[data-widget="${button.id}"]`)
  await expect(widget).toHaveText('Device Button')
  await widget.hover()
  await page.getByRole('button', { name: 'Remove Device Button', exact: true }).click()
  await expect(widget).toBeHidden()
})

test('the editor asks before it discards unsaved changes to a panel', async ({ page, hub }) => {
  await signIn(page, hub)
  await page.goto('/settings/touch/kitchen-panel')
  await page.getByRole('button', { name: 'Weather', exact: true }).hover()
  // Leaves an unsaved change, without which neither of the questions below would appear.
  await page.getByRole('button', { name: 'Remove Weather' }).click()
  await page.getByRole('link', { name: 'Settings', exact: true }).click()
  const question = page.getByRole('alertdialog', { name: 'Discard unsaved changes?' })
  await question.getByRole('button', { name: 'Cancel' }).click()
  await expect(page).toHaveURL(/kitchen-panel$/)
  const panels = page.getByRole('navigation', { name: 'Panels' })
  // Switching to another panel would lose the change just as leaving the page does, so it must ask
  // as well.
  await panels.getByRole('button', { name: 'Hall Panel' }).click()
  await question.getByRole('button', { name: 'Discard' }).click()
  await expect(page.getByRole('heading', { name: 'Hall Panel' })).toBeVisible()
  // After the discard nothing is unsaved, so this leaves without another question.
  await page.getByRole('button', { name: 'Back to the panels' }).click()
  await expect(page).toHaveURL(/settings\/touch$/)
})

test('the user can leave during a slow save after a question, or as soon as the save ends', async ({
  page,
  hub,
}) => {
  await signIn(page, hub)
  await page.goto('/settings/touch/kitchen-panel')
  await page.getByRole('button', { name: 'Weather', exact: true }).hover()
  await page.getByRole('button', { name: 'Remove Weather' }).click()
  // Holds the save open until release is called, so the steps in between happen while it is still
  // under way.
  const release = hub.faults.hold('PUT /touch-panels/kitchen-panel')
  await page.getByRole('button', { name: 'Save', exact: true }).click()
  const back = page.getByRole('button', { name: 'Back to the panels' })
  await back.click()
  const question = page.getByRole('alertdialog', { name: 'Leave before your changes are saved?' })
  await question.getByRole('button', { name: 'Cancel' }).click()
  await expect(question).toBeHidden()
  // The question is left open on purpose. When the save ends, there is nothing more to ask, and
  // the editor must leave without an answer.
  await back.click()
  await expect(question).toBeVisible()
  release()
  await expect(page).toHaveURL(/settings\/touch$/)
})

// Runs the same story twice. If the hub gives out new IDs at each save, the editor can't recognise
// its page by the ID it knew, and still must not add it a second time.
for (const renewIds of [false, true]) {
  const which = renewIds ? 'that gives pages new IDs at each save ' : ''
  test(`a hub ${which}saves a new page only once, even if its response was lost`, async ({
    page,
    hub,
  }) => {
    const saving = 'PUT /touch-panels/terrace-panel/pages'
    hub.faults.renewIds = renewIds
    // The hub carries out the save but the browser never gets the answer. That is why the page
    // reports an error while the record below already has two pages.
    hub.faults.lose(saving)
    await signIn(page, hub)
    await page.goto('/settings/touch/terrace-panel')
    const tabs = page.getByRole('navigation', { name: 'Pages' })
    await tabs.getByRole('button', { name: 'Add page' }).click()
    await expect(page.getByText('API error: 504')).toBeVisible()
    const panel = hub.home.panels.find(({ id }) => id === 'terrace-panel')!
    expect(panel.pages).toHaveLength(2)
    // Stands for a page that another user adds in the meantime. The next save must keep it,
    // although this editor has never seen it.
    panel.pages!.push({ ...panel.pages![0]!, id: 'theirs', name: 'Theirs', sortOrder: 2 })

    await tabs.getByRole('button', { name: 'Settings' }).click()
    // Moves the new page to the first place, so the order has to survive the merge with the hub's
    // pages too.
    await page.getByRole('button', { name: 'Move New Page with the arrow keys' }).press('Home')
    const release = hub.faults.hold(saving)
    const save = page.getByRole('button', { name: 'Save', exact: true })
    await save.click()
    const name = page.getByLabel('Page name').first()
    // The name changes while the save is under way, so that save can't contain it. When it ends,
    // the editor must not put the old name back or take the focus away.
    await name.fill('Guests')
    release()
    await expect(page.getByText('Saved!')).toBeVisible()
    await expect(tabs.getByRole('button', { name: /Guests|Terrace|Theirs/ })).toHaveText([
      /Guests/,
      /Terrace/,
      /Theirs/,
    ])
    await expect(name).toBeFocused()
    // Only this second save sends the name "Guests". Exactly three names in the list show that the
    // lost response led to no duplicate.
    await save.click()
    await expect
      .poll(() => panel.pages!.map((item) => item.name))
      .toEqual(['Guests', 'Terrace', 'Theirs'])
  })
}

test('a new panel gets its PIN even if the list of panels fails to load', async ({ page, hub }) => {
  await page.clock.install()
  await signIn(page, hub)
  await page.goto('/settings/touch')
  await expect(page.getByText('Hall Panel')).toBeVisible()
  await page.getByRole('button', { name: 'Add Device' }).click()
  await page.getByLabel('Panel name').fill('Garage Panel')
  // Only the first request for a PIN fails. By then the panel has been created, so the second
  // click must get a PIN for that same panel.
  hub.faults.fail('POST /auth/panel/generate-pin', 503, { error: 'Not now' })
  // The count of 99 is more than the test uses up, so the list keeps failing until the faults are
  // cleared.
  hub.faults.fail('GET /touch-panels', 503, { error: 'The panels are silent' }, 99)
  const generate = page.getByRole('button', { name: 'Generate PIN' })
  await generate.click()
  await expect(page.getByRole('dialog')).toContainText('Not now')
  await generate.click()
  await expect(page.getByRole('status').filter({ hasText: /^\d{6}$/ })).toBeVisible()
  const pin = await page.locator('output').innerText()
  const garage = hub.home.panels.find(({ name }) => name === 'Garage Panel')!
  // The PIN on the screen must lead to the panel that was created, and not just look like one.
  expect(hub.home.panelPins.get(pin)).toMatchObject({ panelId: garage.id })
  expect(garage.roomId).toBeNull()
  await page.getByRole('button', { name: 'Got it' }).click()
  const failure = page.getByText('The panels are silent')
  await expect(failure).toBeVisible()
  hub.faults.clear()
  // The list is loaded again after a while without a click, so moving the clock by ten seconds is
  // enough.
  await page.clock.fastForward('00:10')
  await expect(page.getByText('Garage Panel')).toBeVisible()
  await expect(failure).toBeHidden()
})

test('a new panel doesn’t replace one of the same name that another user has added meanwhile', async ({
  page,
  hub,
}) => {
  await signIn(page, hub)
  await page.goto('/settings/touch')
  // The list must be loaded before the other panel is added, so that this page doesn't know about
  // it.
  await expect(page.getByText('Hall Panel')).toBeVisible()
  const theirs = { ...hub.home.panels[0]!, id: 'theirs', name: 'Garage Panel', roomId: 'kitchen' }
  // The hub gets a copy, so theirs stays as it was and can show below whether the hub's record was
  // changed.
  hub.home.panels.push({ ...theirs })
  await page.getByRole('button', { name: 'Add Device' }).click()
  await page.getByLabel('Panel name').fill('Garage Panel')
  hub.faults.fail('POST /auth/panel/generate-pin', 503, { error: 'Not now' })
  const generate = page.getByRole('button', { name: 'Generate PIN' })
  await generate.click()
  await expect(page.getByRole('dialog')).toContainText('Not now')
  await generate.click()
  await expect(page.getByRole('status').filter({ hasText: /^\d{6}$/ })).toBeVisible()
  const named = hub.home.panels.filter(({ name }) => name === 'Garage Panel')
  // The room tells the two apart: theirs is in the kitchen, and the new one has none. Exactly two
  // entries also show that the second attempt neither took over the other user's panel nor created
  // a third.
  expect(named).toEqual([theirs, expect.objectContaining({ roomId: null })])
})
