/*
 * Sends two or three presses to the same spot and checks that the later ones have no effect on
 * whatever has appeared there. Where the page alone would make a harmful hit a matter of luck, a
 * test stretches a button over the whole window, so that a stray press is certain to meet it.
 * Quick pairs use `dblclick`, while `pressRepeatedly` sets the times of the presses itself and
 * waits for a change between them. Many tests end with an ordinary click, to show that the button
 * isn't blocked for good.
 */
import type { Locator, Page } from '@playwright/test'
import type { RunningHub } from '../hub/server'
import { expect, signIn, test } from './hub'
import { openDeviceSettings } from './openDeviceSettings'

/*
 * Users with trembling hands or a slow tablet often tap twice. The second tap must not hit what the
 * first one has opened.
 */

async function middleOf(place: Locator): Promise<[number, number]> {
  // `boundingBox` measures from the edge of the visible window, so the place has to be scrolled
  // into view first. A hidden place has no box, which makes the next line throw.
  await place.scrollIntoViewIfNeeded()
  const { x, y, width, height } = (await place.boundingBox())!
  // A box at x 100 with a width of 40 gives 120.
  return [x + width / 2, y + height / 2]
}

/**
 * Presses several times in the same place, with a hand that trembles. `times` has the seconds at
 * which the presses count as made, no matter how long `waitForChange` takes on a slow machine.
 */
async function pressRepeatedly(
  page: Page,
  [x, y]: [number, number],
  waitForChange: () => unknown,
  times = [0, 0.2],
) {
  // `page.mouse` can't set the time of a press, so the events are sent through the browser's
  // debugging protocol.
  const browser = await page.context().newCDPSession(page)
  // The protocol expects seconds, whereas `Date.now` gives milliseconds.
  const now = Date.now() / 1000
  // The mouse moves once, before the first press. A move in between would end the series.
  await page.mouse.move(x, y)
  for (const timestamp of times.map((time) => now + time)) {
    // The first time is 0 and equals `now`, so that press is made at once. With 0, 0.3 and 0.6 the
    // function waits twice, before the second and the third press.
    if (timestamp > now) await waitForChange()
    // `clickCount` stays 1, so the browser reports separate clicks and no double click. The page
    // has to recognise the series by itself.
    const press = { x, y, timestamp, button: 'left', clickCount: 1 } as const
    await browser.send('Input.dispatchMouseEvent', { ...press, type: 'mousePressed' })
    // Lets go 12 pixels further to the right, as a trembling hand does. The place therefore needs
    // some room on that side.
    await browser.send('Input.dispatchMouseEvent', { ...press, type: 'mouseReleased', x: x + 12 })
  }
}

/**
 * Relies on the lock's first value being the one that says whether the door is unlocked.
 */
const isFrontDoorUnlocked = (hub: RunningHub) =>
  hub.home.devices.find(({ id }) => id === 'front-door')!.values[0]!.currentValue

/** Waits until a dialog accepts presses, without moving the mouse. */
async function waitForGuards(page: Page) {
  // `all` doesn't wait and would return an empty list if no guard existed yet, so the first one is
  // awaited here.
  await page.locator('.animate-guard').first().waitFor({ state: 'attached' })
  // A guard catches presses until its `pointer-events` become `none`. After that they reach the
  // dialog.
  for (const guard of await page.locator('.animate-guard').all())
    await expect(guard).toHaveCSS('pointer-events', 'none')
}

