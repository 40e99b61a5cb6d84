/*
 * Measures in a real browser whether texts and controls fit, at the sizes of phones and tablets,
 * with long names, other languages and large fonts. A test sets window, language, font size or the
 * hub's data, opens a page, waits until the content in question is there, and compares boxes in
 * pixels. Measurements are often polled, since layout may still be settling, and the wait before
 * them matters because an empty page would pass. Helpers evaluated in the page can use only what
 * the browser offers there, not names of this module.
 */
import type { Locator, Page } from '@playwright/test'
import { expect, waitForSocket, signIn, test } from './hub'

/*
 * What must stay readable and in its place on a phone, and beside the menus of an upright tablet.
 */

const german = (page: Page) => page.addInitScript(() => localStorage.setItem('yavo-locale', 'de'))

/** Returns by how many pixels the content of an element is wider than the element. */
const cutOff = (element: Locator) =>
  element.evaluate(({ scrollWidth, clientWidth }) => scrollWidth - clientWidth)

/**
 * Returns the texts that reach beyond the window, or are squeezed into lines of one or two letters.
 */
function unreadable() {
  const found: string[] = []
  // Walks over pieces of text rather than elements, so a text is judged once, by the element
  // directly around it.
  const texts = document.createTreeWalker(document.body, NodeFilter.SHOW_TEXT)
  while (texts.nextNode()) {
    const text = texts.currentNode.textContent!.trim()
    const around = texts.currentNode.parentElement!
    // The style that shortens a text may sit on a wrapper, so three levels are looked at. For text
    // directly in the body the third is null, which the check below allows for.
    const scrollsOrShortens = [around, around.parentElement!, around.parentElement!.parentElement!]
    if (!text || !around.checkVisibility({ visibilityProperty: true })) continue
    // Texts that can't be reached, are meant for screen readers only, or lie in an area that
    // scrolls sideways may reach beyond the window.
    if (around.closest('[inert], .sr-only, .overflow-x-auto')) continue
    // Any value but `clip`, such as an ellipsis, means that the text is shortened on purpose.
    if (scrollsOrShortens.some((part) => part && getComputedStyle(part).textOverflow !== 'clip'))
      continue
    // A range yields a box for each line of the text, whereas the element's own box would hide how
    // often it wraps.
    const range = document.createRange()
    range.selectNodeContents(texts.currentNode)
    const lines = [...range.getClientRects()]
    // One pixel of tolerance on both sides absorbs fractions from the layout.
    const isOut = lines.some(({ left, right }) => left < -1 || right > innerWidth + 1)
    // “Kitchen” on four lines has 7 / 4 = 1.75 letters per line and counts as squeezed. Twelve
    // letters on four lines make exactly 3 and don't, nor does any text on up to three lines.
    const isThin = lines.length > 3 && text.length / lines.length < 3
    if (isOut || isThin) found.push(text)
  }
  return found
}

test('on a phone the editor of a wall panel doesn’t scroll sideways', async ({ page, hub }) => {
  await page.setViewportSize({ width: 360, height: 740 })
  await signIn(page, hub)
  await page.goto('/settings/touch/hall-panel')
  await expect(page.getByRole('navigation', { name: 'Pages' })).toBeVisible()
  // The difference is 0 when the content is exactly as wide as the area, so nothing is left to
  // scroll to.
  await expect.poll(() => cutOff(page.getByRole('main'))).toBe(0)
})

test('a page whose content scrolls in an area of its own doesn’t scroll as well', async ({
  page,
  hub,
}) => {
  await signIn(page, hub)
  for (const [path, text] of [
    ['/settings/devices', 'Floor Lamp'],
    ['/settings/system', 'Hub Location'],
  ] as const) {
    await page.goto(path)
    // The text only has to exist, as it may lie further down in the inner area.
    await expect(page.getByRole('main').getByText(text).first()).toBeAttached()
    const spare = () =>
      page
        .getByRole('main')
        .evaluate(({ scrollHeight, clientHeight }) => scrollHeight - clientHeight)
    // The height that `main` itself could still scroll. It must be 0, because a second scrollbar
    // around the inner area would move the whole page.
    await expect.poll(spare).toBe(0)
  }
})

