import type { Page } from '@playwright/test'
import type { RunningHub } from '../hub/server'
import { expect, signIn } from './hub'

/** Opens the settings of a device from its controls, as users do. */
export async function openDeviceSettings(page: Page, hub: RunningHub, id: string) {
  await signIn(page, hub)
  await page.goto(`/devices?deviceId=${id}`)
  await page.getByRole('button', { name: 'Device Settings' }).click()
  const dialog = page.getByRole('dialog')
  await expect(dialog.getByRole('heading', { name: 'Device Values' })).toBeVisible()
  return dialog
}
