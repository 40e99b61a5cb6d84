/*
 * Runs the scenes page against a hub whose data the tests can read and change directly through
 * `hub.home`. They edit scenes in a dialog with several tabs, disturb single requests with
 * `hub.faults` or `page.route`, and then compare the hub's stored actions and details with what
 * was entered. Many checks concern a form and a hub that no longer agree after an error. Details
 * and actions are saved by separate requests, so one of them can succeed while the other fails.
 */
import type { Page } from '@playwright/test'
import { expect, signIn, test } from './hub'

/**
 * A tile's name goes on after the scene's name, for example with the number of actions or
 * "Active", so just the beginning is matched. This also leaves out the button "Edit scene …".
 */
const tile = (page: Page, name: string) =>
  page.getByRole('button', { name: new RegExp(`^${name}`) })

/**
 * The returned locator stands for whichever dialog is open, not for this scene's. It can therefore
 * be used again after another scene has been opened.
 */
async function edit(page: Page, name: string) {
  await page.getByRole('button', { name: `Edit scene ${name}` }).click()
  return page.getByRole('dialog')
}

test('a scene is shown as active while the devices have its values, without requests to the hub', async ({
  page,
  hub,
}) => {
  await signIn(page, hub)
  await page.goto('/settings/scenes')
  const reading = tile(page, 'Reading')
  await reading.click()
  await expect(page.getByText('Scene "Reading" executed successfully')).toBeVisible()
  await expect(reading).toContainText('Active')

  // Requests caused by running the scene have to be over before the journal is cleared, or they
  // would be counted below.
  await page.waitForLoadState('networkidle')
  hub.journal.clear()
  // A brightness of 30 differs from the scene's value and 70 equals it again. The tile has to
  // follow both changes from the device values alone.
  hub.home.setValue('floor-lamp', 'brightness', 30)
  await expect(reading).not.toContainText('Active')
  hub.home.setValue('floor-lamp', 'brightness', 70)
  await expect(reading).toContainText('Active')
  expect(hub.journal.entries.filter(({ path }) => path.includes('scene'))).toEqual([])

  // Disables a device directly in the hub's data. The message has to name the device that kept the
  // scene from running.
  hub.home.devices.find(({ deviceName }) => deviceName === 'Cooker Hood')!.enabled = false
  await tile(page, 'Cooking').click()
  await expect(page.getByText('Scene "Cooking" failed: Cooker Hood is disabled')).toBeVisible()
})

test('scenes stay visible if loading them again fails', async ({ page, hub }) => {
  await signIn(page, hub)
  await page.goto('/settings/scenes')
  // The first loading must be complete before the fault is set, so that it hits the loading after
  // the dialog.
  await expect(tile(page, 'Reading')).toBeVisible()
  await page.getByRole('button', { name: 'Add Scene' }).click()
  hub.faults.fail('GET /scenes', 500, { error: 'The disk is asleep' })
  // Closing the dialog loads the scenes again, and this request fails. The tiles from the first
  // loading have to remain beside the message.
  await page.getByRole('dialog').getByRole('button', { name: 'Cancel' }).click()
  await expect(page.getByRole('alert')).toContainText('The disk is asleep')
  await expect(tile(page, 'Reading')).toBeVisible()
  // The fault applied to a single request, so this attempt succeeds and the message goes away.
  await page.getByRole('alert').getByRole('button', { name: 'Try again' }).click()
  await expect(page.getByRole('alert')).toHaveCount(0)
})

test('the values of a scene can be changed only after they were loaded', async ({ page, hub }) => {
  await signIn(page, hub)
  await page.goto('/settings/scenes')
  await expect(tile(page, 'Cooking')).toContainText('4 actions')
  // `Infinity` keeps the fault until `clear` is called, however often the page asks. Saving has to
  // be impossible meanwhile, as the page doesn't know which values it would replace.
  hub.faults.fail('GET /scenes/cooking/actions', 500, { error: 'The hub is busy' }, Infinity)
  const dialog = await edit(page, 'Cooking')
  await dialog.getByRole('tab', { name: 'Actions' }).click()
  const save = dialog.getByRole('button', { name: 'Save Values' })
  await expect(dialog).toContainText('The hub is busy')
  await expect(save).toBeDisabled()
  hub.faults.clear()
  await dialog.getByRole('button', { name: 'Try again' }).click()

  const value = (name: string) => dialog.getByRole('listitem', { name })
  // The checkbox decides whether the value belongs to the scene. Clicking it takes the worktop
  // lights out, which is why four actions become three.
  await value('Worktop Lights, On/Off').getByRole('checkbox', { name: 'On/Off' }).click()
  // This is one above the upper limit of 100. The attempt to save has to show a message and leave
  // the dialog open with the other changes.
  await value('Ceiling Light, Brightness').getByRole('textbox').fill('101')
  await value('Cooker Hood, Speed').getByRole('combobox').click()
  await page.getByRole('option', { name: 'High' }).click()
  await save.click()
  await expect(dialog).toContainText('Brightness must lie between 0 and 100')
  await value('Ceiling Light, Brightness').getByRole('textbox').fill('80')
  await save.click()
  await expect(dialog).toBeHidden()
  await expect(tile(page, 'Cooking')).toContainText('3 actions')
  // Reads the stored values in their order. The text "80" is saved as a number and the option
  // "High" as 2.
  const kept = hub.home.sceneActions.get('cooking')!.map(({ config }) => config.targetValue)
  expect(kept).toEqual([true, 80, 2])
})