test('on a small phone the error in a dialog is visible without scrolling', async ({
  page,
  hub,
}) => {
  await page.setViewportSize({ width: 360, height: 600 })
  await signIn(page, hub)
  // Locators are looked up at each use, so this one serves the dialogs of all three pages.
  const dialog = page.getByRole('dialog')
  await page.goto('/reminders')
  await page.getByRole('button', { name: 'New Reminder' }).click()
  await dialog.getByLabel('Title').fill('Water the tree')
  hub.faults.fail('POST /reminders', 503, { error: 'The hub is busy' })
  await dialog.getByRole('button', { name: 'Create Reminder' }).click()
  // This check doesn't scroll, unlike a click, which first brings its target into view. The
  // message must therefore be visible right where the click has left the dialog.
  await expect(dialog.getByText('The hub is busy')).toBeInViewport()

  await page.goto('/calendar')
  await page.getByRole('button', { name: 'New Event' }).click()
  await dialog.getByRole('combobox', { name: 'Repeat' }).click()
  await page.getByRole('option', { name: 'Daily' }).click()
  // The title is left empty, so this error comes from the form and needs no failure in the hub.
  await dialog.getByRole('button', { name: 'Create' }).click()
  await expect(dialog.getByText('Please enter a title.')).toBeInViewport()

  const entities = hub.home.buses.datapoints.get('homeassistant')!.homeassistant!
  // Gives each entity an area of its own, such as Room 0 and Room 1, so whatever lists the areas
  // gets as long as possible. It has to happen before the page loads them.
  entities.forEach((entity, index) => (entity.haAreaName = `Room ${index}`))
  await page.goto('/integrations/homeassistant/homeassistant')
  await page.getByRole('checkbox', { name: /^Select all/ }).check()
  await page.getByRole('button', { name: /^Import/ }).click()
  const call = 'POST /integrations/homeassistant/ha/create-devices'
  hub.faults.fail(call, 502, { error: 'Home Assistant went away' })
  await dialog.getByRole('button', { name: 'Import' }).click()
  await expect(dialog.getByText('Home Assistant went away')).toBeInViewport()
})

test('on a phone the alarm modes fit beside each other', async ({ page, hub }) => {
  await page.setViewportSize({ width: 360, height: 740 })
  await signIn(page, hub)
  // The script runs at the start of later page loads, so the sign-in before it still used the
  // former language and `goto` below brings the German one.
  await german(page)
  await page.goto('/play/security')
  const away = page.getByRole('button', { name: 'Abwesend' }).first()
  await expect(away).toBeVisible()
  await expect.poll(() => cutOff(away)).toBe(0)
})

test('beside the menu of an upright tablet the names of datapoints are readable', async ({
  page,
  hub,
}) => {
  await page.setViewportSize({ width: 800, height: 1280 })
  await signIn(page, hub)
  await page.goto('/integrations/modbus/datapoints')
  const name = page.getByRole('cell', { name: 'Flow Temperature', exact: true })
  await expect(name).toBeVisible()
  // This is measured once and not polled, so the cell has to be visible before.
  expect((await name.boundingBox())!.width).toBeGreaterThan(100)
})

test('beside the menu of an upright tablet the name of a running irrigation zone isn’t cut off', async ({
  page,
  hub,
}) => {
  await page.setViewportSize({ width: 768, height: 1024 })
  await signIn(page, hub)
  await page.goto('/irrigation')
  const bed = page.getByRole('listitem').filter({ hasText: 'Vegetable Beds' })
  const name = bed.getByRole('heading', { name: 'Vegetable Beds' })
  await bed.getByRole('button', { name: 'Start' }).click()
  // The dialog has a Start button of its own, which is why the search is limited to it.
  await page.getByRole('dialog').getByRole('button', { name: 'Start' }).click()
  // The state appears only now and takes up room next to the name. Measuring the name before it
  // would prove nothing.
  await expect(bed.getByText('Running', { exact: true })).toBeInViewport({ ratio: 1 })
  expect(await cutOff(name)).toBe(0)
})

