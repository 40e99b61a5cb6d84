import { expect, test, vi } from 'vitest'
import { effectScope } from 'vue'
import { handInSurroundings } from '@/ui/useAsker'
import { useSettingsForm } from './useSettingsForm'

test('a refusal that comes after the page was left is told all the same', async () => {
  const toast = vi.fn()
  handInSurroundings({ toast, sameSession: () => () => true, pageName: () => 'Network' })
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
  expect(toast).toHaveBeenCalledExactlyOnceWith('error', 'Error: Not yours (Network)')
})