test('values that are restored after a lost response are saved as well', async ({ page, hub }) => {
  await signIn(page, hub)
  await page.goto('/settings/scenes')
  // Remains the list from before the edit, because saving puts a new list in its place. The check
  // after the lost response would fail otherwise.
  const before = hub.home.sceneActions.get('cooking')!
  const dialog = await edit(page, 'Cooking')
  await dialog.getByRole('tab', { name: 'Actions' }).click()
  const save = dialog.getByRole('button', { name: 'Save Values' })
  // Clicks the first checkbox of two values. A second call restores the form to what was loaded.
  async function change() {
    for (const name of ['Worktop Lights, On/Off', 'Coffee Machine, On/Off']) {
      await dialog.getByRole('listitem', { name }).getByRole('checkbox').first().click()
    }
  }
  hub.faults.lose('PUT /scenes/cooking/actions')
  await change()
  await save.click()
  await expect(dialog.getByText('API error: 504')).toBeVisible()
  // The hub has taken over the change, although the page shows an error.
  expect(hub.home.sceneActions.get('cooking')).not.toEqual(before)
  // Now the form looks untouched compared with what was loaded, but the hub has other values. The
  // page has to send them anyway.
  await change()
  await save.click()
  await expect(dialog).toBeHidden()
  expect(hub.home.sceneActions.get('cooking')).toEqual(before)
})

test('editing the values of one room asks before it changes anything, and can keep the actions and the room of the scene', async ({
  page,
  hub,
}) => {
  await signIn(page, hub)
  await page.goto('/settings/scenes')
  // This is the hub's own list and not a copy, so the delay set next is part of the stored scene.
  // Saving must not lose it.
  const before = hub.home.sceneActions.get('good-night')!
  before[0]!.delayMs = 4000
  const dialog = await edit(page, 'Good Night')
  await dialog.getByLabel('Scene Name').fill('Sleep Well')
  // The scene belongs to no room. Choosing one here shows the values of its devices, and the
  // answer to the question below decides what becomes of the room.
  await dialog.getByRole('combobox', { name: 'Room' }).click()
  await page.getByRole('option', { name: 'Bedroom' }).click()
  await dialog.getByRole('tab', { name: 'Actions' }).click()
  const position = dialog.getByRole('listitem', { name: /Shutter, Position/ })
  await position.getByRole('textbox').fill('90')
  const save = dialog.getByRole('button', { name: 'Save Values' })
  await save.click()
  const question = page.getByRole('alertdialog', { name: 'Keep 13 other actions?' })
  await question.getByRole('button', { name: 'Cancel' }).click()
  await expect(dialog).toBeVisible()
  // `toBe` compares the object itself, so even saving a list with equal content would be noticed.
  // Cancelling must send nothing.
  expect(hub.home.sceneActions.get('good-night')).toBe(before)
  // Only the request for the details fails. The one for the actions has a path of its own and
  // succeeds.
  hub.faults.fail('PUT /scenes/good-night', 503, { error: 'The hub is starting' })
  await save.click()
  await question.getByRole('button', { name: 'Keep them' }).click()
  await expect(dialog).toContainText('The hub is starting')
  // The hub has already saved the actions, so only the details are sent again, without another
  // question.
  await save.click()
  await expect(dialog).toBeHidden()
  // Three clicks on the button led to one request for the actions: the first was cancelled, the
  // second saved them, and the third had just the details left.
  expect(hub.journal.of('PUT /scenes/good-night/actions')).toHaveLength(1)
  const isShutter = ({ config }: (typeof before)[number]) =>
    config.valueId === 'bedroom-shutter.position'
  // Nothing but the shutter's target may differ. The order, the other actions and the delay of
  // 4000 have to be the same as before.
  expect(hub.home.sceneActions.get('good-night')).toEqual(
    before.map((action) =>
      isShutter(action) ? { ...action, config: { ...action.config, targetValue: 90 } } : action,
    ),
  )
  const scene = hub.home.scenes.find(({ id }) => id === 'good-night')
  // The new name is saved, but the scene still has no room. Keeping the other actions means that
  // it isn't tied to the bedroom.
  expect(scene).toMatchObject({ sceneName: 'Sleep Well', roomId: null })
})