test('on a phone long German page titles aren’t cut off', async ({ page, hub }) => {
  await page.setViewportSize({ width: 390, height: 844 })
  await signIn(page, hub)
  await german(page)
  for (const [path, name] of [
    ['/settings/users', 'Benutzerverwaltung'],
    ['/settings/backup', 'Sicherung & Wiederherstellung'],
    ['/notifications', 'Benachrichtigungen'],
  ] as const) {
    await page.goto(path)
    const title = page.getByRole('banner').getByRole('heading', { name })
    // A ratio of 1 demands that the whole title lies in the window, while the default is content
    // with any part of it.
    await expect(title).toBeInViewport({ ratio: 1 })
    // The second argument of `poll` names the title in a failure, as the loop would otherwise not
    // tell which page it was.
    await expect.poll(() => cutOff(title), name).toBe(0)
  }
})

/** The usual size of a wall tablet. */
const tablet = { width: 1024, height: 768 }

test('long entries of the settings menu aren’t cut off', async ({ page, hub }) => {
  await page.setViewportSize(tablet)
  await signIn(page, hub)
  // Uses the same storage key as `german`, with Spanish, whose entry below is especially long.
  await page.addInitScript(() => localStorage.setItem('yavo-locale', 'es'))
  await page.goto('/settings/system')
  const entry = page.getByText('Habitaciones y dispositivos')
  await expect(entry).toBeVisible()
  expect(await cutOff(entry)).toBe(0)
})

test('on a tablet the rooms of the overview stand beside each other', async ({ page, hub }) => {
  await page.setViewportSize(tablet)
  await signIn(page, hub)
  await page.goto('/dashboard')
  const rooms = page.getByRole('main').getByRole('link', { name: /\d devices/ })
  // `evaluateAll` doesn't wait and would return an empty list too early, so the number of cards is
  // checked first.
  await expect(rooms).toHaveCount(4)
  const boxes = await rooms.evaluateAll((cards) =>
    cards.map((card) => card.getBoundingClientRect()),
  )
  // `entries()` counts from 0 after the first card was cut off, so `place` points to the left
  // neighbour: in the first round card 1 is compared with card 0. A card that wrapped into a new
  // row would begin further left and fail.
  for (const [place, { left }] of boxes.slice(1).entries()) {
    expect(left).toBeGreaterThan(boxes[place]!.right)
  }
  expect(await cutOff(page.getByRole('main'))).toBe(0)
})

test('controls that don’t fit into the top bar of a tablet are shown below it', async ({
  page,
  hub,
}) => {
  await page.setViewportSize(tablet)
  await signIn(page, hub)
  await page.goto('/settings/devices')
  for (const name of ['Rooms', 'Types']) {
    await expect(page.getByRole('tab', { name })).toBeInViewport({ ratio: 1 })
  }
  // Being in view isn't enough: the click shows that the tab also reacts in its new place.
  await page.getByRole('tab', { name: 'Types' }).click()
  await expect(page.getByRole('tab', { name: 'Types' })).toHaveAttribute('aria-selected', 'true')
})

test('a warning covers neither the menu nor the page', async ({ page, hub }) => {
  await page.setViewportSize(tablet)
  await signIn(page, hub)
  await page.goto('/irrigation')
  // The page must be open before the leak, because the warning is to arrive as a change and take
  // its room from a finished layout.
  await expect(page.getByRole('heading', { name: 'Front Lawn' })).toBeVisible()
  hub.home.setValue('valve-box-leak', 'state', true)
  const warning = page.getByRole('alert')
  await expect(warning).toBeInViewport({ ratio: 1 })
  const [main, box] = [await page.getByRole('main').boundingBox(), await warning.boundingBox()]
  // The warning may start no further left than the page, so it leaves the menu free, and no higher
  // than the page's lower edge.
  expect(box!.x).toBeGreaterThanOrEqual(main!.x)
  expect(box!.y).toBeGreaterThanOrEqual(main!.y + main!.height)
})