test('a second tap neither uses nor closes the dialog that the first one opened', async ({
  page,
  hub,
}) => {
  await signIn(page, hub)
  await page.goto('/security')
  const away = page.getByRole('article', { name: 'House' }).getByRole('button', { name: 'Away' })
  const dialog = page.getByRole('dialog')
  const progress = dialog.getByRole('status')

  // Measured before the dialog opens. Later this point lies beside the dialog, on the veil that
  // closes it.
  const onVeil = await middleOf(away)
  await away.click()
  // Digits count as soon as the dialog has stopped moving, taps beside the dialog only later.
  const guards = page.locator('[data-dialog-guard]')
  await expect(guards.first()).toHaveCSS('animation-delay', '0.4s')
  await expect(guards.last()).toHaveCSS('animation-delay', '0.2s')
  const digit = dialog.getByRole('button', { name: '5', exact: true })
  await digit.click()
  await expect(progress).toHaveText('1 of 6 digits entered')
  // Measured while the dialog is open, to press where the digit will appear the next time.
  const onDigit = await middleOf(digit)
  await page.keyboard.press('Escape')
  await expect(dialog).toBeHidden()

  // Spreads the button over the whole window, so a press at either point opens the dialog. The
  // second press then falls on the digit or on the veil.
  await away.evaluate((button) => {
    Object.assign(button.style, { position: 'fixed', inset: '0', zIndex: '1' })
  })
  for (const [x, y] of [onDigit, onVeil]) {
    await page.mouse.dblclick(x, y)
    // A key press isn't a second tap, so it counts at once.
    await page.keyboard.press('7')
    // One digit means that just the key counted. A hit on the digit would make it two, and a hit
    // on the veil would have closed the dialog.
    await expect(progress).toHaveText('1 of 6 digits entered')
    await page.keyboard.press('Escape')
    await expect(dialog).toBeHidden()
  }

  // Nor does the third press of a slow triple tap.
  await pressRepeatedly(page, onDigit, () => waitForGuards(page), [0, 0.3, 0.6])
  await page.keyboard.press('7')
  await expect(progress).toHaveText('1 of 6 digits entered')
})

/**
 * Makes dialogs ignore presses even if they have been open for a while. The returned function ends
 * that.
 */
async function holdGuards(page: Page) {
  // The guards would end by themselves after a moment. With this delay the test decides when that
  // happens, even on a slow machine.
  const delay = await page.addStyleTag({ content: '.animate-guard { animation-delay: 1000s }' })
  return async () => {
    // Without the added style the normal delay applies again. The caller goes on once the guards
    // have let go.
    await delay.evaluate((style) => (style as Element).remove())
    await waitForGuards(page)
  }
}

test('a digit that was pressed too early can be pressed again at once', async ({ page, hub }) => {
  await signIn(page, hub)
  await page.goto('/security')
  const release = await holdGuards(page)
  const away = page.getByRole('article', { name: 'House' }).getByRole('button', { name: 'Away' })
  await away.click()
  const dialog = page.getByRole('dialog')
  const digit = dialog.getByRole('button', { name: '5', exact: true })
  // The first press meets the guard and does nothing, then the guard is released and the second
  // one follows. It has to count, since the first one hit no button.
  await pressRepeatedly(page, await middleOf(digit), release)
  await expect(dialog.getByRole('status')).toHaveText('1 of 6 digits entered')
})

test('a double tap that begins before a lock’s dialog is ready doesn’t unlock the door', async ({
  page,
  hub,
}) => {
  // Asks the hub and not the page, because what matters is the door's real state.
  const isUnlocked = () => isFrontDoorUnlocked(hub)
  await signIn(page, hub)
  await page.goto('/devices?deviceId=front-door')
  const unlock = page
    .getByRole('dialog')
    .getByRole('button', { name: 'Unlock', exact: true })
    .last()
  await unlock.waitFor()
  const release = await holdGuards(page)
  // The same course as with the digit, but here the second press must not count, as the button
  // unlocks a door.
  await pressRepeatedly(page, await middleOf(unlock), release)
  // That nothing happens can't be awaited, so the hub gets half a second in which a wrong request
  // would arrive.
  await page.waitForTimeout(500)
  expect(isUnlocked()).toBe(false)
  // A deliberate click afterwards has to work as usual.
  await unlock.click()
  await expect.poll(isUnlocked).toBe(true)
})

