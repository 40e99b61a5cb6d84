import type { Page } from '@playwright/test'
import { expect, signIn, test } from './hub'

const edit = async (page: Page) => {
  await page.getByRole('button', { name: 'Dashboard actions' }).click()
  await page.getByRole('menuitem', { name: 'Toggle edit mode' }).click()
}
const tile = (page: Page, name: string) => page.locator('.group\\/widget').filter({ hasText: name })

test('signing in leads to the home, and a tap on a light is answered', async ({ page, hub }) => {
  await signIn(page, hub)
  await page.goto('/')
  await expect(page).toHaveURL(/\/dashboards\/home$/)
  const light = tile(page, 'Worktop')
  await expect(light).toBeVisible()
  const wasOn = await light.getByText('On', { exact: true }).isVisible()
  await light.locator('[data-press]').click()
  await expect(light.getByText(wasOn ? 'Off' : 'On', { exact: true })).toBeVisible()
})

test('a tile dropped on the tenth of eight columns goes to the second row', async ({
  page,
  hub,
}) => {
  await signIn(page, hub)
  await page.setViewportSize({ width: 800, height: 900 })
  await page.goto('/dashboards/upstairs')
  await edit(page)
  const cells = page.locator('main .border-dashed')
  const target = (await cells.nth(9).boundingBox())!
  const from = (await tile(page, 'Ceiling Light').boundingBox())!
  await page.mouse.move(from.x + 30, from.y + 120)
  await page.mouse.down()
  await page.mouse.move(target.x + 20, target.y + 60, { steps: 5 })
  await page.mouse.up()
  await expect.poll(() => hub.journal.of('PUT /dashboards/widgets/upstairs-1')).toHaveLength(1)
  expect(hub.journal.of('PUT /dashboards/widgets/upstairs-1')[0]!.body).toEqual({
    widgetConfig: { id: 'bedroom-ceiling', col: 2, row: 2, colSpan: 1, rowSpan: 1 },
  })
})

test('three devices on an empty column dashboard stand beside and below each other', async ({
  page,
  hub,
}) => {
  await signIn(page, hub)
  await page.goto('/dashboards/home')
  await page.getByRole('button', { name: 'Dashboard actions' }).click()
  await page.getByRole('menuitem', { name: 'Add dashboard' }).click()
  await page.getByLabel('Dashboard Name').fill('Guests')
  await page.getByRole('spinbutton').or(page.getByLabel('Columns')).first().fill('3')
  await page.getByRole('button', { name: 'Create', exact: true }).click()
  await expect(page.getByRole('heading', { name: 'Guests' })).toBeVisible()

  await page.getByRole('button', { name: 'Dashboard actions' }).click()
  await page.getByRole('menuitem', { name: 'Add widget' }).click()
  await page.getByRole('button', { name: 'Device Widgets' }).click()
  await page.getByRole('button', { name: 'Device Button' }).click()
  for (const name of ['Floor Lamp', 'Television', 'Desk Lamp']) {
    await page.getByRole('checkbox', { name }).click()
  }
  await page.getByRole('button', { name: 'Add 3 devices' }).click()

  const id = page.url().split('/').at(-1)
  const posts = () => hub.journal.of(`POST /dashboards/${id}/widgets`)
  await expect.poll(posts).toHaveLength(3)
  const places = posts().map(({ body }) => {
    const { position_x, position_y } = body as Record<string, number>
    return [position_x, position_y]
  })
  expect(places).toEqual([
    [1, 1],
    [2, 1],
    [1, 2],
  ])
  await expect(tile(page, 'Desk Lamp')).toBeVisible()
})

test('what one person changes on a dashboard appears to the other', async ({ browser, hub }) => {
  const [anna, jonas] = await Promise.all(
    ['anna@home.example', 'jonas@home.example'].map(async (email) => {
      const page = await browser.newPage({ baseURL: hub.url })
      await signIn(page, hub, email)
      await page.goto('/dashboards/air')
      await expect(tile(page, 'Outside')).toBeVisible()
      return page
    }),
  )
  await edit(anna!)
  await tile(anna!, 'Outside').hover()
  await tile(anna!, 'Outside').getByRole('button', { name: 'Configure Widget' }).click()
  await anna!.getByLabel('Title (optional)').fill('In the garden')
  await anna!.getByRole('button', { name: 'Save' }).click()
  await expect(tile(jonas!, 'In the garden')).toBeVisible()
  await Promise.all([anna!.close(), jonas!.close()])
})

test('a refused change says so and keeps what was typed', async ({ page, hub }) => {
  await signIn(page, hub)
  await page.goto('/dashboards/air')
  await edit(page)
  const widget = tile(page, 'Bedroom Air Conditioner').first()
  await widget.hover()
  await widget.getByRole('button', { name: 'Configure Widget' }).click()
  await page.getByLabel('Title (optional)').fill('Cool nights')
  hub.faults.fail('PUT /dashboards/widgets/air-4', 500, { error: 'Disk full' })
  await page.getByRole('button', { name: 'Save' }).click()
  await expect(page.getByText('Could not save the widget: Disk full')).toBeVisible()
  await expect(page.getByLabel('Title (optional)')).toHaveValue('Cool nights')
})
