/*
 * Walks one integration through the wizard, its own page and its deletion from the list. Adding
 * and deleting are each refused once, and the same dialog must then accept a second try. The
 * journal of the hub shows what was sent and how often.
 */
import { expect, signIn, test } from './hub'

test('an integration is added, opened and deleted, and each step can be repeated after an error', async ({
  page,
  hub,
}) => {
  await signIn(page, hub)
  await page.goto('/integrations')
  await page.getByRole('button', { name: 'Add Integration' }).click()
  const wizard = page.getByRole('dialog')
  await wizard.getByRole('radio', { name: 'KNX' }).click()
  await wizard.getByRole('button', { name: 'Next' }).click()
  const name = wizard.getByLabel('Integration Name')
  await expect(name).toHaveValue('KNX')
  await name.fill('Garden Wiring')

  hub.faults.fail('POST /integrations', 409, { error: 'There is one of that name' })
  await wizard.getByRole('button', { name: 'Finish' }).click()
  await expect(wizard.getByRole('alert')).toHaveText('There is one of that name')
  await expect(name).toHaveValue('Garden Wiring')
  await wizard.getByRole('button', { name: 'Finish' }).click()
  await expect(wizard).toBeHidden()
  // The wizard was finished twice, so the latest request is read. Only the type and the name were
  // entered; the config holds the values that the wizard fills in.
  expect(hub.journal.of('POST /integrations').at(-1)?.body).toMatchObject({
    integrationName: 'Garden Wiring',
    integrationType: 'knx',
    enabled: true,
    config: { address: '', port: 3671, forceTunneling: true, loglevel: 'info' },
  })

  await page.getByRole('link', { name: 'Garden Wiring' }).click()
  await expect(page.getByRole('heading', { name: 'Garden Wiring' })).toBeVisible()
  await page.getByRole('button', { name: 'Back to Integrations' }).click()
  await page.getByRole('button', { name: 'More actions for Garden Wiring' }).click()
  await page.getByRole('menuitem', { name: 'Delete' }).click()
  const question = page.getByRole('alertdialog')
  // The new integration is the last one in the hub. Its id is read now, because the entry is gone
  // after the deletion.
  const path = `DELETE /integrations/${hub.home.integrations.at(-1)!.id}`
  hub.faults.fail(path, 409, { error: 'It is being updated' })
  await question.getByRole('button', { name: 'Delete' }).click()
  await expect(question.getByRole('alert')).toHaveText('It is being updated')
  const answerNow = hub.faults.hold(path)
  await question.getByRole('button', { name: 'Delete' }).click()
  // The held answer keeps the button at this label, and `force` skips the check that it is
  // enabled. The press must send nothing: the two requests counted below are the refused one and
  // the held one.
  await question.getByRole('button', { name: 'Deleting...' }).click({ force: true })
  answerNow()
  await expect(question).toBeHidden()
  expect(hub.journal.of(path)).toHaveLength(2)
  await expect(page.getByRole('link', { name: 'House Wiring' })).toBeVisible()
  await expect(page.getByRole('link', { name: 'Garden Wiring' })).toBeHidden()
})
