/*
 * Checks two things that must survive a change of place or page: the element of a control that
 * moves between two containers, and the edit mode that the current page has published.
 */
import { mount } from '@vue/test-utils'
import { expect, test, vi } from 'vitest'
import { defineComponent, h, nextTick } from 'vue'
import DisplayParams from './DisplayParams.vue'
import { isPageEditing, publishPageEditMode, togglePageEditMode } from './pageEditMode'

test("a page's controls keep their text when the width of the window moves them", async () => {
  // A fake media query: the test can flip `matches` and dispatch `change` itself.
  const query = Object.assign(new EventTarget(), { matches: false, media: '(min-width: 768px)' })
  vi.stubGlobal('matchMedia', () => query)
  document.body.innerHTML = `<p id="page-display-params-desktop"></p><p id="page-display-params-mobile"></p>`
  const [desktop, mobile] = document.querySelectorAll('p')

  const page = mount(DisplayParams, { slots: { default: () => h('input') } })
  await nextTick()
  const field = mobile!.querySelector('input')!
  // Set only on the element, so the text would be lost if the input were created anew.
  field.value = 'lamp'

  query.matches = true
  query.dispatchEvent(Object.assign(new Event('change'), { matches: true }))
  await nextTick()
  expect(desktop!.querySelector('input')).toBe(field)
  page.unmount()
  expect(document.querySelector('input')).toBeNull()
})

test("the next page's edit mode stays when the previous page is unmounted after it", () => {
  const pageWith = (editing: boolean) => {
    const toggle = vi.fn()
    const page = defineComponent({
      setup() {
        publishPageEditMode({
          'page-edit-mode-toggle': toggle,
          'page-edit-mode-state': () => editing,
        })
        return () => null
      },
    })
    return { toggle, page: mount(page) }
  }
  // The second page is mounted before the first is unmounted, so the first one's cleanup must not
  // clear what the second has published.
  const first = pageWith(false)
  const second = pageWith(true)
  first.page.unmount()
  togglePageEditMode()
  expect([
    isPageEditing(),
    first.toggle.mock.calls.length,
    second.toggle.mock.calls.length,
  ]).toEqual([true, 0, 1])
  // With no page left, toggling does nothing and the edit mode reads as false.
  second.page.unmount()
  togglePageEditMode()
  expect(isPageEditing()).toBe(false)
})
