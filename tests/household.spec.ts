/*
 * Checks the pages on which a household manages its zones, people, accounts and assistant, mostly
 * by comparing what the page shows with what reached the hub. Tests sign in, arrange faults on the
 * hub for the requests to come, act on the page, and then read the hub's journal or its home data.
 * A fault has to be set before the click that sends its request. Several tests repeat an action
 * after a failure, to show that the input survived and that the second attempt works.
 */
import type { Page } from '@playwright/test'
import { expect, signIn, test } from './hub'

/**
 * Inserted as HTML, this would become an image whose error handler runs. The tests use it as a
 * name and expect to read it back as plain text.
 */
const MARKUP = '<img src=x onerror="document.title=1">'

const choose = async (page: Page, field: string, option: string) => {
  await page.getByRole('combobox', { name: field }).click()
  await page.getByRole('option', { name: option, exact: true }).click()
}

test('zones are drawn on the map, and an error keeps what was typed for a new one', async ({
  page,
  hub,
}) => {
  await signIn(page, hub)
  await page.goto('/map')
  const map = page.locator('.leaflet-container')
  await expect(page.getByRole('button', { name: 'Anna Novak' })).toBeVisible()
  const circles = map.locator('path.leaflet-interactive')
  await expect(circles).toHaveCount(3)

  // This click comes before zones are being managed, so it must not start one. The panel opened
  // next still asks for a click on the map.
  await map.click({ position: { x: 300, y: 120 } })
  await page.getByRole('button', { name: 'Manage zones' }).click()
  const panel = page.getByRole('region', { name: 'Geofence Zones' })
  await expect(panel).toContainText('Click on the map to create a new zone')
  await map.click({ position: { x: 300, y: 120 } })
  const create = panel.getByRole('button', { name: 'Create Zone' })
  await expect(create).toBeDisabled()
  await panel.getByPlaceholder('Zone name').fill(MARKUP)
  const latitude = panel.getByLabel('Lat')
  // `fill` would replace the whole value at once. Going to the end and typing key by key shows
  // that the field doesn't reformat or reset the number between two keystrokes.
  await latitude.press('End')
  await page.keyboard.type('12')
  await expect(latitude).toHaveValue(/12$/)
  // The fault applies to one request, so the second click on the same button succeeds without the
  // name being entered again.
  hub.faults.fail('POST /presence/zones', 503, { error: 'Not now' })
  await create.click()
  await expect(page.getByText('Not now')).toBeVisible()
  await expect(panel.getByPlaceholder('Zone name')).toHaveValue(MARKUP)
  await create.click()
  await expect(panel.getByText(MARKUP)).toBeVisible()
  await expect(circles).toHaveCount(4)
  // The hover makes the map draw the name in a tooltip, a second place besides the panel where
  // markup could turn into an element. The count of `img[src=x]` covers both.
  await circles.last().hover()
  await expect(page.getByRole('tooltip').filter({ hasText: MARKUP })).toBeVisible()
  await expect(map.locator('img[src=x]')).toHaveCount(0)

  // The new zone is the last in the list. Deleting it brings the four circles back to the three
  // that the home started with.
  await panel.getByRole('button', { name: 'Delete zone' }).last().click()
  await page.getByRole('alertdialog').getByRole('button', { name: 'Delete' }).click()
  await expect(circles).toHaveCount(3)
})

test('a person on the map shows only their own phones and history', async ({ page, hub }) => {
  await signIn(page, hub)
  await page.goto('/map')
  await page.getByRole('button', { name: 'Jonas Weber' }).click()
  const jonas = page.getByRole('region', { name: 'Jonas Weber' })
  await jonas.getByRole('button', { name: 'Find this device' }).click()
  await jonas.getByRole('button', { name: 'History' }).click()
  await expect(jonas).toContainText('Arrived at School')
  expect(hub.journal.of('POST /presence/find-device')[0]!.body).toEqual({
    deviceId: 'phone-jonas-1',
  })

  // Ana's panel replaces the one of Jonas, whose history was open. Waiting for her phone first
  // ensures that the check for “Recent Activity” looks at her panel after it was filled.
  await page.getByRole('button', { name: 'Ana Maria Novak' }).press('Enter')
  const ana = page.getByRole('region', { name: 'Ana Maria Novak' })
  await expect(ana).toContainText('Ana’s iPhone')
  await expect(ana).not.toContainText('Recent Activity')

  await page.getByRole('button', { name: 'Users' }).click()
  await expect(page.getByRole('button', { name: 'Jonas Weber' })).toBeHidden()
})

