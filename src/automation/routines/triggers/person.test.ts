/*
 * Mounts the person field with a mocked hub and goes through one selection: show the stored name,
 * clear it, open the dialog, search and pick. The field changes the object passed as `modelValue`
 * in place, so the test looks at `config` itself.
 */
import { flushPromises, mount } from '@vue/test-utils'
import { expect, test, vi } from 'vitest'
import { apiJson } from '@/core/transport'
import type { TriggerConfig } from '../types'
import PersonField from './PersonField.vue'

vi.mock('@/core/transport', () => ({ apiJson: vi.fn() }))

test('a person can be found by email address, and is stored with id and name until the field is cleared', async () => {
  vi.mocked(apiJson).mockResolvedValue([
    {
      id: 'a',
      username: 'anna',
      fullName: 'Anna Novak',
      email: 'anna@home.example',
      role: 'admin',
    },
    { id: 'j', username: 'jonas', email: 'jw@work.example', enabled: true },
    { id: 'o', username: 'otto', email: 'otto@work.example', enabled: false },
  ])
  // This ID isn't in the hub's answer, so the name shown can only come from `_userName`.
  const config: TriggerConfig = { userId: 'x', _userName: 'xaver' }
  const field = mount(PersonField, { attachTo: document.body, props: { modelValue: config } })
  await flushPromises()
  expect(field.text()).toContain('xaver')
  expect(field.text()).not.toContain('@')

  await field.get('[aria-label=Clear]').trigger('click')
  expect(config).toEqual({})
  await field.get('button').trigger('click')
  await flushPromises()
  const rows = () => [...document.querySelectorAll<HTMLElement>('[role=dialog] button.text-left')]
  // The person with `enabled: false` is left out, while the one without that field is listed.
  expect(rows()).toHaveLength(2)
  const search = document.querySelector<HTMLInputElement>('[role=dialog] input')!
  // Only an email address contains this text, and in lower case, so the search must cover
  // addresses and ignore case.
  search.value = 'WORK'
  search.dispatchEvent(new Event('input'))
  await expect.poll(rows).toHaveLength(1)
  rows()[0]!.click()
  await flushPromises()
  expect(config).toEqual({ userId: 'j', _userName: 'jonas' })
  field.unmount()
})
