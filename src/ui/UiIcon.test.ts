import { flushPromises, mount } from '@vue/test-utils'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'

const known = ['help', 'chair', 'lightbulb']
const load = vi.fn<() => Promise<unknown>>()
const measureText = vi.fn((text: string) => ({
  width: known.includes(text) ? 100 : text.length * 100,
}))

beforeEach(() => {
  vi.resetModules()
  vi.useFakeTimers()
  vi.stubGlobal(
    'FontFace',
    class {
      load = load
    },
  )
  Object.defineProperty(document, 'fonts', { value: { add: vi.fn() }, configurable: true })
  vi.spyOn(HTMLCanvasElement.prototype, 'getContext').mockReturnValue({ measureText } as never)
})
afterEach(() => {
  vi.useRealTimers()
  vi.unstubAllGlobals()
  vi.restoreAllMocks()
  Reflect.deleteProperty(document, 'fonts')
})

it('falls back for names that are no icons', async () => {
  load.mockResolvedValue({})
  const { default: UiIcon } = await import('./UiIcon.vue')
  const shown = async (name?: string | null, fallback?: string) => {
    const icon = mount(UiIcon, { props: { name, fallback } })
    await flushPromises()
    return icon.attributes('data-icon')
  }
  expect(await shown('lightbulb')).toBe('lightbulb')
  expect(await shown('<b>', 'chair')).toBe('chair')
  expect(await shown('no_such_icon', 'chair')).toBe('chair')
  expect(await shown('x')).toBe('help')
  expect(await shown(null)).toBe('help')
  measureText.mockClear()
  await shown('lightbulb')
  expect(measureText).not.toHaveBeenCalled()
})

it('stays blank without the font, and tries again', async () => {
  const { dataset } = document.documentElement
  delete dataset.icons
  load.mockRejectedValueOnce(new Error('offline')).mockResolvedValue({})
  const { default: UiIcon } = await import('./UiIcon.vue')
  mount(UiIcon, { props: { name: 'chair' } })
  await flushPromises()
  expect(dataset.icons).toBeUndefined()
  await vi.advanceTimersByTimeAsync(5_000)
  expect(dataset.icons).toBe('ready')
})
