/*
 * Tests how devices, rooms and areas are rearranged on the settings page by mouse, finger, arrow
 * keys and table. The helpers look at a move from three sides: `tileIn` finds what the page shows,
 * `orderIn` reads the order the hub holds, and `changes` lists the PATCH requests sent. `openPage`
 * empties the journal once the tiles are there, so requests counted afterwards come from the
 * test's own actions. Drags use screen coordinates, so both ends must be measured before the
 * pointer goes down and the tiles begin to shift.
 */
import type { Page } from '@playwright/test'
import type { RunningHub } from '../hub/server'
import { fingerOn, middleOf } from './finger'
import { expect, signIn, test } from './hub'

// Tall enough for two rooms.
test.use({ viewport: { width: 1280, height: 1600 } })

async function openPage(page: Page, hub: RunningHub) {
  await signIn(page, hub)
  await page.goto('/settings/devices')
  await expect(tileIn(page, 'Kitchen', 'Worktop Lights').locator('[data-press]')).toBeVisible()
  hub.journal.clear()
}

/**
 * Finds the tile by part of its text within one room's list. During a drag it can match two
 * elements, the tile and its copy.
 */
const tileIn = (page: Page, room: string, device: string) =>
  page
    .getByRole('list', { name: `Devices: ${room}`, exact: true })
    .getByRole('listitem')
    .filter({ hasText: device })

/**
 * Returns a point slightly left of the tile's centre. What is dropped there is placed before the
 * tile.
 */
async function pointOn(page: Page, room: string, device: string) {
  // For a tile at x = 100 that is 200 wide, this gives 180, while its centre is at 200.
  const { x, y, width, height } = (await tileIn(page, room, device).boundingBox())!
  return { x: x + width * 0.4, y: y + height * 0.5 }
}

/**
 * Gives pairs of path and body, such as 'devices/living-speaker' with its new room, in the order
 * in which the journal holds them.
 */
const changes = (hub: RunningHub) => {
  const patches = hub.journal.entries.filter(({ method }) => method === 'PATCH')
  return patches.map(({ path, body }) => [path.replace('/api/', ''), body])
}

/**
 * `filter` returns a new array, so sorting it leaves the hub's own list as it was. With null it
 * gives the devices that have no room.
 */
const orderIn = (hub: RunningHub, roomId: string | null) =>
  hub.home.devices
    .filter((device) => device.roomId === roomId)
    .sort((one, other) => one.sortOrder - other.sortOrder)
    .map(({ id }) => id)

test('dragging a device to another room sends one request for the room, and one for each new position', async ({
  page,
  hub,
}) => {
  await openPage(page, hub)
  const left = orderIn(hub, 'living-room')
  const entered = orderIn(hub, 'kitchen')
  const { x, y } = await pointOn(page, 'Kitchen', 'Worktop Lights')
  const from = await pointOn(page, 'Living Room', 'Speaker')
  await page.mouse.move(from.x, from.y)
  await page.mouse.down()
  // A short first move lets the drag begin before the pointer jumps to its target.
  await page.mouse.move(from.x + 10, from.y)
  // Move there in one step. The list checks the pointer's position only now and then, so a tile on
  // the way could be hit by chance.
  await page.mouse.move(x, y)
  await expect(tileIn(page, 'Kitchen', 'Speaker')).toBeVisible()
  await page.mouse.up()

  // The speaker is dropped before Worktop Lights, the second device in the kitchen, so it becomes
  // the second itself.
  const expected = [entered[0], 'living-speaker', ...entered.slice(1)]
  await expect.poll(() => orderIn(hub, 'kitchen')).toEqual(expected)
  expect(left.slice(-2)).toEqual(['living-speaker', 'terrace-door'])
  // One request for the room, one for the speaker's own position, one for each device that stood
  // behind it in the living room, and one for each kitchen device now behind it. With four devices
  // in the kitchen before the move that is 1 + 1 + 1 + 3 = 6.
  await expect
    .poll(() => changes(hub).length)
    .toBe(1 + 1 + (left.length - 1 - left.indexOf('living-speaker')) + entered.length - 1)
  expect(changes(hub)).toContainEqual(['devices/living-speaker', { roomId: 'kitchen' }])
  // Dragging must not switch the device.
  expect(hub.journal.entries.filter(({ method }) => method === 'POST')).toEqual([])
})