test('a tile shows no half words: if a text doesn’t fit, only its icon is shown', async ({
  page,
  hub,
}) => {
  await page.setViewportSize(tablet)
  await signIn(page, hub)
  await page.goto('/devices')
  const words = page.getByRole('main').getByText('Armed', { exact: true })
  // Only presence is awaited, since a text that doesn't fit is allowed to be invisible.
  await expect(words.first()).toBeAttached()
  const halves = () =>
    words.evaluateAll((all) =>
      all.flatMap((word) => {
        const place = word.parentElement!.getBoundingClientRect()
        const { top, right } = word.getBoundingClientRect()
        // A word that wrapped below its parent's lower edge counts as hidden. One that is still
        // inside and sticks out to the right is cut in half: with the parent ending at 200 and the
        // word at 215, the list gets 15.
        return top < place.bottom - 1 && right > place.right + 1 ? [right - place.right] : []
      }),
    )
  // Comparing with an empty list makes a failure show by how many pixels each word sticks out.
  await expect.poll(halves).toEqual([])
})

test('on a phone page titles begin next to their buttons, and names aren’t cut off', async ({
  page,
  hub,
}) => {
  await page.setViewportSize({ width: 390, height: 844 })
  await signIn(page, hub)
  await page.goto('/settings/cameras')
  const title = page.getByRole('banner').getByRole('heading', { name: 'Camera Settings' })
  await expect(title).toBeVisible()
  const menu = await page.getByRole('button', { name: 'Toggle settings menu' }).boundingBox()
  // The gap between the button's right edge and the title. With the button from 8 to 48 and the
  // title at 56 it is 8 pixels, which passes.
  expect((await title.boundingBox())!.x - menu!.x - menu!.width).toBeLessThan(12)

  await page.goto('/people')
  await page.getByRole('button', { name: 'Ana Maria Novak' }).click()
  const chat = page.getByRole('region', { name: 'Ana Maria Novak' })
  await expect(chat.getByRole('heading')).toBeVisible()
  expect(await cutOff(chat.getByRole('heading').getByText('Ana Maria Novak'))).toBe(0)
})

test('on a small phone a card shortens its room’s name rather than its title', async ({
  page,
  hub,
}) => {
  await page.setViewportSize({ width: 320, height: 568 })
  await signIn(page, hub)
  await page.goto('/dashboards/home')
  const title = page.getByRole('heading', { name: 'Living Room Heating' })
  await expect(title).toBeVisible()
  // `scrollWidth` is rounded, but an ellipsis appears even if only a fraction of a pixel is missing.
  const missing = await title.evaluate((heading) => {
    // The range gives the full width the text would need, with fractions, even where the heading
    // shows less of it.
    const text = document.createRange()
    text.selectNodeContents(heading)
    return text.getBoundingClientRect().width - heading.getBoundingClientRect().width
  })
  // A negative number means there is room to spare, so only a positive one stands for an ellipsis.
  expect(missing).toBeLessThanOrEqual(0)
})

