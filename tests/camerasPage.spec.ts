/*
 * Tests the page of all cameras: its order, secrecy and privacy blur, its snapshots, and the
 * synchronous playback of recordings. Every test signs in by itself, and some open a second
 * browser context, to act as another user or as a phone. What the page shows is compared with what
 * the hub holds or was asked for, through `hub.home` and `hub.journal`. Secret cameras stay out of
 * the normal list until `unlock` has entered the PIN, so tests that need all four cameras call it
 * first.
 */
import type { Page } from '@playwright/test'
import type { TimelineSegment } from '../src/cameras/recordings/types'
import { expect, signIn, test } from './hub'

// The demonstration cameras record every two hours. This is at the same times each day only where
// the clocks never change.
test.use({ viewport: { width: 1280, height: 800 }, timezoneId: 'UTC' })

/**
 * The headings come in the order of the cards, so comparing their texts checks both which cameras
 * are shown and how they are sorted.
 */
const names = (page: Page) => page.getByRole('main').getByRole('heading', { level: 2 })
const card = (page: Page, name: string) => page.getByRole('article').filter({ hasText: name })

async function unlock(page: Page) {
  await page.getByRole('button', { name: 'Secret', exact: true }).click()
  const pad = page.getByRole('dialog', { name: 'Secret Cameras' })
  // A wrong PIN comes first, as six quick presses of one key. It must clear the entry, or the
  // digits typed next would not be counted from the start.
  await pad.getByRole('button', { name: '1', exact: true }).click({ clickCount: 6 })
  await expect(pad.getByText('Incorrect PIN. Try again.')).toBeVisible()
  await page.keyboard.type('246810')
  await expect(pad).toBeHidden()
}

test('an administrator sorts, hides and blurs cameras, and other users see the result', async ({
  page,
  hub,
  browser,
}) => {
  await signIn(page, hub)
  await page.goto('/cameras')
  await expect(names(page)).toHaveText(['Front Door', 'Garden', 'Garage'])
  // The secret camera is left out of this total as well: three cameras are listed, and “Garage” is
  // the one that cannot be reached.
  await expect(page.getByText('2/3 online')).toBeVisible()

  // Without the PIN a secret camera can be moved, but neither opened nor made public.
  await page.getByRole('button', { name: 'Edit', exact: true }).click()
  const nursery = card(page, 'Nursery')
  await expect(nursery.getByRole('button', { name: 'Remove secret' })).toBeDisabled()
  await nursery.getByRole('button', { name: 'Nursery', exact: true }).click()
  await expect(page.getByRole('dialog')).toBeHidden()
  // “Nursery” was last, so one step puts it before “Garage”.
  await nursery.getByRole('button', { name: 'Move up', exact: true }).click()
  await card(page, 'Garage').getByRole('button', { name: 'Mark as secret' }).click()

  // The first attempt to save fails. The new order must survive that on the screen, so that a
  // second click can save it unchanged.
  hub.faults.fail('PUT /cameras/order', 503, { error: 'The hub is busy' })
  await page.getByRole('button', { name: 'Save order' }).click()
  await expect(page.getByText('The hub is busy')).toBeVisible()
  await expect(names(page)).toHaveText(['Front Door', 'Garden', 'Nursery', 'Garage'])
  await page.getByRole('button', { name: 'Save order' }).click()
  // Saving ends editing, and with it both secret cameras vanish from the list: “Nursery” and the
  // newly marked “Garage”.
  await expect(names(page)).toHaveText(['Front Door', 'Garden'])
  await unlock(page)
  await expect(names(page)).toHaveText(['Front Door', 'Garden', 'Nursery', 'Garage'])
  // `data-stays` prevents an automatic update from reloading the page, because the PIN would have
  // to be entered again after that.
  await expect(nursery.locator('[data-stays]')).toBeVisible()

  const door = card(page, 'Front Door')
  await door.hover()
  await door.getByRole('button', { name: 'Privacy blur' }).click()
  await page.getByRole('menuitem', { name: '15 minutes' }).click()
  await expect(door.getByText('Privacy Mode')).toBeVisible()
  await expect(door.getByRole('button', { name: 'Refresh snapshot' })).toBeHidden()
  await page.getByRole('button', { name: 'Edit', exact: true }).click()
  await expect(door.getByText('Privacy Mode')).toBeVisible()
  // This was disabled for “Nursery” before the PIN was entered; now a camera can be made public
  // again.
  await card(page, 'Garage').getByRole('button', { name: 'Remove secret' }).click()
  await page.getByRole('button', { name: 'Done', exact: true }).click()
  // The “Edit” button returns when saving is over. Without this wait the second user might load
  // the old state.
  await expect(page.getByRole('button', { name: 'Edit', exact: true })).toBeVisible()

  // A context of its own has separate cookies and storage, so both users are signed in at the same
  // time on one hub.
  const other = await (await browser.newContext({ baseURL: hub.url })).newPage()
  await signIn(other, hub, 'jonas@home.example')
  await other.goto('/cameras')
  await expect(names(other)).toHaveText(['Front Door', 'Garden', 'Garage'])
  await expect(other.getByText('Privacy Mode')).toHaveCount(2)
  for (const name of ['Secret', 'Edit', 'Privacy blur']) {
    await expect(other.getByRole('button', { name, exact: true })).toHaveCount(0)
  }
  await other.context().close()
})