test('if the first tap closes a dialog or opens a page, the second one hits nothing that appears there', async ({
  page,
  hub,
}) => {
  await signIn(page, hub)
  await page.goto('/security')
  const away = page.getByRole('article', { name: 'House' }).getByRole('button', { name: 'Away' })
  const dialog = page.getByRole('dialog')
  // The stretched button lies behind the dialog. If the second tap reached it after the dialog has
  // closed, the dialog would open again.
  await away.evaluate((button) => {
    Object.assign(button.style, { position: 'fixed', inset: '0', zIndex: '1' })
  })
  await away.click()
  const close = dialog.getByRole('button', { name: 'Close', exact: true })
  // A trial click waits until the button can be pressed but doesn't press it. The quick double
  // click below does no such waiting.
  await close.click({ trial: true })
  await page.mouse.dblclick(...(await middleOf(close)))
  await expect(dialog).toBeHidden()
  await away.click()
  await waitForGuards(page)
  // Click beside the dialog, which closes as soon as the mouse button is down.
  const panel = (await dialog.boundingBox())!
  // Twenty pixels to the left of the panel is outside of it, so the first press closes the dialog.
  await page.mouse.dblclick(panel.x - 20, panel.y + 20)
  await expect(dialog).toBeHidden()
  // A single click still opens the dialog, so the button was protected just for the moment.
  await away.click()
  await expect(dialog).toBeVisible()

  await page.goto('/rooms/overview')
  const room = page.getByRole('link', { name: 'Living Room' }).first()
  const onRoom = await middleOf(room)
  // Between the two presses the new page has to be there. A button over the whole window is then
  // added to it, which the second press would meet wherever it lands.
  await pressRepeatedly(page, onRoom, async () => {
    await expect(page).not.toHaveURL(/overview/)
    await page.getByRole('main').evaluate((main) => {
      const button = document.createElement('button')
      Object.assign(button.style, { position: 'fixed', inset: '0', zIndex: '99' })
      // Leaves a mark on the page if the button is pressed, which is checked at the end.
      button.onclick = () => (main.dataset.pressed = 'true')
      main.append(button)
    })
  })
  await expect(page.getByRole('main')).not.toHaveAttribute('data-pressed')
})

test('a second tap on an option changes nothing beneath the list', async ({ page, hub }) => {
  await signIn(page, hub)
  await page.goto('/calendar')
  await page.getByRole('button', { name: 'New Event' }).click()
  const dialog = page.getByRole('dialog')
  const allDay = page.getByLabel('All day')
  const repeat = dialog.getByRole('combobox', { name: 'Repeat' })
  await repeat.click()
  // Puts the checkbox under the open list over the whole window, so the second tap would certainly
  // switch it once the list is gone.
  await allDay.evaluate((button) => {
    Object.assign(button.style, { position: 'fixed', inset: '0', zIndex: '1' })
  })
  await page.mouse.dblclick(...(await middleOf(page.getByRole('option', { name: 'Daily' }))))
  await expect(repeat).toHaveText(/Daily/)
  await expect(allDay).not.toBeChecked()
})