test('on a narrow music card the song’s title is readable, and the buttons don’t overlap', async ({
  page,
  hub,
}) => {
  const { widgets } = hub.home.dashboards.find(({ id }) => id === 'home')!
  const widget = widgets.find(({ widgetType }) => widgetType === 'device-control')!
  // Turns an existing widget into one for the speaker. The stored dashboard is changed before
  // sign-in, so the page never sees the former device.
  Object.assign(widget.widgetConfig!, { id: 'living-speaker' })
  await signIn(page, hub)
  const card = page.locator('section', { has: page.getByRole('slider', { name: 'Volume' }) })
  // `exact` is needed because a name is otherwise matched as a part of longer ones.
  const button = (name: string) => card.getByRole('button', { name, exact: true })
  await page.setViewportSize(tablet)
  await page.goto('/dashboards/home')
  await button('Play').click()
  // Play has turned into Pause before the loop looks for a button of that name.
  await expect(button('Pause')).toBeVisible()
  for (const size of [tablet, { width: 320, height: 568 }]) {
    await page.setViewportSize(size)
    expect(await cutOff(card.getByText('Lamplight'))).toBe(0)
    // Starts again for each window size. With Previous ending at 60, Pause has to begin at 60 or
    // later, and so on. A button that moved to a new row would begin further left and fail too.
    let previousEnd = 0
    for (const name of ['Previous', 'Pause', 'Next', 'Stop']) {
      const { x, width } = (await button(name).boundingBox())!
      expect(x, `${name}, ${size.width}`).toBeGreaterThanOrEqual(previousEnd)
      previousEnd = x + width
    }
  }
})

/**
 * Long words with few or no places to break, which is what bursts narrow boxes. They are dealt out
 * in turn by `place % 3`, so the fourth room gets the first name again.
 */
const longNames = [
  'Kinderschlafzimmer im Dachgeschoss links',
  'Donaudampfschifffahrtsgesellschaft',
  'Warmwasserzirkulationspumpe',
]

/** Returns names and titles that are cut off without an ellipsis. */
const overrun = (page: Page) =>
  page.getByRole('main').evaluate((main) =>
    [...main.querySelectorAll('h1, h2, h3, a span')]
      .filter(({ scrollWidth, clientWidth }) => scrollWidth > clientWidth + 1 && clientWidth > 0)
      .filter((part) => getComputedStyle(part).textOverflow === 'clip')
      .map((part) => part.textContent),
  )

test('long names of the home, rooms and dashboards stay within their boxes', async ({
  page,
  hub,
}) => {
  const { home } = hub
  // The names are changed in the hub's own data before the page loads them.
  home.name = 'Mehrgenerationenhaus am Donaudampfschifffahrtsweg'
  home.rooms.forEach((room, place) => (room.roomName = longNames[place % 3]!))
  home.areas.forEach((area, place) => (area.areaName = longNames[place % 3]!))
  await signIn(page, hub)
  for (const size of [tablet, { width: 390, height: 844 }]) {
    await page.setViewportSize(size)
    for (const path of ['/dashboard', '/dashboard2', '/rooms', '/rooms/living-room']) {
      await page.goto(path)
      // On a page that is still empty `overrun` would find nothing and pass, so a long name has to
      // be visible first.
      await expect(page.getByRole('main').getByText(longNames[0]!).first()).toBeVisible()
      await expect.poll(() => overrun(page), `${path}, ${size.width}`).toEqual([])
    }
  }

  // Reuses the long name of the home for the dashboard's entry in the menu. The page is loaded
  // anew afterwards and so picks it up.
  home.dashboards[0]!.name = home.name
  await page.goto('/dashboards/home')
  const menu = page.getByRole('navigation', { name: 'Dashboards' })
  await expect(menu.getByRole('link', { name: home.name })).toBeInViewport({ ratio: 1 })
})

/** Returns what can't be read on tiles with long names, each with the tile's width. */
const unreadableTiles = (page: Page) =>
  page.locator('.tile').evaluateAll((tiles) =>
    tiles.flatMap((tile) => {
      const box = tile.getBoundingClientRect()
      // Gives undefined if the tile has no such part. The name is the one part required of all
      // tiles.
      const part = (selector: string) => tile.querySelector(selector)?.getBoundingClientRect()
      const name = part('.tile-name')!
      const status = part('.tile-status')
      const badges = [...tile.querySelectorAll('[data-badges] [role=img]')].map((badge) =>
        badge.getBoundingClientRect(),
      )
      // Small tolerances allow for touching edges. A missing symbol counts as ending at 0. The
      // state needs at least 10 pixels inside: with a tile ending at 200, a state that begins at
      // 195 is a fault and one at 185 isn't. A badge narrower than it is high has been squeezed.
      const faults = {
        'name above the tile': name.top < box.top,
        'name on the icon': (part('.tile-symbol')?.bottom ?? 0) > name.top + 2,
        'state below the tile': !!status && status.top + 10 > box.bottom,
        'badge on the name': badges.some(({ bottom }) => bottom > name.top + 2),
        'badge out of shape': badges.some(({ width, height }) => width < height - 1),
      }
      // An empty array vanishes in `flatMap`, so only real faults remain, in the form “98 px:
      // badge on the name”.
      return Object.entries(faults).flatMap(([fault, isSo]) =>
        isSo ? `${Math.round(box.width)} px: ${fault}` : [],
      )
    }),
  )

