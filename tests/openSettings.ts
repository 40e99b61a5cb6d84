import type { Page } from '@playwright/test'
import type { RunningHub } from '../hub/server'
import { expect, signIn } from './hub'

/** The settings of a device, opened as people do: by way of its controls. */
export async function openSettings(page: Page, hub: RunningHub, id: string) {
  await signIn(page, hub)
  await page.goto(`/devices?deviceId=${id}`)
  await page.getByRole('button', { name: 'Device Settings' }).click()
  const dialog = page.getByRole('dialog')
  await expect(dialog.getByRole('heading', { name: 'Device Values' })).toBeVisible()
  return dialog
}
