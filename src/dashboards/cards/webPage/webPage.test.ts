/*
 * Checks the web page card on two levels. The first tables call `pageAddress` and `sandboxOf`
 * directly, to fix which addresses are accepted and which permissions a page gets. The later tests
 * mount the card with fake timers and compare the iframe elements themselves, since a reload shows
 * as a new element.
 */
import { mount } from '@vue/test-utils'
import { createPinia, setActivePinia } from 'pinia'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { pageAddress, sandboxOf } from './frame'
import WebPageCard from './WebPageCard.vue'

// `/settings` is refused because a relative address can't be parsed without a base. The
// `javascript:` and `data:` addresses can be parsed, but have the wrong protocol.
test.each([
  ['https://radar.example/now', 'https://radar.example/now'],
  ['javascript:alert(1)', null],
  ['data:text/html,hello', null],
  ['/settings', null],
  ['', null],
  [undefined, null],
])('the typed address %j becomes %j', (typed, address) => expect(pageAddress(typed)).toBe(address))

const allPermissions = {
  allowScripts: true,
  allowForms: true,
  allowPopups: true,
  allowSameOrigin: true,
}
// Only the value `true` grants a permission, so `allowForms: 'yes'` has no effect. On the client's
// own origin, `allow-same-origin` is left out when scripts are allowed, but kept when they aren't.
test.each([
  [{}, 'https://radar.example/', 'allow-presentation'],
  [
    { allowScripts: true, allowPopups: true, allowForms: 'yes' },
    'https://radar.example/',
    'allow-scripts allow-popups allow-presentation',
  ],
  [
    allPermissions,
    'https://radar.example/',
    'allow-scripts allow-forms allow-popups allow-same-origin allow-presentation',
  ],
  // A page of the client's own origin never gets `allow-scripts` together with `allow-same-origin`,
  // because its scripts could then remove the sandbox.
  [
    allPermissions,
    `${location.origin}/x`,
    'allow-scripts allow-forms allow-popups allow-presentation',
  ],
  [{ allowSameOrigin: true }, `${location.origin}/x`, 'allow-same-origin allow-presentation'],
])('with the settings %j, the page at %s gets the permissions %j', (config, address, sandbox) =>
  expect(sandboxOf(config, address)).toBe(sandbox),
)

beforeEach(() => {
  setActivePinia(createPinia())
  vi.useFakeTimers()
})
afterEach(() => vi.useRealTimers())

const show = (config: object) =>
  mount(WebPageCard, { props: { widget: {} as never, config: { ...config } } })

test('the timer and the refresh button load the page again, but after a failure only the button does', async () => {
  const card = show({ url: 'https://radar.example/', refreshInterval: 30 })
  const frame = () => card.get('iframe').element
  const first = frame()
  expect(card.text()).not.toContain('Loading')
  // `refreshInterval` is in seconds, so 30 means one reload after 30,000 ms.
  await vi.advanceTimersByTimeAsync(30_000)
  const second = frame()
  expect(second).not.toBe(first)
  expect(card.text()).toContain('Loading...')

  await card.get('iframe').trigger('error')
  expect(card.text()).toContain('Failed to load page')
  // Three intervals pass without a reload, so the timer doesn't replace a page that has failed.
  await vi.advanceTimersByTimeAsync(90_000)
  expect(frame()).toBe(second)

  await card.get('[aria-label=Refresh]').trigger('click')
  // The `load` event ends the loading state, after which neither a message nor the error is left
  // in the text.
  await card.get('iframe').trigger('load')
  expect(frame()).not.toBe(second)
  expect(card.text()).toBe('')
  card.unmount()
  // A timer left behind would go on running after the card is gone.
  expect(vi.getTimerCount()).toBe(0)
})

test('without a title and a refresh button there is no header', () => {
  // The refresh button is there by default, so it has to be switched off for the header to
  // disappear.
  const card = show({ url: 'https://radar.example/', showRefresh: false })
  expect(card.find('header').exists()).toBe(false)
  expect(show({}).text()).toContain('Enter a URL to display')
})
