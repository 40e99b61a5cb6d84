/*
 * Checks where the connection notice is rendered while other layers are open, using fake timers to
 * get past its delay.
 */
import { mount } from '@vue/test-utils'
import { expect, it, vi } from 'vitest'
import { ref } from 'vue'
import { useCloseOnBack } from '@/ui/layers'
import ConnectionNotice from './ConnectionNotice.vue'

it('the notice and its link stay in the page while a detail view is open, but not below a dialog', async () => {
  vi.useFakeTimers()
  const [isDetailOpen, isDialogOpen] = [ref(true), ref(false)]
  const page = mount(
    {
      components: { ConnectionNotice },
      setup() {
        // The third argument is all that sets the detail view apart from the dialog here.
        useCloseOnBack(isDetailOpen, () => {}, true)
        useCloseOnBack(isDialogOpen, () => {})
      },
      template: '<main><ConnectionNotice><a>Cloud</a></ConnectionNotice></main>',
    },
    { global: { mocks: { $t: (key: string) => key } } },
  )
  await vi.advanceTimersByTimeAsync(5000)
  expect(page.find('a').exists()).toBe(true)
  isDialogOpen.value = true
  await vi.advanceTimersByTimeAsync(0)
  expect(page.element.textContent).toBe('')
  // The page isn't attached to the document, so text in the body was rendered outside the page.
  expect(document.body.textContent).toContain('connectionLostMessage')
  page.unmount()
  vi.useRealTimers()
})