test('a tile with a long name still shows its state and the beginning of the name', async ({
  page,
  hub,
}) => {
  const { devices, dashboards } = hub.home
  // The short name is removed as well, so it can't stand in for the long one.
  devices.forEach((device, place) =>
    Object.assign(device, { deviceName: longNames[place % 3], shortName: null }),
  )
  // One tile has a countdown and an icon, another four icons.
  const automation = hub.home.automations.find(({ deviceId }) => deviceId === 'terrace-lights')!
  for (const valueId of ['coffee-machine.on_off', 'fridge.temperature']) {
    // The coffee machine gets one additional automation and the fridge four. Value and type are
    // joined into the id, such as `fridge.temperature1`, so the copies don't collide.
    for (const automationType of valueId.startsWith('coffee') ? ['one'] : ['1', '2', '3', '4']) {
      // The output binding decides to which value, and thereby to which device, the copied
      // automation belongs.
      const bindings = [{ bindingRole: 'output', valueId }]
      const id = valueId + automationType
      hub.home.automations.push({ ...automation, id, automationType, bindings })
    }
  }
  const board = dashboards.find(({ id }) => id === 'upstairs')!
  const withBadges = ['front-door', 'living-blinds', 'weather-station', 'coffee-machine', 'fridge']
  board.widgets.forEach((widget, place) => {
    // The first five widgets show the devices with badges. From the sixth on `withBadges[place]`
    // is undefined, and the widget keeps its own device.
    const id = withBadges[place] ?? widget.widgetConfig!.id
    Object.assign(widget.widgetConfig!, { id })
  })
  await signIn(page, hub)
  for (const [width, columns, path] of [
    [1024, 12, '/dashboards/upstairs'],
    [1024, 6, '/dashboards/upstairs'],
    [1680, 12, '/dashboards/upstairs'],
    [1024, 6, '/devices'],
    [390, 6, '/devices'],
  ] as const) {
    // The hub reads this object when the page asks for the dashboard, so it has to be set before
    // `goto`.
    board.layoutConfig = { columns, rows: 4 }
    await page.setViewportSize({ width, height: 900 })
    await page.goto(path)
    // Badges may come later than the tiles, and tiles without them would pass the checks too
    // easily.
    await expect(page.locator('[data-badges] [role=img]').first()).toBeVisible()
    await expect.poll(() => unreadableTiles(page), `${path}, ${width}, ${columns}`).toEqual([])
  }
})

test('in the table of a scene a long name doesn’t run into the checkboxes', async ({
  page,
  hub,
}) => {
  const lamp = hub.home.devices.find(({ deviceName }) => deviceName === 'Worktop Lights')!
  // This name is a single word, so the cell can't simply wrap it at a space.
  lamp.deviceName = longNames[1]!
  await page.setViewportSize(tablet)
  await signIn(page, hub)
  await page.goto('/settings/scenes')
  await page.getByRole('button', { name: 'Edit scene Cooking' }).click()
  await page.getByRole('tab', { name: 'Actions' }).click()
  const name = page.getByRole('dialog').getByText(longNames[1]!, { exact: true })
  await expect(name).toBeVisible()
  expect(await cutOff(name)).toBe(0)
})

/**
 * Changes the default font size of the browser, as a user does in its settings, so texts with
 * relative sizes grow while the window stays the same. It uses the DevTools protocol and therefore
 * works only in Chromium.
 */