test('the page asks before it is left with an unsaved order of cameras', async ({ page, hub }) => {
  await signIn(page, hub)
  await page.goto('/cameras')
  const devices = page.getByRole('link', { name: 'Devices', exact: true }).first()
  await page.getByRole('button', { name: 'Edit', exact: true }).click()
  await card(page, 'Garden').getByRole('button', { name: 'Mark as secret' }).click()
  await devices.click()
  const question = page.getByRole('alertdialog')
  await expect(question).toContainText('Discard unsaved changes?')
  // Cancelling keeps the user on the page with the change intact. “Done” saves that same change
  // below.
  await question.getByRole('button', { name: 'Cancel' }).click()
  await expect(question).toBeHidden()

  // If the user leaves while the order is being saved, the next page opens as soon as it is saved.
  const release = hub.faults.hold('PUT /cameras/order')
  // The held request keeps the saving unfinished, so leaving now leads to the other question.
  // Nobody answers it: `release()` alone must let the navigation go on.
  await page.getByRole('button', { name: 'Done', exact: true }).click()
  await devices.click()
  await expect(question).toContainText('Leave before your changes are saved?')
  release()
  await expect(page).toHaveURL(/devices$/)
  expect(hub.home.cameras.find(({ cameraId }) => cameraId === 'garden-camera')!.secret).toBe(true)

  await page.goBack()
  await page.getByRole('button', { name: 'Edit', exact: true }).click()
  // Another unsaved change, this time followed by a logout, which must go through without a
  // question.
  await card(page, 'Garage').getByRole('button', { name: 'Mark as secret' }).click()
  await page.getByRole('button', { name: 'Account', exact: true }).click()
  await page.getByRole('button', { name: 'Logout' }).click()
  await expect(page).toHaveURL(/login/)
  await expect(question).toBeHidden()
})

test('“Refresh” fetches new pictures only from cameras that can be reached', async ({
  page,
  hub,
}) => {
  const asked = (id: string) => hub.journal.of(`GET /cameras/${id}/snapshot`).length
  await signIn(page, hub)
  await page.goto('/cameras')
  // The first picture has to be there before requests are counted, or its own request could be
  // taken for the one that “Refresh” causes.
  await expect(card(page, 'Front Door').locator('img')).toBeVisible()
  const before = asked('front-door-camera')
  await page.getByRole('button', { name: 'Refresh', exact: true }).click()
  await expect.poll(() => asked('front-door-camera')).toBe(before + 1)
  // “Refresh” passes over the unreachable camera, but the button on its card below does ask for a
  // picture, and the error is shown.
  expect(asked('garage-camera')).toBe(0)
  await card(page, 'Garage').hover()
  await card(page, 'Garage').getByRole('button', { name: 'Refresh snapshot' }).click()
  await expect.poll(() => asked('garage-camera')).toBe(1)
  await expect(page.getByText('The camera cannot be reached')).toBeVisible()

  hub.faults.fail('GET /cameras', 503, { error: 'The hub is busy' })
  await page.getByRole('button', { name: 'Refresh', exact: true }).click()
  await expect(page.getByText('The hub is busy')).toBeVisible()
  // A failed refresh must not empty the list that is already shown.
  await expect(names(page)).toHaveText(['Front Door', 'Garden', 'Garage'])
})

