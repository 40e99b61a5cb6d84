/*
 * Covers how accounts are created, edited, deleted and restricted, as seen by an administrator, a
 * resident and the owner of an account. Several tests put an account straight into
 * `hub.home.users` before signing in, so that the pages find it when they load. Afterwards they
 * look at that same object, or at the journal of requests, to see what the hub has received. The
 * newest accounts are read and removed from the end of the list, so its order matters.
 */
import type { Page } from '@playwright/test'
import { truncateSync, writeFileSync } from 'node:fs'
import type { RunningHub } from '../hub/server'
import { returnToTab, expect, signIn, test } from './hub'

/**
 * The upload test writes this to a file, and later expects a picture with a natural width of 1
 * pixel.
 */
const dot = Buffer.from(
  'iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mNk+M9QDwADhgGAWjR9awAAAABJRU5ErkJggg==',
  'base64',
)

/** Adds a guest account that the test can change and delete. */
function lodger({ home }: RunningHub, username: string) {
  const account = {
    id: `id-of-${username}`,
    username,
    name: `Lodger ${username}`,
    email: `${username}@home.example`,
    role: 'guest' as const,
    password: 'sunflower',
  }
  // The hub's list and the test share this one object. A test can therefore change the account
  // behind the page's back, and sees in it what the hub has saved.
  home.users.push(account)
  return account
}

/**
 * Needs exactly one matching button in an open dialog, and doesn't wait for the dialog to close.
 * The lines after a call have to wait for the result themselves.
 */
const confirm = (page: Page, name: string) =>
  page.getByRole('alertdialog').getByRole('button', { name }).click()

test('an administrator adds users, who can then sign in', async ({ page, hub }) => {
  await signIn(page, hub)
  await page.goto('/settings/users')
  await page.getByRole('button', { name: 'Add User' }).click()
  const dialog = page.getByRole('dialog', { name: 'Add User' })
  await dialog.getByLabel('Username').fill('eva')
  await dialog.getByLabel('Full Name').fill('Eva Green Novak')
  await dialog.getByLabel('Full Name').press('Enter')
  // Enter sends nothing here while the password is empty. The Save button further down does accept
  // an empty one.
  expect(hub.journal.of('POST /users')).toHaveLength(0)

  await dialog.getByRole('textbox', { name: 'Password' }).fill('marigold')
  // The hub adds the user, but the page sees an error. The list shows the new user all the same,
  // and the second Enter with the same values ends in success instead of a complaint about a
  // duplicate.
  hub.faults.lose('POST /users')
  await dialog.getByLabel('Full Name').press('Enter')
  await expect(dialog.getByRole('status')).toContainText('Error')
  await expect(page.locator('li').filter({ hasText: 'Eva Green Novak' })).toHaveCount(1)
  await dialog.getByLabel('Full Name').press('Enter')
  await expect(dialog.getByRole('status')).toContainText('has been added')
  expect(hub.journal.of('POST /users')[0]!.body).toEqual({
    username: 'eva',
    displayName: 'Eva Green Novak',
    email: '',
    role: 'resident',
    password: 'marigold',
  })

  // Now that the page has seen the success, saving the same user again is a real duplicate. The
  // username stays in the form, where it can be corrected.
  await dialog.getByRole('button', { name: 'Save' }).click()
  await expect(dialog.getByRole('status')).toContainText('This user already exists')
  await expect(dialog.getByLabel('Username')).toHaveValue('eva')
  await dialog.getByLabel('Username').fill('eva-later')
  await dialog.getByRole('textbox', { name: 'Password' }).fill('')
  await dialog.getByRole('button', { name: 'Save' }).click()
  await expect(dialog.getByRole('status')).toContainText('has been added')
  expect(hub.journal.of('POST /users')[2]!.body).not.toHaveProperty('password')
  await dialog.getByRole('button', { name: 'Cancel' }).click()
  await expect(page.getByRole('listitem').filter({ hasText: 'Eva Green Novak' })).toHaveCount(2)

  const login = await page.request.post('/api/auth/login', {
    data: { email: 'eva', password: 'marigold' },
  })
  expect(login.ok()).toBe(true)
  // Removes the two users added above. This is right only as long as nothing else is appended
  // after them.
  hub.home.users.splice(-2)
})

