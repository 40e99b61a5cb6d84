/*
 * Tests which icon name is shown while fonts load, fail or lack the icon. Font loading and text
 * measuring are replaced: `load` decides when a font arrives, and `known` holds the names that the
 * measured font can draw.
 */
import { flushPromises, mount } from '@vue/test-utils'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'

vi.mock('virtual:program-icons', () => ({ default: 'program-icons.woff2', names: 'bed sofa' }))

let known: string[]
/**
 * The tests queue its results in the order of the calls, so the first result belongs to the first
 * font that is loaded.
 */
const load = vi.fn<() => Promise<unknown>>()
/**
 * Imitates a font with ligatures: a known name is as wide as one icon, 100, while an unknown one
 * takes 100 for each letter, so `sofa` gives 400.
 */
const measureText = vi.fn((text: string) => ({
  width: known.includes(text) ? 100 : text.length * 100,
}))

beforeEach(() => {
  known = ['help', 'chair', 'lightbulb']
  // Makes every test import the component anew, without fonts or names remembered from the test
  // before.
  vi.resetModules()
  vi.useFakeTimers()
  vi.stubGlobal(
    'FontFace',
    class {
      load = load
    },
  )
  Object.defineProperty(document, 'fonts', {
    value: { add: vi.fn(), delete: vi.fn() },
    configurable: true,
  })
  vi.spyOn(HTMLCanvasElement.prototype, 'getContext').mockReturnValue({ measureText } as never)
})
afterEach(() => {
  vi.useRealTimers()
  vi.unstubAllGlobals()
  vi.restoreAllMocks()
  Reflect.deleteProperty(document, 'fonts')
})

it('shows the fallback if there is no icon of this name', async () => {
  // The first font loads and later ones stay pending, so names that aren't found keep their
  // fallback.
  load.mockResolvedValueOnce({}).mockReturnValue(new Promise(() => {}))
  const { default: UiIcon } = await import('./UiIcon.vue')
  const shown = async (name?: string | null, fallback?: string) => {
    const icon = mount(UiIcon, { props: { name, fallback } })
    await flushPromises()
    return icon.attributes('data-icon')
  }
  expect(await shown('lightbulb')).toBe('lightbulb')
  // `sofa` isn't in `known`, but it is in the mocked list of the program's icons.
  expect(await shown('sofa')).toBe('sofa')
  expect(await shown('<b>', 'chair')).toBe('chair')
  expect(await shown('no_such_icon', 'chair')).toBe('chair')
  // A single letter is 100 wide, just like an icon, and must still not pass for one.
  expect(await shown('x')).toBe('help')
  expect(await shown(null)).toBe('help')
  // A name that was already checked must not be measured again.
  measureText.mockClear()
  await shown('lightbulb')
  expect(measureText).not.toHaveBeenCalled()
})

it('stays hidden until the font is loaded, and tries again after a failure', async () => {
  const { dataset } = document.documentElement
  // The document outlasts the tests, so an earlier one may have left the mark.
  delete dataset.icons
  load.mockRejectedValueOnce(new Error('offline')).mockResolvedValue({})
  const { default: UiIcon } = await import('./UiIcon.vue')
  mount(UiIcon, { props: { name: 'chair' } })
  await flushPromises()
  expect(dataset.icons).toBeUndefined()
  await vi.advanceTimersByTimeAsync(5_000)
  expect(dataset.icons).toBe('ready')
})

it("loads the full font for an icon that the code doesn't name", async () => {
  let wholeFontComes = () => {}
  load.mockResolvedValueOnce({}).mockReturnValueOnce(
    new Promise<object>((resolve) => {
      wholeFontComes = () => resolve({})
    }),
  )
  const { default: UiIcon } = await import('./UiIcon.vue')
  const icon = mount(UiIcon, { props: { name: 'sombrero', fallback: 'chair' } })
  await flushPromises()
  expect(icon.attributes('data-icon')).toBe('chair')
  // The font must know the name before its promise resolves, because the icon is looked up again
  // then.
  known.push('sombrero')
  wholeFontComes()
  await flushPromises()
  expect(icon.attributes('data-icon')).toBe('sombrero')
})