test('four cameras play the last hour in sync, at four times the speed and after a jump', async ({
  page,
  hub,
}) => {
  // `begins` maps the address of each recording to its start in milliseconds. `known` holds the
  // cameras whose timeline has arrived, even if it is empty. The listener that fills them is added
  // before the page opens, so that no response is missed.
  const begins = new Map<string, number>()
  const known = new Set<string>()
  page.on('response', async (response) => {
    if (!response.url().includes('/recordings/timeline')) return
    const lists = (await response.json()) as Record<string, TimelineSegment[]>
    for (const [cameraId, list] of Object.entries(lists)) {
      for (const { fileUrl, startTime } of list) begins.set(fileUrl, Date.parse(startTime))
      known.add(cameraId)
    }
  })
  /** Returns by how many seconds the four recordings are out of sync. */
  async function spread() {
    const films = await page
      .locator('video')
      .evaluateAll((videos: HTMLVideoElement[]) =>
        videos.map(({ src, currentTime, readyState }) => ({ src, currentTime, readyState })),
      )
    // Below 2, `readyState` means that a video has no picture for its position yet. Infinity then
    // keeps the callers polling.
    if (films.length < 4 || films.some(({ readyState }) => readyState < 2)) return Infinity
    // The moment a video shows is the start of its file plus its position. A file begun at second
    // 1000 and played for 12 shows 1012; one begun at 1005 and played for 6.8 shows 1011.8, so the
    // two are 0.2 seconds apart.
    const moments = films.map(({ src, currentTime }) => begins.get(src)! / 1000 + currentTime)
    return Math.max(...moments) - Math.min(...moments)
  }

  await signIn(page, hub)
  await page.goto('/cameras')
  await unlock(page)
  await page.getByRole('tab', { name: 'Playback' }).click()
  await expect(page.getByText('Select cameras above to start playback')).toBeVisible()
  for (const name of ['Front Door', 'Garden', 'Garage', 'Nursery']) {
    await page.getByRole('button', { name: new RegExp(`${name}$`) }).click()
  }
  // The moment to jump to is computed from `begins`, so all four timelines must have arrived.
  await expect.poll(() => known.size).toBe(4)
  await page.getByRole('combobox', { name: 'Speed' }).click()
  await page.getByRole('option', { name: '4×' }).click()
  await page.getByRole('button', { name: 'Play', exact: true }).click()

  // All four cameras recorded an event about an hour ago. Each recording ends with its file, so a
  // slow machine may have to jump there again until all four play together.
  const date = page.getByLabel('Date', { exact: true })
  const time = page.getByLabel('Time', { exact: true })
  const last = Math.max(...begins.values())
  // Takes the earliest start less than an hour before the latest one. With starts at 08:00:00,
  // 10:00:00 and 10:00:10, the first is two hours back and is dropped, which leaves 10:00:00 and a
  // jump to 10:00:30.
  const event = Math.min(...[...begins.values()].filter((begin) => last - begin < 3600_000))
  const moment = event + 30_000
  // `toISOString` gives UTC. That agrees with the date and time fields because the browser's time
  // zone is set to UTC above.
  const dayOf = (at: number) => new Date(at).toISOString().slice(0, 10)
  const clock = new Date(moment).toISOString().slice(11, 19)
  await expect(async () => {
    await date.fill(dayOf(moment))
    await time.fill(clock)
    await expect.poll(spread, { intervals: [100], timeout: 5000 }).toBeLessThan(0.5)
  }).toPass()

  // The date field changes the day and keeps the time. Emptying it changes nothing.
  await page.getByRole('button', { name: 'Pause' }).click()
  await time.fill(clock)
  const earlier = dayOf(moment - 2 * 24 * 3600_000)
  await date.fill(earlier)
  await expect.poll(spread).toBeLessThan(0.5)
  await expect(time).toHaveValue(clock)
  await date.fill('')
  await expect(date).toHaveValue(earlier)

  // Leaving the tab and coming back must restore the selected cameras and the moment.
  await page.getByRole('tab', { name: 'Live' }).click()
  await page.getByRole('tab', { name: 'Playback' }).click()
  await expect.poll(spread).toBeLessThan(0.5)

  // With enlarged text, a click on the timeline still plays the recording under the pointer.
  await page.evaluate(() => (document.documentElement.style.fontSize = '20px'))
  // `force` skips the check that the recording itself receives the click, but the mouse still
  // clicks at its centre. The changed time shows that the playhead jumped.
  await page
    .getByRole('slider', { name: 'Playhead' })
    .locator('[title]')
    .first()
    .click({ force: true })
  await expect(time).not.toHaveValue(clock)
  await expect(page.locator('video').first()).toHaveAttribute('src')
})

test('on a phone a recording as narrow as a line can be tapped', async ({ hub, browser }) => {
  // `tap` works only in a context with `hasTouch`.
  const phone = { viewport: { width: 390, height: 844 }, hasTouch: true, baseURL: hub.url }
  const page = await (await browser.newContext(phone)).newPage()
  await signIn(page, hub)
  await page.goto('/cameras')
  await page.getByRole('tab', { name: 'Playback' }).click()
  await page.getByRole('button', { name: /Garden$/ }).click()
  const timeline = page.getByRole('slider', { name: 'Playhead' })
  const recorded = timeline.locator('[title]')
  await expect(recorded).not.toHaveCount(0)

  // The timeline also shows the time after now, which has no recordings.
  const { width, height } = (await timeline.boundingBox())!
  const idle = page.getByText('No recording at this time')
  // 70 pixels from the right edge lies in the time after now, so the message must appear. It then
  // has to disappear when the last recording is tapped.
  await timeline.tap({ position: { x: width - 70, y: height / 2 } })
  await expect(idle).toBeVisible()
  await recorded.last().tap()
  await expect(page.locator('video')).toHaveAttribute('src', /webm/)
  await expect(idle).toBeHidden()
  await page.context().close()
})
