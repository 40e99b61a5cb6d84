// @vitest-environment node
import { expect, test, vi } from 'vitest'
import { effectScope } from 'vue'
import { hub, runHub, signIn } from '../../../../tests/storeHub'
import { useUserDetail } from './useUserDetail'

runHub()

test('what the user types while an account is being saved is kept', async () => {
  await signIn()
  // The scope takes the place of a component: it collects the effects of `useUserDetail`, and
  // `page.stop()` ends them after the test.
  const page = effectScope()
  const { form } = page.run(() => useUserDetail(hub.home.users[1]!.id))!
  await vi.waitFor(() => expect(form.loaded).toBe(true))
  form.record.fullName = 'Jonas W.'
  // Not awaited yet, so that the next line changes the email while the save is still running.
  const saving = form.submit()
  form.record.email = 'jonas@work.example'
  expect(await saving).toBe(true)
  expect(form.record.email).toBe('jonas@work.example')

  // Save the late email, then load the account again: this shows that the hub has both values, and
  // not only the form.
  await form.submit()
  await form.reload()
  expect(form.record).toMatchObject({ fullName: 'Jonas W.', email: 'jonas@work.example' })
  page.stop()
})

test('fields of an account that another user has saved meanwhile are kept', async () => {
  await signIn()
  const account = hub.home.users[1]!
  const page = effectScope()
  const { form } = page.run(() => useUserDetail(account.id))!
  await vi.waitFor(() => expect(form.loaded).toBe(true))
  // Change the hub's own object after the form has loaded. The form still has the old name and
  // theme, which a save of the whole record would write back.
  account.name = 'Theirs'
  account.preferences = { ...account.preferences, theme: 'dark' }
  form.record.email = 'mine@home.example'
  form.record.preferences.emailNotificationsEnabled = true
  expect(await form.submit()).toBe(true)
  expect(account).toMatchObject({ name: 'Theirs', email: 'mine@home.example' })
  expect(account.preferences).toMatchObject({ theme: 'dark', emailNotificationsEnabled: true })
  page.stop()
})

test('fields that the hub doesn’t send are kept', async () => {
  await signIn()
  const account = hub.home.users[1]!
  // Copy the values before saving, because `account` is the live object that the hub changes.
  // Compared with itself, it would match whatever was sent.
  const { email, role, preferences } = structuredClone(account)
  hub.faults.omit(`GET /users/${account.id}`, 'email', 'role', 'preferences')
  const page = effectScope()
  const { form } = page.run(() => useUserDetail(account.id))!
  await vi.waitFor(() => expect(form.loaded).toBe(true))
  form.record.fullName = 'Jonas'
  expect(await form.submit()).toBe(true)
  expect(account).toMatchObject({ name: 'Jonas', email, role, preferences })
  page.stop()
})

test('an administrator who has given up that role can still change their own account', async () => {
  await signIn()
  const [own, other] = hub.home.users
  other!.role = 'admin'
  const page = effectScope()
  const { form } = page.run(() => useUserDetail(own!.id))!
  await vi.waitFor(() => expect(form.loaded).toBe(true))
  form.record.role = 'resident'
  // The hub's answer to this save gets lost, so the first submit fails. The auth store can then
  // still say `admin` until `load` corrects it, and a role sent after that would be refused.
  hub.faults.lose(`PUT /users/${own!.id}`)
  expect(await form.submit()).toBe(false)
  expect(await form.submit()).toBe(true)
  form.record.fullName = 'Anna'
  expect(await form.submit()).toBe(true)
  expect(own).toMatchObject({ role: 'resident', name: 'Anna' })
  page.stop()
})
