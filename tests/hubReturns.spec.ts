import { expect, signIn, test } from './hub'

const pages = [
  { path: '/settings/users', call: 'GET /users', shown: 'Anna Novak' },
  { path: '/settings/logs', call: 'GET /audit-log', shown: 'Anna Novak' },
  { path: '/settings/gallery', call: 'GET /images', shown: 'Kitchen' },
  { path: '/integrations', call: 'GET /integrations', shown: 'Matter' },
  {
    path: '/integrations/matter/matter',
    call: 'GET /integrations/matter/matter-nodes',
    shown: 'Floor Lamp',
  },
]

for (const { path, call, shown } of pages) {
  test(`${path} is there without a press once the hub answers again`, async ({ page, hub }) => {
    await signIn(page, hub)
    hub.faults.fail(call, 503, { error: 'Just starting' }, 99)
    await page.goto(path)
    const main = page.getByRole('main')
    await expect(main.getByText('Just starting')).toBeVisible()
    hub.faults.clear()
    hub.dropSockets()
    await expect(main.getByText(shown).first()).toBeVisible()
    await expect(main.getByText('Just starting')).toBeHidden()
  })
}