test('a long press drags a device, and the next tap switches one as usual', async ({
  browser,
  hub,
}) => {
  // Touch has to be switched on when the browser context is created, so the test opens a page of
  // its own, which needs the hub's address and has to be closed at the end.
  const page = await browser.newPage({
    baseURL: hub.url,
    hasTouch: true,
    viewport: { width: 390, height: 1400 },
  })
  await openPage(page, hub)
  const finger = await fingerOn(page)
  const start = await pointOn(page, 'Living Room', 'Speaker')
  const end = await pointOn(page, 'Kitchen', 'Worktop Lights')
  await finger.press(start)
  // The finger must rest until the tile is lifted, which this class shows. Sliding earlier
  // wouldn't be a long press.
  await expect(tileIn(page, 'Living Room', 'Speaker')).toHaveClass(/shadow-float/)
  await finger.slide(start, end)
  await expect(tileIn(page, 'Kitchen', 'Speaker')).toBeVisible()
  await finger.lift()
  await expect.poll(() => orderIn(hub, 'kitchen')).toContain('living-speaker')

  await tileIn(page, 'Kitchen', 'Worktop Lights').locator('[data-press]').tap()
  // Exactly one request: the tap after a drag must neither be swallowed nor count twice.
  await expect
    .poll(() => hub.journal.of('POST /devices/worktop/values/on_off/control'))
    .toHaveLength(1)
  await page.close()
})

test('a finger can drag a device beyond the visible part of the page', async ({ browser, hub }) => {
  const page = await browser.newPage({
    baseURL: hub.url,
    hasTouch: true,
    viewport: { width: 390, height: 844 },
  })
  await signIn(page, hub)
  await page.goto('/settings/devices')
  const finger = await fingerOn(page)
  const start = await middleOf(tileIn(page, 'Living Room', 'Floor Lamp'))
  await finger.press(start)
  await expect(tileIn(page, 'Living Room', 'Floor Lamp')).toHaveClass(/shadow-float/)
  // Ten pixels above the lower edge of the 844-pixel screen, where holding the tile makes the page
  // scroll.
  await finger.slide(start, { ...start, y: 834 })
  const left = page.getByRole('list', { name: 'Devices: Living Room' })
  await expect(async () => {
    // Keep moving by one pixel, because a real finger is never quite still.
    for (const y of [834, 835]) await finger.move({ ...start, y })
    // The timeout is as good as none, so that a failed check returns at once and the finger moves
    // again after 50 milliseconds.
    await expect(left).not.toBeInViewport({ timeout: 1 })
  }).toPass({ intervals: [50] })
  // Back to the middle of the screen, away from the edge, before letting go.
  await finger.slide({ ...start, y: 835 }, { ...start, y: 420 })
  await finger.lift()
  const { devices } = hub.home
  // How far the page has scrolled varies, so the test only asks that the lamp has left its room,
  // not where it landed.
  await expect
    .poll(() => devices.find(({ id }) => id === 'floor-lamp')!.roomId)
    .not.toBe('living-room')
  await expect(page.getByRole('listitem').filter({ hasText: 'Floor Lamp' }).last()).toBeInViewport()
  await page.close()
})

test('a tile dropped on the middle of another tile joins its room, even if other devices were deleted meanwhile', async ({
  page,
  hub,
}) => {
  await openPage(page, hub)
  const from = await middleOf(tileIn(page, 'Living Room', 'Floor Lamp'))
  const to = await middleOf(tileIn(page, 'Kitchen', 'Worktop Lights'))
  await page.mouse.move(from.x, from.y)
  await page.mouse.down()
  await page.mouse.move(from.x + 10, from.y)
  await page.mouse.move(to.x, to.y)
  await expect(tileIn(page, 'Kitchen', 'Floor Lamp')).toBeVisible()
  // A list keeps its tiles during a drag, so the tile of the hall shows that the events arrived.
  for (const id of ['living-ceiling', 'hall-light']) hub.hub.emit('device:deleted', { id })
  await expect(tileIn(page, 'Hall', 'Light')).toBeHidden()
  await page.mouse.up()
  // Only the room is checked, because a drop on the exact middle may place the tile before or
  // after the other one.
  await expect.poll(() => orderIn(hub, 'kitchen')).toContain('floor-lamp')
})

