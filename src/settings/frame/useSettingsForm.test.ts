import { createPinia, setActivePinia } from 'pinia'
import { expect, test, vi } from 'vitest'
import { effectScope } from 'vue'
import { useToastStore } from '@/shell/useToastStore'
import { useSettingsForm } from './useSettingsForm'

test('a refusal that comes after the page was left is told all the same', async () => {
  setActivePinia(createPinia())
  const page = effectScope()
  const form = page.run(() =>
    useSettingsForm({
      initial: { name: '' },
      load: async () => ({ name: 'Home' }),
      async save() {
        page.stop()
        throw new Error('Not yours')
      },
    }),
  )!
  await vi.waitFor(() => expect(form.loaded).toBe(true))
  expect(await form.submit()).toBe(false)
  expect(useToastStore().toasts.map(({ message }) => message)).toEqual([
    'Not saved. Error: Not yours',
  ])
})