test('users change their own profile, password, PIN and preferences', async ({ page, hub }) => {
  const jonas = hub.home.users.find(({ id }) => id === 'jonas')!
  // The copy has to be taken before the next line changes the preferences, because the end of the
  // test restores the user from it.
  const before = { ...jonas }
  // The page has no field for this preference. It stands for entries that saving must leave alone,
  // which the check of the stored preferences confirms further down.
  jonas.preferences = { favourite: 'kitchen' }
  await signIn(page, hub, jonas.email)
  await page.goto('/account')

  await page.getByLabel('Full Name').fill(MARKUP)
  await page.getByLabel('Phone Number').fill('+386 40 123 456')
  hub.faults.fail('PUT /users/jonas', 503, { error: 'Not now' })
  await page.getByRole('button', { name: 'Save Profile' }).click()
  await expect(page.getByRole('status').filter({ hasText: 'error: Not now' })).toBeVisible()
  await page.getByRole('button', { name: 'Save Profile' }).click()
  await expect(page.getByText('Profile updated successfully')).toBeVisible()
  // `jonas` is the hub's own object, not a copy, so it shows what the hub has stored by now.
  expect(jonas).toMatchObject({ name: MARKUP, phone: '+386 40 123 456' })

  await page.getByRole('tab', { name: 'Security' }).click()
  const change = async (current: string, next: string, repeated = next) => {
    await page.getByRole('textbox', { name: 'Current Password' }).fill(current)
    await page.getByRole('textbox', { name: 'New Password', exact: true }).fill(next)
    await page.getByRole('textbox', { name: 'Confirm New Password' }).fill(repeated)
    await page.getByRole('button', { name: 'Update Password' }).click()
  }
  const form = page.locator('form').filter({ hasText: 'Change Password' })
  // The attempts get one step further each time: an empty field, then a new password of five
  // characters where eight are needed, then a wrong current password that the hub has to reject.
  // After all three, the old password must still be in place.
  await change('', 'short')
  await expect(form).toContainText('error: All fields are required')
  await change('sunflower', 'short')
  await expect(form).toContainText('error: Password must be at least 8 characters')
  await change('marigold', 'snowdrops')
  await expect(form).toContainText('error: Failed to update password')
  expect(jonas.password).toBe('sunflower')
  await change('sunflower', 'snowdrops')
  await expect(form).toContainText('Password updated successfully')
  expect(jonas.password).toBe('snowdrops')
  // The hub changes the password, but its response is lost. If an error were shown, the user would
  // keep the old password and couldn't sign in.
  hub.faults.lose('PUT /users/jonas/password')
  await change('snowdrops', 'sunflower')
  // The page can't tell when the hub has made the change, so poll the hub's data before checking
  // the message.
  await expect.poll(() => jonas.password).toBe('sunflower')
  await expect(form).toContainText('Password updated successfully')

  const pins = page.locator('form').filter({ hasText: 'Duress PIN' })
  await pins.getByPlaceholder('6 digits').fill('123456')
  await pins.getByPlaceholder('confirm PIN').fill('123457')
  await expect(pins).toContainText('PINs do not match')
  await expect(pins.getByRole('button', { name: 'Set Duress PIN' })).toBeDisabled()
  // The alarm's keypad has only digits.
  for (const field of ['6 digits', 'confirm PIN']) await pins.getByPlaceholder(field).fill('abcdef')
  await expect(pins.getByRole('button', { name: 'Set Duress PIN' })).toBeDisabled()
  await pins.getByPlaceholder('6 digits').fill('123456')
  await pins.getByPlaceholder('confirm PIN').fill('123456')
  // If responses are lost, the page must not suggest that the old PIN still works, because the user
  // would rely on it when the alarm sounds.
  const setting = 'PUT /security/users/jonas/duress-pin'
  // Two lost responses use up the first request and its retry, so the page can't know whether the
  // PIN was changed. With a single loss, as below, the retry gets through and the page can report
  // success.
  hub.faults.lose(setting, 2)
  await pins.getByRole('button', { name: 'Set Duress PIN' }).click()
  await expect(pins).toContainText('the new PIN may already be active')
  hub.faults.lose(setting)
  await pins.getByRole('button', { name: 'Set Duress PIN' }).click()
  await expect(pins).toContainText('Duress PIN updated')

  await page.getByRole('tab', { name: 'Preferences' }).click()
  await choose(page, 'Temperature Units', 'Fahrenheit (°F)')
  // As long as the hub doesn't return the stored preferences, a new unit can't be added to them.
  hub.faults.fail('GET /users/me', 200, { id: jonas.id })
  // Both requests that could return the preferences are now useless, the first because its answer
  // holds nothing but the id. Each fault lasts for one request, so the second save can read the
  // preferences and succeeds.
  hub.faults.fail('GET /users/jonas', 403)
  await page.getByRole('button', { name: 'Save Preferences' }).click()
  await expect(page.getByText('error: Failed to save preferences')).toBeVisible()
  await choose(page, 'Theme', 'Dark')
  await page.getByLabel('Push notifications').uncheck()
  await page.getByRole('button', { name: 'Save Preferences' }).click()
  await expect(page.getByText('Preferences updated successfully')).toBeVisible()
  await expect(page.locator('html')).toHaveClass(/dark/)
  // `favourite` was kept, and the unit chosen before the failed save wasn't lost. `toEqual` would
  // also reject an additional key, so the push setting must not end up here.
  expect(jonas.preferences).toEqual({
    favourite: 'kitchen',
    theme: 'dark',
    temperatureUnit: 'fahrenheit',
  })
  await page.reload()
  await page.getByRole('tab', { name: 'Preferences' }).click()
  // A box whose setting hasn't arrived yet could be unchecked too. Waiting until the boxes are
  // enabled keeps the next check from passing too early.
  await expect(page.getByLabel('Email notifications')).toBeEnabled()
  await expect(page.getByLabel('Push notifications')).not.toBeChecked()

  await page.getByRole('tab', { name: 'Account Info' }).click()
  await page.getByRole('button', { name: 'Log Out' }).click()
  await page.getByRole('alertdialog').getByRole('button', { name: 'Log Out' }).click()
  await expect(page).toHaveURL(/\/login/)
  // Later sources win, so the blank phone and preferences take effect only where `before` has no
  // such key. Without them, values added during the test would stay, because `Object.assign` never
  // removes a key.
  Object.assign(jonas, { phone: '', preferences: undefined }, before)
})