test.describe('on a phone', () => {
  // The tests in this group run in a narrow window, where the layout differs from that of a
  // tablet.
  test.use({ viewport: { width: 390, height: 844 } })

  test('a second tap on a contact doesn’t start a call', async ({ page, hub }) => {
    // Collects the panels for which the hub was asked to start a call, in the order of the calls.
    const asked: string[] = []
    hub.hub.onSocket<{ panelId: string }>('people:call:panel', ({ panelId }) => {
      asked.push(panelId)
    })
    await signIn(page, hub)
    await page.goto('/intercom')
    const contact = (name: RegExp) => page.getByRole('button', { name })
    // Waits until the contact can be pressed, without opening it yet.
    await contact(/^Hall Panel/).click({ trial: true })
    // As soon as the call button appears, it fills the window. The second tap on the contact would
    // then land on it.
    await page.addStyleTag({
      content: 'section button:has([data-icon=call]) { position: fixed; inset: 0; z-index: 1 }',
    })
    await contact(/^Hall Panel/).dblclick()
    await page.goBack()
    await contact(/^Kitchen Panel/).click()
    await page.getByRole('button', { name: 'Call', exact: true }).click()
    // A call started by the second tap would put the hall's panel first in the list. The kitchen's
    // panel was called on purpose, which shows that calls do arrive here.
    await expect.poll(() => asked).toEqual(['kitchen-panel'])
  })

  test('a second tap on “Next” keeps the form for the new device open', async ({ page, hub }) => {
    await signIn(page, hub)
    await page.goto('/settings/devices')
    await page.getByRole('button', { name: 'Add', exact: true }).click()
    await page.getByRole('menuitem', { name: 'Add Device' }).click()
    const dialog = page.getByRole('dialog')
    await dialog.getByText('Cameras', { exact: true }).click()
    // The second tap falls where the next step of the form has just appeared.
    await dialog.getByRole('button', { name: 'Next' }).dblclick()
    // This can be filled in only if the form is still open at that step.
    await dialog.getByLabel('Camera Name').fill('Back Door')
  })

  test('a second tap doesn’t close a password that is shown only once', async ({ page, hub }) => {
    await signIn(page, hub)
    await page.goto('/users')
    await page.getByRole('button', { name: 'Installer Access' }).click()
    const dialog = page.getByRole('dialog')
    const generate = dialog.getByRole('button', { name: 'Generate Access' })
    await generate.click({ trial: true })
    const { x, y, width, height } = (await generate.boundingBox())!
    // Presses near the right end of the button instead of its middle. The second press waits for
    // the password, so it is made when the dialog already has its new content.
    await pressRepeatedly(page, [x + width - 20, y + height / 2], () =>
      expect(dialog).toContainText('Password:'),
    )
    // The dialog has to be open still, as this button is in it. A deliberate click may close it.
    await dialog.getByRole('button', { name: 'Done' }).click()
    await expect(dialog).toBeHidden()
  })
})

test.describe('on a touch screen', () => {
  // Without touch support in the browser context `tap` would throw.
  test.use({ hasTouch: true })

  test('“Save” works while a list of addresses is open', async ({ page, hub }) => {
    const dialog = await openDeviceSettings(page, hub, 'landing-light')
    const field = dialog.getByRole('group', { name: 'On Off Control' }).getByRole('combobox')
    const save = dialog.getByRole('button', { name: 'Save Changes' })
    // The field must have loaded its present address before the list is opened.
    await expect(field).toHaveValue(/ - Landing Light On\/Off$/)
    await save.click({ trial: true })
    await field.tap()
    await expect(page.getByRole('listbox')).toBeVisible()
    // A single tap has to reach the button, although the list is open and would be closed by it.
    // If the tap did nothing but close the list, the dialog would stay.
    await save.tap()
    await expect(dialog).toBeHidden()
  })

  test('a page opened by a tap can be scrolled at once', async ({ page, hub }) => {
    // Has to come before the page is opened, so that the page's timers run on the controlled
    // clock.
    await page.clock.install()
    await signIn(page, hub)
    await page.goto('/rooms/overview')
    const room = page.getByRole('link', { name: 'Living Room' }).first()
    const [x, y] = await middleOf(room)
    // Stops the clock one second ahead of the page's present time. From here on its timers advance
    // only when the test says so.
    await page.clock.pauseAt(await page.evaluate(() => Date.now() + 1000))
    await page.touchscreen.tap(x, y)
    await expect(page).not.toHaveURL(/overview/)
    // A tenth of a second is all the new page gets. After that nothing may cover it any more.
    await page.clock.runFor(100)
    // Asks the browser which element lies at the tapped point. It belongs to the page's content
    // unless something on top still catches touches.
    const isPageMet = () =>
      page.evaluate(
        ([x, y]) => document.querySelector('main')!.contains(document.elementFromPoint(x!, y!)),
        [x, y],
      )
    expect(await isPageMet()).toBe(true)
  })
})

