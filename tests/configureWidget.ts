import type { Page } from '@playwright/test'

/** Opens "Configure Widget" for one widget of the dashboard that is open. */
export const configureWidget = (id: string) => async (page: Page) => {
  await page.getByRole('button', { name: 'Dashboard actions' }).click()
  await page.getByRole('menuitem', { name: 'Toggle edit mode' }).click()
  const widget = page.locator(`[data-widget="${id}"]`)
  await widget.hover()
  await widget.getByRole('button', { name: 'Configure Widget' }).click()
}
