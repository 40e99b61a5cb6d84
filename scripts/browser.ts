import { chromium, type Page } from '@playwright/test'
import type { RunningHub } from '../hub/server'
import { issueToken } from '../hub/sessions'
import { launchOptions } from './chromium.mjs'

export const launchBrowser = (...args: string[]) => chromium.launch(launchOptions(...args))

/** A page, or anything else that can run a script before the page's own scripts. */
type ScriptablePage = Pick<Page, 'addInitScript'>

/**
 * Signs a page in without using the sign-in form, for tests, pictures and measurements that need a
 * signed-in user from the start.
 */
export async function signIn(page: ScriptablePage, hub: RunningHub, email = adminOf(hub).email) {
  const account = hub.home.users.find((user) => user.email === email) ?? adminOf(hub)
  const response = await fetch(`${hub.url}/api/auth/login`, {
    method: 'POST',
    headers: { 'Content-Type': 'application/json' },
    body: JSON.stringify({ email: account.email, password: account.password }),
  })
  const { accessToken, refreshToken } = (await response.json()) as Record<string, string>
  await page.addInitScript(
    ([access, refresh]) => {
      if (sessionStorage.getItem('signed-in-once')) return
      sessionStorage.setItem('signed-in-once', '1')
      localStorage.setItem('accessToken', access!)
      localStorage.setItem('refreshToken', refresh!)
    },
    [accessToken, refreshToken],
  )
}

/**
 * Makes the page a wall panel without a PIN, by storing in the browser what the pairing would
 * store.
 */
export const pairPanel = (page: ScriptablePage, panelId = 'hall-panel') =>
  page.addInitScript(
    ([token, id]) => {
      localStorage.setItem('touch_device_token', token!)
      localStorage.setItem('touch_panel_mode', 'true')
      localStorage.setItem('touch_panel_id', id!)
    },
    [issueToken('panel', panelId), panelId],
  )

function adminOf(hub: RunningHub) {
  const admin = hub.home.users.find(({ role }) => role === 'admin')
  if (!admin) throw new Error('The home has no administrator')
  return admin
}