test('a second tap on “Next” doesn’t add the integration yet', async ({ page, hub }) => {
  await signIn(page, hub)
  await page.goto('/settings/integrations')
  await page.getByRole('button', { name: 'Add Integration' }).click()
  const dialog = page.getByRole('dialog')
  await dialog.getByRole('radio', { name: 'KNX' }).click()
  await dialog.getByRole('button', { name: 'Next' }).dblclick()
  await dialog.getByLabel('Integration Name').fill('Garden bus')
  await dialog.getByRole('button', { name: 'Finish' }).click()
  await expect(dialog).toBeHidden()
  // The lists have to be equally long, so there was exactly one request, with the name typed after
  // the double tap.
  expect(hub.journal.of('POST /integrations')).toMatchObject([
    { body: { integrationName: 'Garden bus' } },
  ])
})

test('a second tap neither ends a pairing nor starts another one', async ({ page, hub }) => {
  await signIn(page, hub)
  await page.goto('/integrations/zwave/zwave')
  const begin = page.getByRole('button', { name: 'Include Device' })
  const end = page.getByRole('button', { name: 'Stop Inclusion' })
  // The button to stop appears after the first tap, and the second one must not press it.
  await begin.dblclick()
  await end.dblclick()
  // Waits until a new pairing could be started, which shows that the last one has ended, but
  // doesn't start it.
  await begin.click({ trial: true })
  // One request means that the double tap on the stop button didn't begin another pairing.
  expect(hub.journal.of('POST /integrations/zwave/zwave/include')).toHaveLength(1)
})

test('a second tap on “Play” doesn’t pause the timer', async ({ page, hub }) => {
  await signIn(page, hub)
  await page.goto('/timers')
  await page.getByRole('button', { name: 'New Timer' }).click()
  const dialog = page.getByRole('dialog')
  await dialog.getByLabel('Label').fill('Eggs')
  await dialog.getByRole('button', { name: 'Create Timer' }).click()
  const timer = page.getByRole('listitem').filter({ hasText: 'Eggs' })
  const play = timer.getByRole('button', { name: 'Play' })
  await play.click({ trial: true })
  // The second press waits until the timer is running, when the same place would pause it.
  await pressRepeatedly(page, await middleOf(play), () => expect(timer).toContainText('running'))
  await timer.getByRole('button', { name: 'Pause' }).click()
  await expect(timer).toContainText('paused')
  const pauses = hub.journal.entries.filter(({ path }) => path.endsWith('/pause'))
  // The one pause comes from the deliberate click above. A second tap that got through would have
  // made another.
  expect(pauses).toHaveLength(1)
})

test('a second tap on “+ Add” doesn’t delete a time at which the house is armed', async ({
  page,
  hub,
}) => {
  await signIn(page, hub)
  await page.goto('/settings/security')
  await page.getByRole('button', { name: 'Edit' }).first().click()
  const dialog = page.getByRole('dialog')
  const times = dialog.getByRole('group', { name: 'Schedules' }).getByRole('listitem')
  // `count` doesn't wait, so this is the number of times shown at this moment, and the checks
  // below are relative to it.
  const before = await times.count()
  const add = dialog.getByRole('button', { name: '+ Add' })
  await add.click({ trial: true })
  // The second press is made when the new row is there and the layout has moved. It must neither
  // remove a row nor add one.
  await pressRepeatedly(page, await middleOf(add), () => expect(times).toHaveCount(before + 1))
  await add.click()
  // Two rows more than at the start: one from the double tap and one from the single click.
  await expect(times).toHaveCount(before + 2)
})

