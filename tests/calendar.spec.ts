/*
 * Drives the calendar page in a browser against a running hub, and checks what the page shows as
 * well as what the hub was asked. The tests place their own events on Saturdays three months
 * ahead, and `openMonth` pages forward to that same month, so the two have to agree on the
 * distance. Faults set on the hub make requests fail or wait, its journal shows which requests
 * arrived, and `ask` sends requests past the user interface. A fault has to be set before the step
 * that triggers the request.
 */
import type { Locator, Page } from '@playwright/test'
import type { RunningHub } from '../hub/server'
import { fingerOn, middleOf } from './finger'
import { returnToTab, expect, signIn, test } from './hub'

/** Returns a Saturday three months ahead. The demonstration home has no events on those days. */
function saturday(which: number): string {
  // For example, on 15 January 2027 the date becomes 1 April 2027, a Thursday. The first Saturday
  // is then 3 April, and `saturday(2)` returns '2027-04-17'.
  const date = new Date()
  // Month and day are set in one call. Adding three months to 30 November alone would give 30
  // February, which rolls over into March.
  date.setMonth(date.getMonth() + 3, 1)
  // The remainder is the number of days from the first of the month to its first Saturday, 0 to 6.
  // For a Thursday it is (6 - 4 + 7) % 7 = 2. With `which` from 0 to 3 the day is at most 1 + 6 +
  // 21 = 28, so it stays within the month.
  date.setDate(1 + ((6 - date.getDay() + 7) % 7) + 7 * which)
  // The local parts of the date are used because `toISOString` would convert to UTC and could name
  // the neighbouring day. Months count from 0, hence the + 1.
  const parts = [date.getFullYear(), date.getMonth() + 1, date.getDate()]
  return parts.map((part) => String(part).padStart(2, '0')).join('-')
}

/**
 * A date and time without a zone is read as local time, and the result is in UTC. Two hours ahead
 * of UTC, 10:00 becomes 08:00Z.
 */
const isoTime = (day: string, clock: string) => new Date(`${day}T${clock}`).toISOString()
const dayCell = (page: Page, day: string) => page.locator(`[data-date="${day}"]`)
/**
 * `hasText` matches a part of the text and ignores case, so 'Rowing' also finds 'Rowing far'.
 * Where several entries can match, a caller needs `first()` or a count, because Playwright refuses
 * to act on an ambiguous locator.
 */
const entry = (place: Page | Locator, title: string) =>
  place.getByRole('button').filter({ hasText: title })

async function openMonth(page: Page, hub: RunningHub) {
  await signIn(page, hub)
  await page.goto('/calendar')
  // Three clicks match the three months that `saturday` adds. If one of them changes, the other
  // must too, or the day cells won't be on the page.
  for (let month = 0; month < 3; month++) await page.getByRole('button', { name: 'Next' }).click()
  // Waiting for an event of that month makes sure that its events have arrived before a test
  // clicks or drags.
  await expect(entry(page, 'Long run').first()).toBeVisible()
}