test('a tile disappears if its device is deleted while it is dragged', async ({ page, hub }) => {
  await openPage(page, hub)
  const tile = tileIn(page, 'Living Room', 'Floor Lamp')
  const { x, y } = await middleOf(tile)
  await page.mouse.move(x, y)
  await page.mouse.down()
  await page.mouse.move(x + 10, y)
  // While it is dragged, the tile has a copy under the pointer.
  await expect(tile).toHaveCount(2)
  // The lamp's event is sent before the hall's, so once the hall's tile is gone the page has
  // received both.
  for (const id of ['floor-lamp', 'hall-light']) hub.hub.emit('device:deleted', { id })
  await expect(tileIn(page, 'Hall', 'Light')).toBeHidden()
  await page.mouse.up()
  await expect(tile).toHaveCount(0)
  // Letting go of a deleted device must not send a move for it.
  expect(changes(hub)).toEqual([])
})

test('arrow keys move a device from room to room, and only its final place is sent', async ({
  page,
  hub,
}) => {
  await openPage(page, hub)
  const left = orderIn(hub, 'living-room')
  const handle = page.getByRole('button', { name: 'Move Terrace Door with the arrow keys' })
  await handle.focus()
  // Terrace Door starts as the last in the living room. Up and down bring it back there, the next
  // "down" takes it to the top of the kitchen, and the last one to index 1.
  for (const key of ['ArrowUp', 'ArrowDown', 'ArrowDown', 'ArrowDown'])
    await page.keyboard.press(key)
  // Keys go to whatever has the focus, so the handle must keep it even when its tile changes
  // lists.
  await expect(handle).toBeFocused()
  await expect.poll(() => orderIn(hub, 'kitchen').indexOf('terrace-door')).toBe(1)
  expect(orderIn(hub, 'living-room')).toEqual(left.slice(0, -1))
  // Passing through several places must still lead to a single change of room.
  expect(changes(hub).filter(([, body]) => 'roomId' in (body as object))).toEqual([
    ['devices/terrace-door', { roomId: 'kitchen' }],
  ])
})

test('a device returns to its place if the hub refuses the move', async ({ page, hub }) => {
  await openPage(page, hub)
  hub.faults.fail('PATCH /devices/terrace-door', 403, { error: 'You are not allowed to do this' })
  await page.getByRole('button', { name: 'Move Terrace Door with the arrow keys' }).focus()
  await page.keyboard.press('ArrowDown')
  // The tile moves before the hub has answered, and goes back only when the refusal arrives. The
  // order of these checks follows that sequence.
  await expect(tileIn(page, 'Kitchen', 'Terrace Door')).toBeVisible()
  await expect(page.getByText('You are not allowed to do this')).toBeVisible()
  await expect(tileIn(page, 'Living Room', 'Terrace Door')).toBeVisible()
})

test('rooms and areas are renumbered after a move, and the table changes a device’s room', async ({
  page,
  hub,
}) => {
  await openPage(page, hub)
  await page.getByRole('button', { name: 'Move Hall with the arrow keys' }).press('Home')
  // The expected order after Hall has moved to the front. Each room's number is its index here,
  // from 0 for the hall to 5 for the garage, and all six are sent.
  const ground = ['hall', 'living-room', 'kitchen', 'dining-room', 'utility-room', 'garage']
  await expect.poll(() => changes(hub)).toHaveLength(ground.length)
  // The requests are sent at the same time, so they can arrive in any order.
  expect(changes(hub)).toEqual(
    expect.arrayContaining(
      ground.map((id, sortOrder) => [`rooms/${id}/sort-order`, { sortOrder }]),
    ),
  )
  // Cleared so that the five requests for the areas are counted without those for the rooms.
  hub.journal.clear()
  await page.getByRole('button', { name: 'Move Garden with the arrow keys' }).press('ArrowUp')
  await expect.poll(() => changes(hub)).toHaveLength(5)
  expect(changes(hub)).toContainEqual(['areas/garden/sort-order', { sortOrder: 2 }])

  await page.getByRole('tab', { name: 'Table' }).click()
  await page.getByRole('list', { name: 'Devices: Living Room' }).scrollIntoViewIfNeeded()
  await page.getByRole('combobox', { name: 'Room of Terrace Door' }).click()
  await page.getByRole('option', { name: 'No Room' }).click()
  await expect(tileIn(page, 'No Room', 'Terrace Door')).toBeVisible()
  // "No Room" has to be sent as an explicit null. A body without `roomId` would not compare equal.
  await expect.poll(() => changes(hub).at(-1)).toEqual(['devices/terrace-door', { roomId: null }])
})