test('both save buttons save the changes of both tabs, and nothing else', async ({ page, hub }) => {
  await signIn(page, hub)
  await page.goto('/settings/scenes')
  const dialog = await edit(page, 'Cooking')
  const open = (tab: string) => dialog.getByRole('tab', { name: tab }).click()
  const choose = async (room: string) => {
    await dialog.getByRole('combobox', { name: 'Room' }).click()
    await page.getByRole('option', { name: room }).click()
  }
  // A locator searches anew at each use, so this one stays valid while tabs and rooms change.
  const brightness = dialog
    .getByRole('listitem', { name: 'Ceiling Light, Brightness' })
    .getByRole('textbox')
  await dialog.getByLabel('Scene Name').fill('Feast')
  await open('Actions')
  // This value isn't saved yet. It has to survive the change of tabs and the detour through
  // another room.
  await brightness.fill('35')
  await open('Details')
  await expect(dialog.getByLabel('Scene Name')).toHaveValue('Feast')
  // Choosing another room and returning keeps what was typed for the first one.
  await choose('Bedroom')
  await open('Actions')
  await expect(dialog.getByRole('listitem', { name: /Shutter, Position/ })).toBeVisible()
  await open('Details')
  await choose('Kitchen')
  await open('Actions')
  await expect(brightness).toHaveValue('35')
  await open('Details')
  // Pressed on the tab with the details, yet it has to send the brightness from the other tab too.
  await dialog.getByRole('button', { name: 'Save Changes' }).click()
  await expect(dialog).toBeHidden()
  await expect(tile(page, 'Feast')).toBeVisible()
  expect(hub.home.sceneActions.get('cooking')!.map(({ config }) => config.targetValue)).toContain(
    35,
  )

  hub.journal.clear()
  // `dialog` was made for the first scene, but it finds the dialog that is open now.
  await edit(page, 'Good Night')
  await choose('Bedroom')
  await open('Actions')
  // The counterpart of the first half: the button on the tab with the actions has to save the new
  // room. As no value was changed, no request for actions may follow.
  await dialog.getByRole('button', { name: 'Save Values' }).click()
  await expect(dialog).toBeHidden()
  expect(hub.home.scenes.find(({ id }) => id === 'good-night')!.roomId).toBe('bedroom')
  expect(hub.journal.of('PUT /scenes/good-night/actions')).toEqual([])
})

test('a scene is created, found, moved to a room and deleted', async ({ page, hub }) => {
  await signIn(page, hub)
  await page.goto('/settings/scenes')
  await page.getByRole('button', { name: 'Add Scene' }).click()
  const dialog = page.getByRole('dialog')
  await dialog.getByLabel('Scene Name').fill('Siesta')
  hub.faults.fail('POST /scenes', 503, { error: 'The hub is starting' })
  await dialog.getByRole('button', { name: 'Create Scene' }).click()
  await expect(dialog).toContainText('The hub is starting')
  // The name isn't typed again, so this works only if the dialog has kept it after the error.
  await dialog.getByRole('button', { name: 'Create Scene' }).click()
  await expect(dialog).toBeHidden()

  // A part of the name in lower case has to be enough to find the scene.
  await page.getByPlaceholder('Search scenes...').fill('sies')
  await expect(tile(page, 'Reading')).toBeHidden()
  await edit(page, 'Siesta')
  await dialog.getByRole('tab', { name: 'Actions' }).click()
  // Without a room there are no devices to choose values for, so nothing can be saved here.
  await expect(dialog).toContainText('No room assigned')
  await expect(dialog.getByRole('button', { name: 'Save Values' })).toBeDisabled()
  await dialog.getByRole('tab', { name: 'Details' }).click()
  await dialog.getByRole('combobox', { name: 'Room' }).click()
  await page.getByRole('option', { name: 'Studio' }).click()
  await dialog.getByLabel('Enable scene').click()
  await dialog.getByRole('button', { name: 'Save Changes' }).click()
  await expect(dialog).toBeHidden()
  // The heading appears because the scene is now listed under its new room.
  await expect(page.getByRole('heading', { name: 'Studio' })).toBeVisible()
  await expect(tile(page, 'Siesta')).toContainText('disabled')
  // `force` skips Playwright's wait for a usable button. The click must not run the disabled
  // scene, which the empty history and the journal confirm below.
  await tile(page, 'Siesta').click({ force: true })

  await edit(page, 'Siesta')
  await dialog.getByRole('tab', { name: 'History' }).click()
  await expect(dialog).toContainText('No execution history yet')
  // Matches the address of a scene itself, but not longer ones such as those of its actions.
  const removal = /\/api\/scenes\/[^/]+$/
  const remove = async () => {
    await dialog.getByRole('button', { name: 'Delete Scene' }).click()
    await page.getByRole('alertdialog').getByRole('button', { name: 'Delete' }).click()
  }
  // If another server at the hub's address responds with a 404 page, the scene doesn't count as
  // deleted.
  await page.route(removal, (route) => route.fulfill({ status: 404, body: '<html></html>' }))
  await remove()
  await expect(dialog.getByRole('status')).toContainText('HTML')
  await page.unroute(removal)
  // The hub deletes the scene, but its response is lost. The second try gets a 404, which counts as
  // success.
  await page.route(removal, async (route) => {
    // Other requests to this address go on as usual, so just the deletion is disturbed.
    if (route.request().method() !== 'DELETE') return route.fallback()
    // Sends the request to the hub and then cuts the connection to the page, in this order.
    // Aborting first would leave the scene undeleted.
    await route.fetch()
    await route.abort('connectionreset')
  })
  await remove()
  await expect(dialog.getByRole('status')).toContainText('Error')
  await page.unroute(removal)
  await remove()
  await expect(tile(page, 'Siesta')).toBeHidden()
  expect(hub.journal.entries.some(({ path }) => path.endsWith('/execute'))).toBe(false)
})