test('an event is created after an error, dragged to another day, found and deleted', async ({
  page,
  hub,
}) => {
  // The title contains markup on purpose. Entries are found by this literal text, so the test
  // fails if the page renders the tags instead of showing them.
  const title = '<b>Cinema</b> & <img src=x onerror=alert(1)>'
  const dialog = page.getByRole('dialog')
  await openMonth(page, hub)
  // Drags the event from the first Saturday to the third. `meanwhile` runs while the mouse button
  // is still down, which lets a test change things in the middle of a drag.
  const drag = async (meanwhile = async () => {}) => {
    const [from, to] = [entry(dayCell(page, saturday(0)), title), dayCell(page, saturday(2))]
    const [start, end] = [await middleOf(from), await middleOf(to)]
    await page.mouse.move(start.x, start.y)
    await page.mouse.down()
    await page.mouse.move(end.x, end.y, { steps: 8 })
    await meanwhile()
    await page.mouse.up()
  }

  await dayCell(page, saturday(0)).click()
  await dialog.getByPlaceholder('Title').fill(title)
  // The first click on Create gets this error and the second succeeds, although nothing is typed
  // in between. So the dialog has to keep the form after a failure.
  hub.faults.fail('POST /calendar', 507, { error: 'The disk is full' })
  await dialog.getByRole('button', { name: 'Create' }).click()
  await expect(dialog.getByRole('alert')).toContainText('The disk is full')
  await dialog.getByRole('button', { name: 'Create' }).click()
  await expect(dialog).toBeHidden()
  await expect(entry(dayCell(page, saturday(0)), title)).toBeVisible()

  // The browser answers the first move itself, so the hub never learns of it. The entry must then
  // be back on its first day, where the second drag picks it up.
  await page.route('**/move', (route) => route.fulfill({ status: 409, json: { error: 'No' } }), {
    times: 1,
  })
  await drag()
  await expect(page.getByText('No', { exact: true })).toBeVisible()
  await expect(entry(dayCell(page, saturday(0)), title)).toBeVisible()
  // An event that another user adds during the drag appears only after the drop.
  await drag(async () => {
    const [startAt, endAt] = [isoTime(saturday(1), '10:00'), isoTime(saturday(1), '11:00')]
    await ask(page, 'POST', '/calendar', {
      title: 'Opera',
      calendarId: 'family',
      startAt,
      endAt,
      allDay: false,
    })
    // The count is taken before the sockets are dropped. A higher count then proves that the page
    // has read the calendar again during the drag.
    const reads = hub.journal.of('GET /calendar').length
    hub.dropSockets()
    await expect.poll(() => hub.journal.of('GET /calendar').length).toBeGreaterThan(reads)
    // The events were just read again, and in them the entry still has its old day. It must not
    // jump back there while it is being dragged.
    await expect(entry(dayCell(page, saturday(0)), title)).toBeHidden()
  })
  await expect(entry(dayCell(page, saturday(2)), title)).toBeVisible()
  await expect(entry(dayCell(page, saturday(1)), 'Opera')).toBeVisible()

  await page.getByPlaceholder('Search events…').fill('cinema')
  await page.getByRole('list', { name: 'Search results' }).getByRole('button').click()
  await expect(dialog.getByPlaceholder('Title')).toHaveValue(title)
  await expect(dialog.getByLabel('Date', { exact: true })).toHaveValue(saturday(2))
  await dialog.getByRole('button', { name: 'Delete event' }).click()
  await page.getByRole('alertdialog').getByRole('button', { name: 'Delete' }).click()
  await expect(dialog).toBeHidden()
  // The page is in the day view by now, so the check below covers just the day shown, not the
  // whole month.
  await expect(page.getByRole('tab', { name: 'Day' })).toHaveAttribute('aria-selected', 'true')
  await expect(entry(page, title)).toBeHidden()
})

test('a calendar that stays open moves on to the new month, unless another month is shown', async ({
  page,
  hub,
}) => {
  // The clock must be installed before the page loads, so that the page's timers run on it. Months
  // count from 0, so this is two minutes before midnight on 31 January.
  await page.clock.install({ time: new Date(2027, 0, 31, 23, 58) })
  // The tests block service workers, and checking a blocked one for updates would break the fake
  // clock. Pages over plain HTTP have none either.
  await page.addInitScript(() => Reflect.deleteProperty(Navigator.prototype, 'serviceWorker'))
  await signIn(page, hub)
  await page.goto('/calendar')
  await expect(page.getByText('January 2027')).toBeVisible()
  // '05:00' means five minutes, which takes the clock to 00:03 on 1 February.
  await page.clock.fastForward('05:00')
  await expect(page.getByText('February 2027')).toBeVisible()

  await page.getByRole('button', { name: 'Next' }).click()
  // It is now 2 February, but the user has gone to March, so the page must stay there.
  await page.clock.fastForward('24:00:00')
  await expect(page.getByText('March 2027')).toBeVisible()

  await page.getByRole('button', { name: 'Today' }).click()
  await expect(page.getByText('February 2027')).toBeVisible()
  // Timers don't run while a device sleeps, so the page has to update when it is visible again.
  await page.clock.setSystemTime(new Date(2027, 2, 1, 7))
  // Setting the system time fires no timers, so it is the return to the tab that has to bring the
  // page from February to March.
  await returnToTab(page)
  await expect(page.getByText('March 2027')).toBeVisible()
})

test('a month shows that it is loading until its events arrive', async ({ page, hub }) => {
  await openMonth(page, hub)
  // The hold starts after `openMonth`, which itself waits for events and would otherwise never
  // finish. The hub answers once `release` is called.
  const release = hub.faults.hold('GET /calendar')
  await page.getByRole('button', { name: 'Next' }).click()
  const spinner = page.getByRole('main').getByText('Loading...')
  await expect(spinner).toBeAttached()
  release()
  await expect(spinner).toHaveCount(0)
  await expect(entry(page, 'Long run').first()).toBeVisible()
})