async function enlarge(page: Page, size: number) {
  const browser = await page.context().newCDPSession(page)
  await browser.send('Page.setFontSizes', { fontSizes: { standard: size } })
}

// Creates a separate test for each size. Compared with the usual 16 pixels they are one and a half
// times and twice as large.
for (const size of [24, 32]) {
  test(`a phone with a font size of ${size} px stays usable`, async ({ page, hub }) => {
    await page.setViewportSize({ width: 390, height: 844 })
    await enlarge(page, size)
    await signIn(page, hub)
    for (const [path, text] of [
      ['/dashboards/home', 'Living Room Heating'],
      ['/dashboard2', 'Coming Home'],
      ['/rooms', 'Kitchen'],
      ['/settings/scenes', 'Good Night'],
      ['/alarms', 'Market day'],
      ['/security', 'Disarmed'],
      ['/shopping', 'Dishwasher tablets'],
      ['/settings/media', 'Connected Players'],
      ['/settings/users', 'jonas@home.example'],
    ] as const) {
      await page.goto(path)
      await expect(page.getByRole('main').getByText(text).first()).toBeVisible()
      await expect(page.getByRole('button', { name: 'Account', exact: true })).toBeInViewport({
        ratio: 1,
      })
      // The function itself is handed over and runs inside the page. Its result lists the
      // offending texts, so a failure shows them together with the path.
      await expect.poll(() => page.evaluate(unreadable), path).toEqual([])
    }
    // The bell rings in the hub without any action on the page, so the call has to appear over
    // whichever page was opened last.
    hub.hub.internalEvents.emit('doorbell', 'front-door-camera')
    for (const name of ['Reject', 'Answer']) {
      await expect.poll(() => cutOff(page.getByRole('button', { name })), name).toBe(0)
    }
    // The window shrinks while the call is shown, so the running call is checked at a harder size
    // than the ringing one.
    await page.setViewportSize({ width: 320, height: 640 })
    await page.getByRole('button', { name: 'Answer' }).click()
    await expect(page.getByRole('button', { name: 'End', exact: true })).toBeInViewport({
      ratio: 1,
    })
  })
}

test('large text fits into tables, dialog titles and beside a thermostat', async ({
  page,
  hub,
}) => {
  await enlarge(page, 24)
  await signIn(page, hub)
  await page.setViewportSize({ width: 390, height: 844 })
  await page.goto('/integrations/modbus/datapoints')
  for (const name of ['Register Address', 'Current Value']) {
    await expect.poll(() => cutOff(page.getByRole('columnheader', { name })), name).toBe(0)
  }
  await page.goto('/settings/cameras')
  await page.getByRole('main').getByRole('button', { name: 'Recordings' }).first().click()
  const recordings = page.getByRole('dialog')
  // The pattern can match nested elements, and the last match is the innermost one, whose box is
  // closest to the text.
  const title = await recordings
    .getByText(/^Recordings —/)
    .last()
    .boundingBox()
  const button = await recordings.getByRole('button', { name: 'Delete All' }).boundingBox()
  // The button has to begin to the right of the title, with one pixel of tolerance: if the title
  // ends at 250, anything above 249 passes.
  expect(button!.x).toBeGreaterThan(title!.x + title!.width - 1)

  await page.setViewportSize({ width: 1280, height: 800 })
  await page.goto('/dashboards/home')
  // A trial click makes all checks of a real one, including whether something else covers the
  // button, but doesn't press it. The temperature stays as it is.
  await page.getByRole('button', { name: 'Warmer' }).click({ trial: true })
  await page.getByRole('button', { name: 'Account', exact: true }).click()
  await expect.poll(() => cutOff(page.getByRole('dialog').getByText('Do Not Disturb'))).toBe(0)
})

