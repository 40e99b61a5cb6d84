/*
 * Tests that components with the same key share one request and one entry, from the first user to
 * the last. A plain `effectScope` stands for the mounted components, and stopping it unsubscribes
 * them.
 */
import { effectScope, ref } from 'vue'
import { expect, it, vi } from 'vitest'
import { setHubLink } from './hubEvents'
import { createSharedLoader } from './createSharedLoader'

it('sends one request for all components, and a new one after the last was unmounted', async () => {
  const read = vi.fn((key: string) => Promise.resolve(key.toUpperCase()))
  const useWord = createSharedLoader(read)
  const scope = effectScope()
  // A plain key and a getter with the same value must lead to the same entry.
  const [one, other] = scope.run(() => [useWord('a'), useWord(() => 'a')] as const)!
  await vi.waitFor(() => expect(one.data).toBe('A'))
  expect(other.data).toBe('A')
  expect(read).toHaveBeenCalledTimes(1)
  // No users are left, so the entry is dropped and the next user needs a new request.
  scope.stop()
  const later = effectScope()
  later.run(() => useWord('a'))
  expect(read).toHaveBeenCalledTimes(2)
  later.stop()
})

it('loads again when the key changes, and can be reloaded after a failure', async () => {
  const key = ref<string | null>(null)
  let fails = true
  const useWord = createSharedLoader((word) =>
    fails ? Promise.reject(new Error('The hub is away')) : Promise.resolve(word),
  )
  const scope = effectScope()
  const word = scope.run(() => useWord(key))!
  expect([word.data, word.loading]).toEqual([null, false])
  key.value = 'b'
  await vi.waitFor(() => expect(word.error).toBe('The hub is away'))
  fails = false
  await word.reload()
  expect([word.data, word.error]).toEqual(['b', null])

  fails = true
  key.value = 'c'
  await vi.waitFor(() => expect(word.error).toBe('The hub is away'))
  fails = false
  // The failure wasn't a refusal by the hub, so the reconnect loads the data without a call of
  // `reload`.
  setHubLink('socket', true)
  await vi.waitFor(() => expect([word.data, word.error]).toEqual(['c', null]))
  scope.stop()
})
