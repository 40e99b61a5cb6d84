/*
 * Tests how a settings form merges changes, reports errors and words its success message, with
 * local variables in place of the hub. Each form is created in an effect scope that acts as its
 * page, so stopping the scope means leaving the page. The tests wait for `loaded` before they edit
 * or submit.
 */
import { expect, test, vi } from 'vitest'
import { effectScope } from 'vue'
import { setAppServices } from '@/ui/useRequestToasts'
import { useSettingsForm } from './useSettingsForm'

test('fields that another user has saved meanwhile are kept, and shown after the save', async () => {
  let held = { name: 'Home', city: 'Lisbon', servers: { first: 'a', second: 'b' } }
  const page = effectScope()
  const form = page.run(() =>
    useSettingsForm({
      initial: { ...held, name: '' },
      // Copies in both directions keep edits in the form from changing `held` before a save.
      load: async () => structuredClone(held),
      async save(record) {
        held = structuredClone(record)
        // Acts as a user who types while the save is running. The text must stay in the form, but
        // isn't part of this save.
        form.record.name = 'Typed meanwhile'
      },
    }),
  )!
  await vi.waitFor(() => expect(form.loaded).toBe(true))
  // Another user changes the city and the first server, this one only the second server. The merge
  // therefore has to look inside `servers`, not replace it whole.
  held = { name: 'Home', city: 'Porto', servers: { first: 'theirs', second: 'b' } }
  form.record.servers.second = 'mine'
  expect(await form.submit()).toBe(true)
  const merged = { name: 'Home', city: 'Porto', servers: { first: 'theirs', second: 'mine' } }
  expect(held).toEqual(merged)
  expect(form.record).toEqual({ ...merged, name: 'Typed meanwhile' })

  held = { ...held, city: 'Faro' }
  expect(await form.submit()).toBe(true)
  // The name typed during the first save goes out with the second.
  expect(held).toEqual({ ...merged, name: 'Typed meanwhile', city: 'Faro' })
  page.stop()
})

test('if a save fails after the user has left the page, a toast shows the error', async () => {
  const toast = vi.fn()
  setAppServices({ toast, sameSession: () => () => true, pageName: () => 'Network' })
  const page = effectScope()
  const form = page.run(() =>
    useSettingsForm({
      initial: { name: '' },
      load: async () => ({ name: 'Home' }),
      async save() {
        // The user leaves while the save is running, so the error can't be shown on the page.
        page.stop()
        throw new Error('Not yours')
      },
    }),
  )!
  await vi.waitFor(() => expect(form.loaded).toBe(true))
  expect(await form.submit()).toBe(false)
  expect(toast).toHaveBeenCalledExactlyOnceWith('error', 'Error: Not yours (Network)')
})

test('if a save changes the language, the success message is in the new one', async () => {
  let language = 'en'
  const page = effectScope()
  const form = page.run(() =>
    useSettingsForm({
      initial: { language },
      load: async () => ({ language }),
      save: async (record) => void (language = record.language),
      // As a function, the text is worked out after the save, when `language` is already `de`.
      successText: () => (language === 'de' ? 'Gespeichert' : 'Saved'),
    }),
  )!
  await vi.waitFor(() => expect(form.loaded).toBe(true))
  form.record.language = 'de'
  expect(await form.submit()).toBe(true)
  expect(form.status.text).toBe('Gespeichert')
  page.stop()
})