test('a retry sends the PIN that was submitted, not one that was typed meanwhile', async ({
  page,
  hub,
}) => {
  await signIn(page, hub)
  await page.goto('/account')
  await page.getByRole('tab', { name: 'Security' }).click()
  const form = page.locator('form').filter({ hasText: 'Arm / Disarm PIN' })
  const pin = form.getByPlaceholder('6 digits')
  await pin.fill('135790')
  await form.getByPlaceholder('confirm PIN').fill('135790')
  const setting = 'PUT /security/users/anna/security-pin'
  // The first request waits at the hub until `release` is called, which leaves time to type
  // another PIN. Its response is then lost, which makes the page send the request again.
  const release = hub.faults.hold(setting)
  hub.faults.lose(setting)
  // Start waiting before the click, or the request could be sent before anyone listens for it.
  const isAsked = page.waitForRequest('**/security-pin')
  await form.getByRole('button', { name: 'Set PIN' }).click()
  await isAsked
  await pin.fill('222222')
  release()
  await expect(form).toContainText('Security PIN updated')
  // Two entries prove that there was a retry, and both carry 135790 although the field held 222222
  // when the second was sent.
  expect(hub.journal.of(setting).map(({ body }) => body)).toEqual([
    { pin: '135790' },
    { pin: '135790' },
  ])
})

test('an account can be used even if the hub doesn’t return all its fields', async ({
  page,
  hub,
}) => {
  const jonas = hub.home.users.find(({ id }) => id === 'jonas')!
  await signIn(page, hub, jonas.email)
  const { id, username, name, role } = jonas
  await page.goto('/devices')
  await page.getByRole('button', { name: 'Account' }).click()
  // Until `answer` is called, the page has to manage without the user's details. It already knows
  // the role then, but shows an empty username.
  const answer = hub.faults.hold('GET /users/me')
  // `Infinity` keeps these faults for the whole test, so no retry or later request gets a complete
  // answer.
  hub.faults.fail('GET /users/me', 200, { id, username, name, role }, Infinity)
  hub.faults.fail('GET /users/jonas', 403, { error: 'Not allowed' }, Infinity)
  hub.faults.fail('GET /notifications/preferences', 200, [], Infinity)
  await page.getByRole('link', { name: 'Account settings' }).click()
  await page.getByRole('tab', { name: 'Account Info' }).click()
  const fact = (label: string) =>
    page.getByRole('main').locator('dl > div').filter({ hasText: label }).locator('dd')
  await expect(fact('Role')).toHaveText(role)
  await expect(fact('Username')).toHaveText('')
  answer()
  await expect(fact('Username')).toHaveText(username)

  await page.getByRole('tab', { name: 'Preferences' }).click()
  await choose(page, 'Theme', 'Dark')
  await page.getByLabel('Push notifications').uncheck()
  await page.getByRole('button', { name: 'Save Preferences' }).click()
  await expect(page.getByText('Preferences updated successfully')).toBeVisible()
  await expect(page.locator('html')).toHaveClass(/dark/)
  // The stored preferences can't be read, so the page must not write to the account, where it
  // could overwrite them. The theme still takes effect on this device, and the notification
  // settings go to an address of their own.
  expect(hub.journal.of('PUT /users/jonas')).toHaveLength(0)
  expect(hub.journal.of('PUT /notifications/preferences')).toHaveLength(7)

  await page.getByRole('tab', { name: 'Profile' }).click()
  await page.getByLabel('Phone Number').fill('+386 40 123 456')
  await page.getByRole('button', { name: 'Save Profile' }).click()
  await expect(page.getByText('Profile updated successfully')).toBeVisible()
  // The page sends the name it was given together with the new phone number. `toEqual` ensures
  // that it adds no field that the hub didn't return.
  expect(hub.journal.of('PUT /users/jonas')[0]!.body).toEqual({
    full_name: name,
    phone: '+386 40 123 456',
  })
})

