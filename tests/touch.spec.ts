/*
 * Plays swipes and taps on a touch screen and checks for each whether the page scrolled or a
 * device received a command. Most tests measure a position with `boundingBox`, move the finger
 * from there, wait until the expected effect is visible and then look into `hub.journal` for
 * requests. Positions are relative to the visible part of the page, so they must be taken after
 * scrolling and resizing. The screen has the size of a phone unless a test sets another one, as
 * those for wall panels and players do. Changes to `hub.home` come before the page is opened.
 */
import type { Locator, Page } from '@playwright/test'
import { pairPanel } from '../scripts/browser'
import { fingerOn, middleOf } from './finger'
import { expect, signIn, waitUntilClickable, test as base } from './hub'

/* A finger that scrolls past a device must leave it as it is. */

const test = base.extend({
  viewport: { width: 390, height: 844 },
  hasTouch: true,
})

/**
 * Scrolls first and measures afterwards, because a finger can only touch what is on the screen.
 * Callers ask again before each swipe, since the previous one may have moved the slider.
 */
const barOf = async (page: Page, name: string) => {
  const bar = page.getByRole('slider', { name, exact: true })
  await bar.scrollIntoViewIfNeeded()
  return middleOf(bar)
}

test('a swipe across a lamp’s sliders scrolls, and a swipe along them sets the value', async ({
  page,
  hub,
}) => {
  await signIn(page, hub)
  await page.goto('/devices?deviceId=living-ceiling')
  const { swipe } = await fingerOn(page)
  const commands = () => hub.journal.entries.filter(({ method }) => method === 'POST')
  await waitUntilClickable(page.getByRole('dialog'))
  // Forget the requests made so far, such as those of signing in, so that `commands` holds only
  // what the swipes cause.
  hub.journal.clear()

  // The first swipe goes 12 pixels sideways and 90 up, so it counts as scrolling. The second goes
  // 70 sideways and 10 down, so it counts as setting the value.
  await swipe(await barOf(page, 'Color Temperature'), 12, -90)
  await swipe(await barOf(page, 'Color Temperature'), 70, 10)
  await expect.poll(() => commands().length).toBeGreaterThan(0)
  const set = commands().map(({ path, body }) => [path, body])
  // One path for all commands means that only one control was set. If the first swipe had changed
  // another slider on its way, there would be a second path.
  expect(new Set(set.map(([path]) => path)).size).toBe(1)
  const { value } = set.at(-1)![1] as { value: number }
  expect(value).toBeGreaterThan(4400)
})

test('on a dashboard a swipe scrolls past vertical sliders and dials, and a tap sets them', async ({
  page,
  hub,
}) => {
  await signIn(page, hub)
  await page.goto('/dashboards/air')
  // The content scrolls inside `main` and not in the window, so the position is read there.
  const scrolled = () => page.getByRole('main').evaluate((main) => main.scrollTop)
  const { swipe } = await fingerOn(page)
  const commands = () => hub.journal.entries.filter(({ path }) => path.endsWith('/control'))
  const bars = page.getByRole('slider', { name: 'Target temperature' })
  await expect(bars.nth(1)).toBeVisible()
  // A dial first, then a vertical slider.
  for (const index of [0, 1]) {
    const bar = bars.nth(index)
    await bar.scrollIntoViewIfNeeded()
    const before = await scrolled()
    const { x, y, width, height } = (await bar.boundingBox())!
    // The dial is touched at a tenth of its width and the slider in its middle. A dial 200 pixels
    // wide is thus touched 20 pixels from its left edge.
    await swipe({ x: x + width * (index ? 0.5 : 0.1), y: y + height * 0.5 }, 0, -150)
    await expect.poll(scrolled).toBeGreaterThan(before + 50)
    // Checked after the scrolling has been seen, when the page has already decided what the swipe
    // means.
    expect(commands()).toEqual([])
  }
  const upright = bars.nth(1)
  // A tap on a page that is still scrolling would only stop it.
  let last = NaN
  await expect
    .poll(async () => {
      // In the middle of the screen nothing covers the slider.
      await upright.evaluate((bar) => bar.scrollIntoView({ block: 'center' }))
      // The left `last` is read before the assignment on the right, so this compares the previous
      // position with the new one. Positions of 120, 180 and 180 give false, false and true.
      return last === (last = await scrolled())
    })
    .toBe(true)
  const { x, y, width, height } = (await upright.boundingBox())!
  // A quarter of the height from the top: a slider that starts at 300 and is 200 high is tapped at
  // 350. The check below accepts values between 21 and 23, both excluded, so a few pixels of
  // difference in the layout don't matter.
  await page.touchscreen.tap(x + width / 2, y + height * 0.25)
  await expect.poll(() => commands().length).toBe(1)
  const { value } = commands()[0]!.body as { value: number }
  expect(Math.abs(value - 22)).toBeLessThan(1)
})

