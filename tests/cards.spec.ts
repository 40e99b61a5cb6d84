/*
 * Drives the dashboards in a browser and checks both sides of an action: what the page shows, and
 * what arrived at the hub according to `hub.journal`. Test data and failures are set on the `hub`
 * fixture (`hub.home`, `hub.faults`) before the page that needs them is opened. A check that reads
 * the journal directly sees it only once, so it comes after a visible sign that the page has
 * finished; otherwise the journal is polled.
 */
import { expect, signIn, test } from './hub'

test('the tiles of a devices card switch their devices and open the controls', async ({
  page,
  hub,
}) => {
  await signIn(page, hub)
  await page.goto('/dashboards/garden')
  await page.getByRole('button', { name: 'Dashboard actions' }).click()
  await page.getByRole('menuitem', { name: 'Add widget' }).click()
  await page.getByRole('button', { name: 'Devices Card' }).click()
  await page.getByRole('button', { name: 'Add Widget', exact: true }).click()

  const editor = page.getByRole('dialog', { name: 'Devices Card' })
  await editor.getByRole('combobox', { name: 'Filter by' }).click()
  await page.getByRole('option', { name: 'Specific devices' }).click()
  await editor.getByRole('button', { name: 'Worktop Lights' }).click()
  await editor.getByRole('button', { name: 'Front Door', exact: true }).click()
  // Front Door was selected second, so a single step up puts it before Worktop Lights. The check
  // of `deviceIds` compares the positions too, so it fails if the new order isn't saved.
  await editor.getByRole('button', { name: /^Move Front Door with/ }).press('ArrowUp')
  await editor.getByRole('button', { name: 'Save' }).click()
  await expect(editor).toBeHidden()
  // Takes the newest PUT, so earlier ones don't matter. The editor has to be hidden first, because
  // the journal isn't polled here.
  const saved = hub.journal.entries.filter(({ method }) => method === 'PUT').at(-1)
  expect(saved?.body).toMatchObject({ widgetConfig: { deviceIds: ['front-door', 'worktop'] } })

  await page.getByRole('button', { name: 'Dashboard actions' }).click()
  await page.getByRole('menuitem', { name: 'Toggle edit mode' }).click()
  const card = page.locator('[data-widget]').last()
  await card.getByRole('button', { name: 'Device controls' }).last().click()
  const controls = page.getByRole('dialog', { name: 'Worktop Lights' })
  await expect(controls).toBeVisible()
  await controls.getByRole('button', { name: 'Close' }).click()
  await expect(controls).toBeHidden()
  // The last tile is Worktop Lights, since Front Door was moved up. It has to read On before the
  // click, or the later Off would prove nothing.
  const lamp = card.locator('[data-press]').last()
  await expect(lamp.getByText('On', { exact: true })).toBeVisible()
  await lamp.click()
  await expect(lamp.getByText('Off', { exact: true })).toBeVisible()
})

test('a scene runs once, however often it is pressed', async ({ page, hub }) => {
  await signIn(page, hub)
  await page.goto('/dashboards/family')
  await page.getByRole('button', { name: 'Movie Night' }).dblclick()
  await expect(page.getByRole('button', { name: 'Movie Night' })).toBeDisabled()
  await expect(page.getByRole('button', { name: 'Movie Night' })).toBeEnabled()
  // Counted only after the button was disabled and then enabled again, when a second run from the
  // double click would have been recorded.
  expect(hub.journal.of('POST /scenes/movie-night/execute')).toHaveLength(1)
})

test('the overview of the whole home can be loaded again after an error', async ({ page, hub }) => {
  await signIn(page, hub)
  hub.faults.fail('GET /areas', 500, { error: 'Just starting' }, 9)
  await page.goto('/dashboard2')
  const main = page.getByRole('main')
  await expect(main.getByText('Just starting')).toBeVisible()
  // The fault has to be gone before Retry is pressed, or the new request could fail as well.
  hub.faults.clear()
  await main.getByRole('button', { name: 'Retry' }).click()
  await expect(main.getByRole('heading', { name: hub.home.name })).toBeVisible()
  await expect(main.getByRole('heading', { name: 'Upper Floor' })).toBeVisible()
  await main.getByRole('button', { name: 'Good Night' }).click()
  await expect.poll(() => hub.journal.of('POST /scenes/good-night/execute')).toHaveLength(1)
})

test('the activity of a device is loaded only when the user scrolls to it', async ({
  page,
  hub,
}) => {
  const { widgets } = hub.home.dashboards.find(({ id }) => id === 'garden')!
  const card = { widgetType: 'device-control', widgetConfig: { id: 'worktop', colSpan: 2 } }
  // Empties the array in place and leaves one widget, which takes its remaining fields from the
  // former first one. `widgets[0]` is read before `splice` removes it.
  widgets.splice(0, Infinity, { ...widgets[0]!, ...card })
  await signIn(page, hub)
  await page.goto('/dashboards/garden')
  const histories = () => hub.journal.entries.filter(({ path }) => path.includes('/history'))
  const lamp = page.getByRole('main').getByRole('button', { name: 'On', exact: true })
  await lamp.click()
  // The locator matches the name On, so it finds nothing once the lamp is off. By then the page
  // has loaded and reacted, which gives the empty list of history requests below its meaning.
  await expect(lamp).toBeHidden()
  expect(histories()).toEqual([])
  await page.getByRole('heading', { name: 'Activity' }).scrollIntoViewIfNeeded()
  await expect.poll(histories).not.toEqual([])
})