test('the assistant’s settings can be saved only after they were loaded', async ({ page, hub }) => {
  await signIn(page, hub)
  hub.faults.fail('GET /agent/config', 500, { error: 'Not now' })
  await page.goto('/settings/agent')
  const save = page.getByRole('main').getByRole('button', { name: 'Settings', exact: true })
  await expect(page.getByRole('alert')).toContainText('Not now')
  // Saving now would replace the hub's settings with values that the page never loaded.
  await expect(save).toBeDisabled()
  await page.getByRole('button', { name: 'Try again' }).click()

  // Choosing a language also selects a voice for it, here Thorsten for German.
  await choose(page, 'Language', 'German')
  await expect(page.getByRole('combobox', { name: 'Voice' })).toContainText('Thorsten')
  // Croatian has no voice of its own, so the previous one stays selected.
  await choose(page, 'Language', 'Croatian')
  await expect(page.getByRole('combobox', { name: 'Voice' })).toContainText('Thorsten')
  await choose(page, 'Wake Word', 'Alexa')
  const key = page.getByRole('textbox', { name: 'Gemini API Key' })
  await key.fill('a-secret')
  await expect(key).toHaveAttribute('type', 'password')
  await expect(page.getByRole('button', { name: /^Show/ })).toHaveCount(0)
  await save.click()
  await expect(page.getByText('Agent settings saved successfully')).toBeVisible()
  // The body follows from the choices above: Croatian as the language, and still the German voice
  // that was kept for lack of another.
  expect(hub.journal.of('POST /agent/config')[0]!.body).toMatchObject({
    geminiApiKey: 'a-secret',
    language: 'hr',
    ttsVoice: 'de_DE-thorsten-medium',
    voiceEnabled: true,
  })
  // The settings are also noted in the browser's storage. The voice proves that this has happened,
  // so the absence of the key means that it was left out on purpose and not that nothing was
  // written.
  const stored = await page.evaluate(() => JSON.stringify({ ...localStorage }))
  expect(stored).toContain('de_DE-thorsten-medium')
  expect(stored).not.toContain('a-secret')

  // The hub listens for the wake word, so the page shows the hub's setting, not the one saved on
  // the device.
  await page.evaluate(() => {
    const noted = JSON.parse(localStorage.agentConfig)
    localStorage.agentConfig = JSON.stringify({ ...noted, wakeWord: 'ok_nabu' })
    localStorage.wakeWordEnabled = 'true'
  })
  await page.reload()
  await page.getByRole('button', { name: 'Account', exact: true }).click()
  await page.getByRole('tab', { name: 'Prefs' }).click()
  await expect(page.getByText('Say "Alexa" to activate')).toBeVisible()
  await page.getByRole('button', { name: 'Close', exact: true }).click()

  const clear = async () => {
    await page.getByRole('button', { name: 'Clear Conversations' }).click()
    await page.getByRole('alertdialog').getByRole('button', { name: 'Delete' }).click()
  }
  hub.faults.fail('DELETE /agent/conversations', 503, { error: 'Not now' })
  await clear()
  await expect(page.getByText('Error: Not now')).toBeVisible()
  await clear()
  await expect(page.getByText('Conversations cleared successfully')).toBeVisible()
})

test.describe('on a phone', () => {
  test.use({ viewport: { width: 390, height: 844 } })

  test('Back leads from a conversation to the list of people, and then to the previous page', async ({
    page,
    hub,
  }) => {
    await signIn(page, hub)
    // This entry exists so that the last step back has a page to reach.
    await page.goto('/map')
    await page.goto('/people')
    const jonas = page.getByRole('main').getByRole('button', { name: 'Jonas Weber' })
    const chat = page.getByRole('region', { name: 'Jonas Weber' })
    await jonas.click()
    await expect(chat).toBeVisible()
    await page.goBack()
    await expect(chat).toBeHidden()
    await jonas.click()
    // The page's own button has to remove the conversation from the history, as the browser's Back
    // does. If it added an entry instead, the following `goBack` would reopen the conversation and
    // not lead to the map.
    await chat.getByRole('button', { name: 'Back' }).click()
    await expect(jonas).toBeVisible()
    await page.goBack()
    await expect(page).toHaveURL(/\/map$/)
  })
})