test('an installer gets a temporary account, and signs in with it', async ({ page, hub }) => {
  // The account `installer-1` has expired, so its name is free again, but `installer-2` still
  // exists.
  Object.assign(lodger(hub, 'installer-2'), { role: 'installer' })
  await signIn(page, hub)
  await page.goto('/users')
  const open = page.getByRole('button', { name: 'Installer Access' })
  const dialog = page.getByRole('dialog', { name: 'Installer Access' })
  await open.click()
  hub.faults.fail('POST /auth/installer-token', 503, { error: 'Not now' })
  await dialog.getByRole('button', { name: 'Generate Access' }).click()
  await expect(dialog.getByRole('status')).toContainText('Not now')
  await dialog.getByRole('button', { name: 'Generate Access' }).click()
  await expect(dialog).toContainText('Expires in:1 Hour')
  const { username, password } = hub.home.users.at(-1)!
  await expect(dialog).toContainText(username)

  // The password is shown only once, so closing the dialog by accident must not lose it.
  await page.keyboard.press('Escape')
  await expect(dialog).toBeHidden()
  // The free number 1 is used. One installer account existed before, so counting the accounts and
  // adding one would give 2, which is taken.
  await expect(page.getByRole('listitem').filter({ hasText: 'Installer 1' })).toBeVisible()
  await open.click()
  await expect(dialog).toContainText(password)
  // Unlike Escape, Done discards the password, so the next opening starts from the beginning.
  await dialog.getByRole('button', { name: 'Done' }).click()
  await expect(dialog).toBeHidden()
  await open.click()
  await expect(dialog.getByRole('button', { name: 'Generate Access' })).toBeVisible()
  await expect(dialog).not.toContainText(password)

  await page.evaluate(() => localStorage.clear())
  await page.goto('/login')
  await page.getByLabel('Email or username').fill(`${username} `)
  await page.getByPlaceholder('Enter your password').fill(password)
  await page.getByRole('button', { name: 'Sign In' }).click()
  await expect(page.getByRole('button', { name: 'Account', exact: true })).toBeVisible()
})

test('a user’s profile is edited, and unknown preferences are kept', async ({ page, hub }) => {
  const account = Object.assign(lodger(hub, 'pia'), { preferences: { theme: '', rows: 4 } })
  await signIn(page, hub)
  await page.goto('/settings/users')
  await page.getByRole('button', { name: account.name }).click()
  await page.getByLabel('Full Name').fill('Pia Berg')
  const typePassword = async () => {
    await page.getByRole('button', { name: 'Change Password' }).click()
    await page.getByRole('textbox', { name: 'New Password' }).fill('marigold')
  }
  // The new name and password are typed on one tab and saved from another, so the page has to keep
  // its input when the tab changes.
  await typePassword()
  await page.getByRole('tab', { name: 'Notifications' }).click()
  await page.getByRole('switch', { name: 'Email Notifications' }).click()

  hub.faults.fail(`PUT /users/${account.id}`, 503, { error: 'Not now' })
  await page.getByRole('button', { name: 'Save Preferences' }).click()
  await expect(page.getByRole('tabpanel').getByRole('status')).toContainText('Error: Not now')
  await page.getByRole('button', { name: 'Save Preferences' }).click()
  await expect(page.getByRole('heading', { name: 'Pia Berg' })).toBeVisible()
  // Entry 0 is the refused request and entry 1 the retry. The password isn't part of this body. It
  // reaches the account separately, which is why its value is polled for below.
  expect(hub.journal.of(`PUT /users/${account.id}`)[1]!.body).toEqual({
    full_name: 'Pia Berg',
    email: 'pia@home.example',
    role: 'guest',
    preferences: {
      theme: '',
      rows: 4,
      notificationsEnabled: true,
      emailNotificationsEnabled: true,
    },
  })
  await expect.poll(() => account.password).toBe('marigold')

  // The same password is about to be typed again. Without this change, the next check would
  // already pass on the value from the first save.
  account.password = 'changed by its owner'
  await page.getByRole('tab', { name: 'Settings' }).click()
  await typePassword()
  await page.getByRole('button', { name: 'Save Changes' }).click()
  await expect.poll(() => account.password).toBe('marigold')

  // The hub deletes the user, but its response is lost. The second try gets a 404, which counts as
  // success.
  hub.faults.lose(`DELETE /users/${account.id}`)
  await page.getByRole('button', { name: 'Delete User' }).click()
  await confirm(page, 'Delete')
  await expect(page.getByRole('alertdialog')).toContainText('Failed to delete user')
  await confirm(page, 'OK')
  await page.getByRole('button', { name: 'Delete User' }).click()
  await confirm(page, 'Delete')
  await expect(page).toHaveURL(/\/users$/)
  // A count of zero would also pass while the list is still loading, so a user who stays has to
  // appear first.
  await expect(page.getByText('Anna Novak')).toBeVisible()
  await expect(page.getByText('Pia Berg')).toHaveCount(0)
  expect(hub.home.users).not.toContain(account)
})