test('on a dashboard a finger turns a dial by its handle', async ({ page, hub }) => {
  await signIn(page, hub)
  await page.goto('/dashboards/air')
  const handle = page.locator('[data-handle]').first()
  const { swipe } = await fingerOn(page)
  // Unlike the swipes on the dial above, this one starts on the handle itself, and there the
  // finger has to turn the dial instead of scrolling.
  await swipe(await middleOf(handle), 60, 60)
  const asked = () =>
    hub.journal.of('POST /devices/living-heating/values/target_temperature/control')
  await expect.poll(() => asked().length).toBeGreaterThan(0)
})

test('on a phone a swipe on a large card scrolls the page, and a button shows the rest of the card', async ({
  page,
  hub,
}) => {
  await signIn(page, hub)
  await page.goto('/dashboards/home')
  const card = page.locator('section', { has: page.getByRole('heading', { name: 'Heating' }) })
  const dial = card.getByRole('slider')
  await expect(dial).toBeVisible()
  const topOf = async (part: Locator) => (await part.boundingBox())!.y
  const [cardTop, dialTop] = [await topOf(card), await topOf(dial)]
  const { swipe } = await fingerOn(page)
  await swipe(await middleOf(card), 0, -150)
  await expect.poll(() => topOf(card)).toBeLessThan(cardTop - 50)
  // The dial must move together with its card. If the card stands at 100 and the dial at 160, they
  // may end at 20 and 80, but a different distance would mean that the content scrolled inside the
  // card.
  await expect.poll(async () => (await topOf(dial)) - (await topOf(card))).toBe(dialTop - cardTop)
  expect(hub.journal.entries.filter(({ path }) => path.endsWith('/control'))).toEqual([])

  await card.getByRole('button', { name: 'Device controls' }).tap()
  const dialog = page.getByRole('dialog', { name: 'Living Room Heating' })
  await expect(dialog.getByRole('button', { name: 'Cool', exact: true })).toBeVisible()
})

test('on a card without a title the button for the rest of the card doesn’t move the controls', async ({
  page,
  hub,
}) => {
  const { widgets } = hub.home.dashboards.find(({ id }) => id === 'home')!
  const widget = widgets.find(({ widgetType }) => widgetType === 'device-control')!
  // Merges the option into the existing settings, so the widget keeps its device. This must happen
  // before the page loads the dashboard.
  Object.assign(widget.widgetConfig!, { compactMode: true })
  await signIn(page, hub)
  await page.goto('/dashboards/home')
  // Without a title there is no heading to search for, so the card is found by its slider.
  const card = page.locator('section', { has: page.getByRole('slider') })
  await expect(card.getByRole('button', { name: 'Device controls' })).toBeVisible()
  const topOf = async (part: Locator) => (await part.boundingBox())!.y
  expect((await topOf(card.getByRole('slider'))) - (await topOf(card))).toBeLessThan(30)
})

test('on a wall panel sliders follow the finger, unless the card is too low for them', async ({
  page,
  hub,
}) => {
  await pairPanel(page)
  await page.setViewportSize({ width: 1280, height: 800 })
  await page.goto('/panel/hall-panel-2')
  const { swipe } = await fingerOn(page)
  const commands = () => hub.journal.entries.filter(({ path }) => path.endsWith('/control'))
  const blinds = page.getByRole('slider', { name: 'Position' })
  await expect(blinds).toBeVisible()
  await swipe(await middleOf(blinds), 0, 100)
  await expect.poll(() => commands().length).toBeGreaterThan(0)

  await page.setViewportSize({ width: 1280, height: 420 })
  // Measure again, because the lower screen changes the layout. The journal is cleared too, as it
  // still holds the commands of the first swipe.
  const before = (await blinds.boundingBox())!
  hub.journal.clear()
  await swipe({ x: before.x + before.width / 2, y: before.y + 120 }, 0, -100)
  await expect.poll(async () => (await blinds.boundingBox())!.y).toBeLessThan(before.y - 50)
  expect(commands()).toEqual([])
})