test('on the smallest phone titles are readable, and buttons and times aren’t cut off', async ({
  page,
  hub,
}) => {
  await page.setViewportSize({ width: 320, height: 568 })
  await signIn(page, hub)
  await german(page)
  // Asks for the whole button, not just a part, to be in view.
  const isSeen = (name: string) =>
    expect(page.getByRole('button', { name, exact: true })).toBeInViewport({ ratio: 1 })
  for (const [path, title] of [
    ['/settings/devices', 'Rooms & Devices'],
    ['/settings/scenes', 'Szenen'],
    ['/intercom', 'Intercom'],
  ] as const) {
    await page.goto(path)
    const heading = page.getByRole('banner').getByRole('heading', { name: title })
    // A limit on the height keeps the title from wrapping into ever more lines, which its width
    // alone wouldn't reveal.
    await expect.poll(async () => (await heading.boundingBox())?.height, path).toBeLessThan(40)
  }
  // Still on the intercom page, the last one of the loop.
  await page.getByRole('button', { name: 'System Status' }).click()
  await isSeen('Refresh')
  await page.goto('/calendar')
  await isSeen('Toggle sidebar')
  await page.getByRole('button', { name: 'New Event' }).click()
  const start = page.getByLabel('Start time')
  // The field must stay wide enough for a time, although it shares the narrow dialog with others.
  await expect.poll(async () => (await start.boundingBox())?.width).toBeGreaterThan(120)
})

test('on a small phone the buttons of calls and alarms, and PIN errors, are visible without scrolling', async ({
  page,
  hub,
}) => {
  // All three names in a row make one far longer than any line of these windows.
  const name = longNames.join(' ')
  hub.home.cameras[0]!.cameraName = name
  await signIn(page, hub)
  await page.goto('/security')
  // The calls and the alarm below are pushed by the hub, and would be lost if the page weren't
  // connected yet.
  await waitForSocket(hub)
  const sizes = [
    { width: 320, height: 568, letters: 32 },
    { width: 568, height: 320, letters: 16 },
    { width: 667, height: 375, letters: 32 },
  ]
  // Tries all sizes while the same dialog stays open, and leaves the last one in force, so the
  // steps in between happen at 667 by 375 with large letters. `letters` is taken out because the
  // rest is exactly the size of the window.
  async function isSeen(...seen: Locator[]) {
    for (const { letters, ...size } of sizes) {
      await enlarge(page, letters)
      await page.setViewportSize(size)
      for (const part of seen) await expect(part).toBeInViewport({ ratio: 1 })
    }
  }
  const button = (label: string | RegExp) => page.getByRole('button', { name: label })

  await button('Away').first().click()
  // The digits are typed on the keyboard, so they work even if the buttons were out of view. A key
  // of the keypad is checked afterwards, together with the error.
  await page.keyboard.type('111111')
  await isSeen(page.getByText('Wrong PIN'), button('Close'), button('6'))
  await button('Close').click()

  await button('Panic Alarm').first().click()
  await isSeen(button('PANIC'), button('Cancel'))
  // Each dialog is closed before the next one is opened, or the buttons would be searched among
  // several.
  await button('Cancel').click()

  hub.hub.internalEvents.emit('doorbell', 'front-door-camera')
  await isSeen(button('Reject'), button('Answer'))
  await button('Reject').click()

  const caller = { username: name }
  const call = { id: 'call', callerId: 'jonas', calleeId: 'anna', caller, type: 'audio' }
  // Sent only to the signed-in user, who is the one being called. The long name is in `caller`,
  // where it competes with the buttons for room.
  hub.hub.emitTo('user:anna', 'people:call:incoming', call)
  await isSeen(button('Decline'), button('Answer'))
  await button('Decline').click()

  // No alarm with this id was added to the home, so the hub can't snooze it. That produces the
  // error message which has to fit beside both buttons.
  const alarm = { alarmId: 'gone', label: name, sound: 'gentle', snoozeDuration: 10 }
  hub.hub.emit('alarm:ring', alarm)
  // Anchored at the start only, because the label may go on with the duration.
  await button(/^Snooze/).click()
  const failure = page.getByText('The alarm could not be snoozed')
  await isSeen(failure, button(/^Snooze/), button('Dismiss'))
})