test('an update of the app waits until a scene and its picture are saved', async ({
  page,
  hub,
}) => {
  await signIn(page, hub)
  await page.goto('/settings/scenes')
  await edit(page, 'Cooking')
  // The name ties this locator to the scene's form while the picture is edited on top of it.
  const dialog = page.getByRole('dialog', { name: 'Edit Scene' })
  await dialog.getByLabel('Scene Name').fill('Baking')
  // The wait has to begin before the click, or the event could be missed.
  const chooser = page.waitForEvent('filechooser')
  await dialog.getByRole('button', { name: 'Upload Image' }).click()
  // A small drawing made in memory, so the test needs no picture on the disk.
  const drawing = '<svg xmlns="http://www.w3.org/2000/svg" width="60" height="60"/>'
  const buffer = Buffer.from(drawing)
  await (await chooser).setFiles({ name: 'sun.svg', mimeType: 'image/svg+xml', buffer })

  // Code that the page loads on demand is gone, as happens when a server has a newer version of
  // the app. The page has to take this as an update and not as a failed cut-out.
  await page.route('**/assets/cutOut-*.js', (route) => route.fulfill({ status: 404 }))
  await page.getByRole('button', { name: 'Remove Background' }).click()
  await expect(page.getByText('Yavo has been updated')).toBeVisible()
  await page.getByRole('button', { name: 'Save', exact: true }).click()
  // The button becomes usable when the picture has been taken over. Despite the pending update the
  // form must still be open.
  await expect(dialog.getByRole('button', { name: 'Remove', exact: true })).toBeEnabled()

  // Listens for the reload before saving, because the page may load anew right after the scene is
  // saved.
  const loadedAnew = page.waitForEvent('load')
  await dialog.getByRole('button', { name: 'Save Changes' }).click()
  await loadedAnew
  await expect(page).toHaveURL(/scenes/)
  // After the reload the form's state is gone, so this name comes from the hub.
  await expect(page.getByText('Baking')).toBeVisible()
})

test('a scene that is created again after a lost response exists once, with the later name', async ({
  page,
  hub,
}) => {
  await signIn(page, hub)
  await page.goto('/settings/scenes')
  await expect(tile(page, 'Cooking')).toBeVisible()
  // Remembers how many scenes there are at the start, so that those added by this test can be cut
  // out at the end.
  const count = hub.home.scenes.length
  await page.getByRole('button', { name: 'Add Scene' }).click()
  const dialog = page.getByRole('dialog')
  const create = dialog.getByRole('button', { name: 'Create Scene' })
  await dialog.getByLabel('Scene Name').fill('Film')
  hub.faults.lose('POST /scenes')
  await create.click()
  await expect(dialog).toContainText('504')
  // Renaming after the lost response means that the second attempt must change the scene that
  // exists already.
  await dialog.getByLabel('Scene Name').fill('Film night')
  await create.click()
  await expect(dialog).toBeHidden()
  await expect(tile(page, 'Film night')).toBeVisible()
  // Comparing the whole list of new scenes checks the name and the number at once.
  expect(hub.home.scenes.slice(count).map(({ sceneName }) => sceneName)).toEqual(['Film night'])
})