test('the calendar asks before it discards what was typed', async ({ page, hub }) => {
  const dialog = page.getByRole('dialog', { name: 'Event' })
  const question = page.getByRole('alertdialog')
  await openMonth(page, hub)
  // A form in which nothing was typed closes without a question.
  await page.getByRole('button', { name: 'New Event' }).click()
  await page.keyboard.press('Escape')
  await expect(dialog).toBeHidden()

  await dayCell(page, saturday(0)).click()
  // Without a title the question is whether to discard the changes. Once a title is filled in
  // below, the page offers to save them instead.
  await dialog.getByPlaceholder('Location').fill('Bled')
  await page.keyboard.press('Escape')
  await expect(question).toContainText('Discard unsaved changes?')
  await question.getByRole('button', { name: 'Cancel' }).click()
  await dialog.getByPlaceholder('Title').fill('Rowing')
  await dialog.getByRole('combobox', { name: 'Repeat' }).click()
  await page.getByRole('option', { name: 'Weekly on Saturday' }).click()
  await dialog.getByRole('button', { name: 'Close' }).click()
  await expect(question).toContainText('Do you want to save your changes?')
  // Back closes the question but leaves the form open with its text.
  await page.goBack()
  await expect(question).toBeHidden()
  await expect(dialog.getByPlaceholder('Title')).toHaveValue('Rowing')

  // Text typed while the event is being saved would be lost, so the field is read-only then.
  const title = dialog.getByPlaceholder('Title')
  const create = dialog.getByRole('button', { name: 'Create' })
  // Two failures are set up: Enter uses the first and the click on Create the second. Save in the
  // question sends the third request, which succeeds.
  hub.faults.fail('POST /calendar', 503, { error: 'The hub is busy' }, 2)
  const answer = hub.faults.hold('POST /calendar')
  await title.press('Enter')
  await expect(create).toBeDisabled()
  // The keyboard types into whatever has the focus, whereas `fill` would wait until the field can
  // be edited. The title must still be 'Rowing' afterwards.
  await page.keyboard.type(' with Ana')
  answer()
  await expect(dialog).toContainText('The hub is busy')
  await expect(title).toHaveValue('Rowing')
  await create.click()
  await expect(create).toBeFocused()
  await title.fill('Rowing far')

  await page.keyboard.press('Escape')
  await question.getByRole('button', { name: 'Save', exact: true }).click()
  await expect(dialog).toBeHidden()

  // The hub calculates the repetitions of an event.
  await entry(dayCell(page, saturday(2)), 'Rowing far').click()
  // The event was created on the first Saturday and is opened here on the third, so this is one of
  // its repetitions.
  await expect(dialog.getByPlaceholder('Location')).toHaveValue('Bled')
  await expect(dialog).toContainText('Your changes apply to all occurrences')
  await dialog.getByRole('button', { name: 'Delete event' }).click()
  await expect(question).toContainText('All occurrences will be deleted')
  await question.getByRole('button', { name: 'Delete' }).click()
  await expect(entry(page, 'Rowing')).toHaveCount(0)
})

/** Sends a request to the hub with the user's access token. */
const ask = (page: Page, method: string, path: string, body?: object) =>
  page.evaluate(
    async ([method, path, body]) => {
      // This runs inside the page, so the page must already be on the hub's address with a user
      // signed in. Otherwise there is no token to read.
      const headers = {
        Authorization: `Bearer ${localStorage.getItem('accessToken')}`,
        'Content-Type': 'application/json',
      }
      const answer = await fetch(`/api${path}`, { method, headers, body })
      // The answer has to be JSON, also for a DELETE, because `json()` rejects an empty body.
      return (await answer.json()) as { id: string }
    },
    [method, path, body && JSON.stringify(body)] as const,
  )