test('on a player with a touch screen a swipe on a card’s dial sets nothing', async ({
  page,
  hub,
}) => {
  await pairPanel(page)
  // The script runs in every frame before the page's own code, and the comparison limits it to the
  // outermost one. The mode is thus stored before the page can read it.
  await page.addInitScript("top === self && localStorage.setItem('yavo_device_mode', 'play')")
  await page.setViewportSize({ width: 1280, height: 800 })
  await page.goto('/play/dashboards')
  const dial = page.getByRole('slider')
  await expect(dial).toBeVisible()
  const { x, y, height } = (await dial.boundingBox())!
  const before = await dial.inputValue()
  await (await fingerOn(page)).swipe({ x: x + 8, y: y + height / 2 }, 0, -100)
  await expect(dial).toHaveValue(before)
  expect(hub.journal.entries.filter(({ path }) => path.endsWith('/control'))).toEqual([])
})

test('a swipe on live video turns the camera, and a swipe below it scrolls', async ({
  page,
  hub,
}) => {
  await signIn(page, hub)
  await page.setViewportSize({ width: 1280, height: 800 })
  await page.goto('/devices')
  await page.getByPlaceholder('Search devices').fill('front door camera')
  await page.getByRole('button', { name: 'Front Door Camera', exact: true }).click()
  await page.setViewportSize({ width: 320, height: 568 })
  const dialog = page.getByRole('dialog', { name: 'Front Door Camera' })
  await dialog.getByRole('button', { name: 'Recordings', exact: true }).click()
  const list = dialog.getByRole('list')
  await expect(list).toBeVisible()
  const topOf = async (part: Locator) => (await part.boundingBox())!.y
  const [pictureTop, listTop] = [await topOf(dialog.locator('video')), await topOf(list)]
  const { swipe } = await fingerOn(page)
  const sent = (command: string) => hub.journal.of(`POST /cameras/front-door-camera/ptz/${command}`)

  // At 520 of 568 pixels the finger is near the lower edge, below the picture. The list has to
  // move, and none of the three camera commands may be sent.
  await swipe({ x: 160, y: 520 }, 0, -100)
  await expect.poll(() => topOf(list)).toBeLessThan(listTop - 50)
  expect([sent('move'), sent('stop'), sent('click-center')]).toEqual([[], [], []])

  await swipe({ x: 160, y: pictureTop + 150 }, 0, -100)
  // "Stop" ends the movement, so once it has arrived, the "move" read below is in the journal as
  // well.
  await expect.poll(() => sent('stop').length).toBeGreaterThan(0)
  // The finger moves straight up, so the camera must neither turn sideways nor zoom. The vertical
  // speed isn't compared.
  expect(sent('move')[0]!.body).toMatchObject({ x: 0, zoom: 0 })
  expect(await topOf(dialog.locator('video'))).toBe(pictureTop)
})

test('a long name doesn’t push buttons off a phone’s screen', async ({ page, hub }) => {
  const name = 'Vegetable garden behind the summer house, by the old apple tree'
  hub.home.cameras[0]!.cameraName = name
  await signIn(page, hub)
  await page.goto('/cameras')
  const call = page.getByRole('button', { name: 'Call doorphone' })
  await expect(page.getByRole('heading', { name })).toBeVisible()
  // A ratio of 1 demands that the whole button is on the screen, not just a part of it.
  await expect(call).toBeInViewport({ ratio: 1 })

  await page.route('**/api/irrigation/zones', async (route) => {
    // The hub's real answer is fetched and only the names are replaced, so the zones keep all the
    // other fields that the page needs.
    const answer = await route.fetch()
    const zones = (await answer.json()) as object[]
    await route.fulfill({ json: zones.map((zone) => ({ ...zone, zoneName: name })) })
  })
  await page.goto('/irrigation')
  const start = page.getByRole('button', { name: 'Start' }).first()
  await expect(start).toBeInViewport({ ratio: 1 })
})