test('Back leads to the list of users if a profile was the first page of the tab', async ({
  page,
  hub,
}) => {
  await signIn(page, hub)
  await page.goto('/users/ana-maria')
  // The profile was opened by its address, so Back can't rely on the list being in the history.
  await page.getByRole('button', { name: 'Back', exact: true }).click()
  await expect(page).toHaveURL(/\/users$/)
})

test('a user uploads and removes a profile picture', async ({ page, hub }, testInfo) => {
  const { id, email } = lodger(hub, 'tim')
  await signIn(page, hub, email)
  await page.goto(`/users/${id}`)
  const field = page.getByRole('tabpanel')
  const file = testInfo.outputPath('tim.png')
  // `truncateSync` cuts the file or fills it up with zeros. So 10 bytes give a damaged picture,
  // `dot.length` leaves it intact, and 10 * 1024 * 1024 + 1 = 10,485,761 bytes are one more than
  // 10 MB.
  const send = async (size: number) => {
    writeFileSync(file, dot)
    truncateSync(file, size)
    const chooser = page.waitForEvent('filechooser')
    await field.getByRole('button', { name: 'Upload Photo' }).click()
    await (await chooser).setFiles(file)
  }
  await send(10 * 1024 * 1024 + 1)
  await expect(field.getByRole('status').first()).toContainText(
    'Image file is too large (max 10MB)',
  )
  expect(hub.journal.of(`POST /users/${id}/image`)).toHaveLength(0)

  await send(10)
  await expect(field.getByRole('status').first()).toContainText('could not be read as a picture')
  expect(hub.journal.of(`POST /users/${id}/image`)).toHaveLength(0)

  await send(dot.length)
  // Cancelling the editor uploads the picture unchanged.
  await page.getByRole('dialog').getByRole('button', { name: 'Cancel' }).click()
  await expect(field.getByRole('status').first()).toContainText(
    'Profile picture updated successfully',
  )
  // A picture that failed to load would have a natural width of 0.
  await expect(field.locator('img')).toHaveJSProperty('naturalWidth', 1)
  const inTopBar = page.getByRole('button', { name: 'Account' }).locator('img')
  await expect(inTopBar).toHaveJSProperty('naturalWidth', 1)
  await field.getByRole('button', { name: 'Remove Photo' }).click()
  await confirm(page, 'Remove')
  await expect(field.getByRole('status').first()).toContainText(
    'Profile picture removed successfully',
  )
  await expect(field.locator('img')).toHaveCount(0)
  await expect(inTopBar).toHaveCount(0)
  hub.home.users.pop()
})

test('a resident can change only their own account', async ({ page, hub }) => {
  await signIn(page, hub, 'ana-maria@home.example')
  await page.goto('/settings/users')
  await page.getByRole('button', { name: 'Jonas Weber' }).click()
  await expect(page.getByRole('alert')).toContainText('You are not allowed to do this')
  // The alert above shows that the page has loaded, so the missing buttons aren't just late.
  await expect(page.getByRole('button', { name: /Add User|Installer|Delete User/ })).toHaveCount(0)

  await page.goto('/users/ana-maria')
  await expect(page.getByLabel('Role')).toBeDisabled()
  await page.getByRole('button', { name: 'Save Changes' }).click()
  await expect(page.getByText('Changes saved')).toBeVisible()
  expect(hub.journal.of('PUT /users/ana-maria')[0]!.body).not.toHaveProperty('role')

  await page.getByRole('tab', { name: 'Devices' }).click()
  const remove = page.getByRole('button', { name: 'Remove' })
  await expect(remove).toBeVisible()
  // The list is already on the page, so this fault hits the reload after the removal. The removal
  // itself succeeds, and trying again shows an empty list.
  hub.faults.fail('GET /users/ana-maria/devices', 503, { error: 'Not now' })
  await remove.click()
  await confirm(page, 'Remove')
  await expect(page.getByRole('alert')).toContainText('Not now')
  await page.getByRole('button', { name: 'Try again' }).click()
  await expect(page.getByText('No mobile devices registered.')).toBeVisible()

  // A user who becomes an administrator gets the new rights without a reload.
  hub.home.users.find(({ id }) => id === 'ana-maria')!.role = 'admin'
  await page.getByRole('tab', { name: 'Settings' }).click()
  await expect(page.getByLabel('Role')).toBeDisabled()
  // Both steps are repeated together, in case one return to the tab isn't enough. The short
  // timeout keeps a failed round from using up the whole test.
  await expect(async () => {
    await returnToTab(page)
    await expect(page.getByLabel('Role')).toBeEnabled({ timeout: 2000 })
  }).toPass()
})