test.describe('on a phone', () => {
  test.use({ viewport: { width: 390, height: 844 }, hasTouch: true })

  test('among 300 entries a finger can move and extend an event, and open a full day', async ({
    page,
    hub,
  }) => {
    await signIn(page, hub)
    await page.goto('/calendar')
    const { id } = await ask(page, 'POST', '/calendars', { name: 'Busy', color: '#009688' })
    const add = (title: string, startAt: string, endAt: string, allDay = false) =>
      ask(page, 'POST', '/calendar', { title, calendarId: id, startAt, endAt, allDay })
    // The first eight characters are the year and month with the last hyphen, such as '2027-04-'.
    const month = saturday(0).slice(0, 8)
    for (let index = 0; index < 300; index++) {
      // Days 1 to 28 exist in any month. 300 entries fill them ten times with 20 left over, so
      // days 1 to 20 get 11 entries and the others 10.
      const day = month + String(1 + (index % 28)).padStart(2, '0')
      await add(`Entry ${index}`, isoTime(day, '10:00'), isoTime(day, '11:00'))
    }
    await add('Trip', saturday(0), saturday(0), true)
    await openMonth(page, hub)

    const finger = await fingerOn(page)
    const trip = entry(page, 'Trip')
    /** Presses the event until its look changes. Before that, a moving finger would scroll. */
    const hold = async () => {
      const looks = (await trip.getAttribute('class'))!
      await finger.press(await middleOf(trip))
      await expect(trip.first()).not.toHaveAttribute('class', looks)
    }
    // The body of the latest PATCH, or undefined before there is one, so polling simply continues
    // until the request arrives.
    const moved = () => hub.journal.entries.findLast(({ method }) => method === 'PATCH')?.body

    await hold()
    await finger.slide(await middleOf(trip.first()), await middleOf(dayCell(page, saturday(1))))
    await finger.lift()
    await expect(entry(dayCell(page, saturday(1)), 'Trip')).toBeVisible()
    await expect.poll(moved).toMatchObject({ startAt: saturday(1) })

    const { x, y, width, height } = (await trip.boundingBox())!
    const edge = { x: x + width, y: y + height / 2 }
    // The swipe starts at the right edge of the entry and goes half its width further, into the
    // next day. Over two days the entry is about twice as wide, so 1.5 times tells an extended
    // entry from an unchanged one.
    await finger.swipe(edge, width / 2, 0)
    await expect.poll(async () => (await trip.boundingBox())!.width).toBeGreaterThan(width * 1.5)

    await dayCell(page, saturday(0)).getByText(/^\+\d/).tap()
    // `nth` counts from 0, so this is the ninth entry. The first Saturday is among days 1 to 7 and
    // therefore has 11.
    await expect(entry(page, 'Entry').nth(8)).toBeVisible()
    await ask(page, 'DELETE', `/calendars/${id}`)
  })

  test('on a small screen the whole month is visible, with a link to the events that don’t fit', async ({
    page,
    hub,
  }) => {
    await page.setViewportSize({ width: 360, height: 640 })
    await signIn(page, hub)
    await page.goto('/calendar')
    for (const day of [0, 1, 2, 3].map(saturday))
      for (const hour of [10, 11, 12, 13])
        await ask(page, 'POST', '/calendar', {
          title: `Match at ${hour}`,
          calendarId: 'family',
          startAt: isoTime(day, `${hour}:00`),
          endAt: isoTime(day, `${hour + 1}:00`),
          allDay: false,
        })
    await openMonth(page, hub)
    await expect(entry(page, 'Match at 10').first()).toBeVisible()
    const days = page.locator('[data-date]')
    // If both the first and the last day are almost fully in view, the whole month fits without
    // scrolling.
    await expect(days.first()).toBeInViewport({ ratio: 0.9 })
    await expect(days.last()).toBeInViewport({ ratio: 0.9 })
    await dayCell(page, saturday(0)).getByText(/^\+\d/).tap()
    // Without `first()` this also requires a single match, although four Saturdays have such an
    // event. So the link must lead to that one day.
    await expect(entry(page, 'Match at 13')).toBeVisible()
  })

  test('a tap on a day or on the button opens the form for a new event', async ({ page, hub }) => {
    const dialog = page.getByRole('dialog', { name: 'New Event' })
    await openMonth(page, hub)
    await dayCell(page, saturday(1)).tap()
    await expect(dialog.getByLabel('Date', { exact: true })).toHaveValue(saturday(1))
    await dialog.getByRole('button', { name: 'Cancel' }).tap()
    // The dialog must be gone from the page, not just hidden, so that the count of 1 below proves
    // that one tap opens one form.
    await expect(dialog).toHaveCount(0)
    await page.getByRole('button', { name: 'New Event' }).tap()
    await expect(dialog).toHaveCount(1)
  })
})
