import type { Page } from '@playwright/test'
import type { RunningHub } from '../hub/server'
import { signIn } from './hub'

/** Signs a user in and calls Jonas from the page of people. */
export async function callJonas(page: Page, hub: RunningHub) {
  await signIn(page, hub)
  await page.goto('/people')
  await page
    .getByRole('main')
    .getByRole('button', { name: /Jonas Weber/ })
    .click()
  await page.getByRole('button', { name: 'Audio call', exact: true }).click()
}
