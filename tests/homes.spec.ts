/*
 * Checks how the app behaves for an account with two homes that it reaches through a cloud. The
 * fixtures start the cabin, then the house, then a cloud that is given both, and stop them in
 * reverse. Before each test, the user signs in and waits for the two Connect buttons. From there a
 * test opens homes with these buttons, or goes straight to a home's address.
 */
import { test as base, expect, type Page } from '@playwright/test'
import { startCloud } from '../hub/cloud/cloud'
import { startHub, type RunningHub } from '../hub/server'

/** Two homes in one cloud account, with a client configured for the cloud. */
const test = base.extend<{ house: RunningHub; cabin: RunningHub }>({
  // eslint-disable-next-line no-empty-pattern
  cabin: async ({}, use) => {
    const cabin = await startHub({ simulateActivity: false })
    // The history test recognizes the open home by its dashboard, so the cabin's needs a name
    // other than “Home”.
    cabin.home.dashboards[0]!.name = 'Jetty'
    await use(cabin)
    await cabin.stop()
  },
  house: async ({ cabin }, use) => {
    // `cloud` is declared on the next line, so this function may run only after `startCloud` has
    // resolved. An earlier call would throw a ReferenceError.
    const house = await startHub({ simulateActivity: false, config: () => cloud.config() })
    const cloud = await startCloud(house, 0, cabin)
    await use(house)
    await cloud.stop()
    await house.stop()
  },
  baseURL: ({ house }, use) => use(house.url),
})

const doors = (page: Page) => page.getByRole('button', { name: 'Connect', exact: true })

async function fillIn(page: Page, email: string) {
  await page.getByPlaceholder('Email Address').fill(email)
  await page.getByPlaceholder('Enter your password').fill('sunflower')
  await page.getByRole('button', { name: 'Sign In' }).click()
}

test.beforeEach(async ({ page }) => {
  await page.goto('/')
  await fillIn(page, 'anna@home.example')
  await expect(doors(page)).toHaveCount(2)
})

test('Back and Forward between two homes show the dashboards of the right one', async ({
  page,
}) => {
  const board = (name: string) =>
    page.getByRole('navigation', { name: 'Dashboards' }).getByRole('link', { name, exact: true })
  await doors(page).first().click()
  await expect(board('Home')).toBeVisible()
  await page.getByRole('link', { name: 'Linden House' }).click()
  await doors(page).last().click()
  await expect(board('Jetty')).toBeVisible()

  // The history now ends with house, list, cabin. Two steps back lead from the cabin straight to
  // the house, without the list in between.
  await page.evaluate(() => history.go(-2))
  await expect(board('Home')).toBeVisible()
  await page.goForward()
  await expect(page).toHaveURL(/\/cloud$/)
  await page.goForward()
  await expect(board('Jetty')).toBeVisible()
})

test('the app shows that it is connecting to a home, then why that failed', async ({ page }) => {
  let answer = () => {}
  const held = new Promise<void>((resolve) => (answer = resolve))
  // Holding this request keeps the page in its loading state until `answer` is called.
  await page.route('**/webrtc/session', async (route) => {
    await held
    await route.continue()
  })
  await page.goto('/h/hub-vera-flat/rooms')
  await expect(page.getByRole('status').getByText('Loading...')).toBeVisible()
  answer()
  await expect(page.getByRole('alert')).toHaveText(/Vera's Flat: This hub is offline/)
  await expect(page.getByText('Lake Cabin')).toBeVisible()

  // The message must not be shown to the next user.
  await page.getByRole('button', { name: 'Account', exact: true }).click()
  await page.getByRole('button', { name: 'Logout' }).click()
  await fillIn(page, 'jonas@home.example')
  await expect(doors(page).first()).toBeVisible()
  await expect(page.getByRole('alert')).toBeHidden()
})
