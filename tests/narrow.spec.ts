import type { Page } from '@playwright/test'
import { expect, signIn, test } from './hub'

/* What must stay readable and in its place on a phone, and beside the menus of an upright tablet. */

const german = (page: Page) => page.addInitScript(() => localStorage.setItem('yavo-locale', 'de'))

test('on a phone the editor of a wall panel stays where it is', async ({ page, hub }) => {
  await page.setViewportSize({ width: 360, height: 740 })
  await signIn(page, hub)
  await page.goto('/settings/touch/hall-panel')
  await expect(page.getByRole('navigation', { name: 'Pages' })).toBeVisible()
  const spare = await page
    .getByRole('main')
    .evaluate(({ scrollWidth, clientWidth }) => scrollWidth - clientWidth)
  expect(spare).toBe(0)
})

test('a long page scrolls by itself, and takes no empty one along', async ({ page, hub }) => {
  await signIn(page, hub)
  for (const [path, text] of [
    ['/settings/devices', 'Floor Lamp'],
    ['/settings/system', 'Hub Location'],
  ] as const) {
    await page.goto(path)
    await expect(page.getByRole('main').getByText(text).first()).toBeAttached()
    const spare = () =>
      page
        .getByRole('main')
        .evaluate(({ scrollHeight, clientHeight }) => scrollHeight - clientHeight)
    await expect.poll(spare).toBe(0)
  }
})

test('on a phone the modes of the alarm stand beside each other', async ({ page, hub }) => {
  await page.setViewportSize({ width: 360, height: 740 })
  await signIn(page, hub)
  await german(page)
  await page.goto('/play/security')
  const away = page.getByRole('button', { name: 'Abwesend' }).first()
  await expect(away).toBeVisible()
  const spare = await away.evaluate(({ scrollWidth, clientWidth }) => scrollWidth - clientWidth)
  expect(spare).toBe(0)
})

test('beside the menu of an upright tablet datapoints keep their names', async ({ page, hub }) => {
  await page.setViewportSize({ width: 800, height: 1280 })
  await signIn(page, hub)
  await page.goto('/integrations/modbus/datapoints')
  const name = page.getByRole('cell', { name: 'Flow Temperature', exact: true })
  await expect(name).toBeVisible()
  expect((await name.boundingBox())!.width).toBeGreaterThan(100)
})