test('a menu that a right-click opens can be used at once', async ({ page, hub }) => {
  await signIn(page, hub)
  await page.goto('/dashboards')
  const dashboards = page.getByRole('navigation', { name: 'Dashboards' })
  const [x, y] = await middleOf(dashboards.getByRole('link').first())
  await page.mouse.click(x, y, { button: 'right' })
  const edit = page.getByRole('button', { name: 'Edit', exact: true }).last()
  // The focus shows that the menu is open and ready for the press that follows.
  await expect(edit).toBeFocused()
  // `page.mouse.click` would move the mouse first, which ends a double press in these tests.
  const browser = await page.context().newCDPSession(page)
  // Presses slightly to the right of and above the point of the right-click, where the menu now
  // is. The right-click must not count as the first half of a double tap.
  for (const type of ['mousePressed', 'mouseReleased'] as const) {
    const press = { type, x: x + 12, y: y - 12, button: 'left', clickCount: 1 } as const
    await browser.send('Input.dispatchMouseEvent', press)
  }
  await expect(page.getByRole('dialog')).toBeVisible()
})

test('a second tap on a delete button doesn’t delete the next row', async ({ page, hub }) => {
  await signIn(page, hub)
  await page.goto('/settings/energy')
  await page.getByRole('tab', { name: 'Tariffs' }).click()
  const bins = page.getByRole('button', { name: 'Delete bracket' })
  const add = page.getByRole('button', { name: 'Add Bracket' })
  // Three added rows ensure that another one moves up when the first is deleted.
  await add.click()
  await add.click()
  await add.click()
  const before = await bins.count()
  // After the first click the next row's button lies in the same place, so a second one that
  // counted would delete two rows.
  await page.mouse.dblclick(...(await middleOf(bins.first())))
  await expect(bins).toHaveCount(before - 1)
  // A later click on the same button has to delete a row again.
  await bins.first().click()
  await expect(bins).toHaveCount(before - 2)
})

test('a second tap on “Lock” doesn’t unlock the door', async ({ page, hub }) => {
  const isUnlocked = () => isFrontDoorUnlocked(hub)
  // Starts with an unlocked door, so that the dialog offers "Lock".
  hub.home.setValue('front-door', 'unlock', true)
  await signIn(page, hub)
  await page.goto('/devices?deviceId=front-door')
  // The exact name matters, because "Unlock" would otherwise match as well when "Lock" is looked
  // for.
  const button = (name: string) =>
    page.getByRole('dialog').getByRole('button', { name, exact: true }).last()
  /**
   * Checks whether a second tap would hit the button at the moment when its label changes to
   * "Unlock".
   */
  const seen = await button('Lock').evaluateHandle((lock) => {
    // Measured before the click, as a second tap would hit the place where the button was at the
    // first one.
    const { x, y, width, height } = lock.getBoundingClientRect()
    const isLock = () => lock.contains(document.elementFromPoint(x + width / 2, y + height / 2))
    const isLockMet = new Promise<boolean>((resolve) =>
      new MutationObserver(() => {
        // Looks one frame after the label has changed, when the page has had the chance to cover
        // the button or to let presses through it.
        if (lock.textContent.includes('Unlock')) requestAnimationFrame(() => resolve(isLock()))
      }).observe(lock, { subtree: true, childList: true, characterData: true }),
    )
    // The promise is wrapped in an object, because `evaluateHandle` would otherwise wait for it.
    // It can't be fulfilled before the click below.
    return { isLockMet }
  })
  await button('Lock').click()
  // `false` means that at this moment the middle of the button belonged to something else, so a
  // second tap would have missed it.
  expect(await seen.evaluate(({ isLockMet }) => isLockMet)).toBe(false)
  expect(isUnlocked()).toBe(false)
  // Playwright waits until the button can be pressed again. Then the click has to unlock the door,
  // so the protection is temporary.
  await button('Unlock').click()
  await expect.poll(isUnlocked).toBe(true)
})
