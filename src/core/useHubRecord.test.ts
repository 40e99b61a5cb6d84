// @vitest-environment node
import { expect, test, vi } from 'vitest'
import { effectScope, ref } from 'vue'
import { hub, runHub, signIn } from '../../tests/storeHub'
import { setHubLink } from './hubEvents'
import { ApiError } from './transport'
import { readRecord, useHubRecord } from './useHubRecord'

runHub()

// The faults answer with status 200, so it is the check in `readRecord` that rejects the array,
// although the array holds a usable record. A body of null gives the defaults instead.
test('a response that isn’t a record is not used as settings', async () => {
  await signIn()
  const initial = { timezone: 'UTC' }
  const read = () => readRecord('/system/time', initial)
  hub.faults.fail('GET /system/time', 200, [{ timezone: 'Europe/Paris' }])
  await expect(read()).rejects.toThrow('Unexpected response')
  // The hub has stored no settings yet.
  hub.faults.fail('GET /system/time', 200, 'null')
  expect(await read()).toEqual(initial)
})

/** A list whose requests the test settles itself. */
function open(key?: () => string | null) {
  // Entries stand in request order, so `answers[1]` is the second request, and the length tells
  // how many loads have started.
  const answers: { key: string; give: (list: string[]) => void; refuse: (why: Error) => void }[] =
    []
  // The scope stands in for a component: it owns the watcher on `key`, and stopping it ends that
  // watcher.
  const scope = effectScope()
  const read = scope.run(() =>
    useHubRecord<string[]>({
      initial: [],
      shallow: true,
      key,
      load: (key) =>
        new Promise((give, refuse) => {
          answers.push({ key, give, refuse })
        }),
    }),
  )!
  return { read, answers, close: () => scope.stop() }
}
/**
 * The tests count requests right after this call without waiting, so a reload has to start
 * synchronously.
 */
const hubReturns = () => setHubLink('relay', true)

test('after a failed change the record is loaded again', async () => {
  const { read, answers, close } = open()
  answers[0]!.give(['old'])
  await vi.waitFor(() => expect(read.record).toEqual(['old']))
  // Nothing is loading at this point, so a successful change starts no second request.
  expect(await read.send(Promise.resolve('done'))).toBe('done')
  expect(answers).toHaveLength(1)
  // `send` starts the reload before it passes the error on, so `answers[1]` exists as soon as the
  // rejection arrives.
  await expect(read.send(Promise.reject(new TypeError('Lost')))).rejects.toThrow('Lost')
  answers[1]!.give(['old', 'made all the same'])
  await vi.waitFor(() => expect(read.record).toHaveLength(2))
  close()
})

test('after a reconnect the record is loaded again if the hub was unreachable, but not if it refused', async () => {
  const { read, answers, close } = open()
  answers[0]!.refuse(new TypeError('Failed to fetch'))
  await vi.waitFor(() => expect(read.loadError).toBe('Failed to fetch'))
  hubReturns()
  expect(answers).toHaveLength(2)

  // The hub reconnects while a request is on its way. The record is loaded again only if this
  // request fails.
  hubReturns()
  expect(answers).toHaveLength(2)
  // This failure starts the third request without another `hubReturns()`, because the reconnect
  // during the request was remembered.
  answers[1]!.refuse(new ApiError('Just starting', 503))
  await vi.waitFor(() => expect(answers).toHaveLength(3))

  // A 404 without a response body doesn't count as a refusal by the hub, so the next reconnect
  // loads again. The 403 below carries an error body and does count.
  answers[2]!.refuse(new ApiError('A page of the proxy', 404))
  await vi.waitFor(() => expect(read.loadError).toBe('A page of the proxy'))
  hubReturns()
  expect(answers).toHaveLength(4)

  answers[3]!.refuse(new ApiError('Not yours', 403, { error: 'Not yours' }))
  await vi.waitFor(() => expect(read.loadError).toBe('Not yours'))
  hubReturns()
  expect(answers).toHaveLength(4)

  // A refusal only stops the automatic retry. An explicit reload still sends a request, and its
  // success clears the error.
  void read.reload()
  answers[4]!.give(['one'])
  await vi.waitFor(() => expect(read).toMatchObject({ record: ['one'], loadError: '' }))
  hubReturns()
  expect(answers).toHaveLength(5)
  close()
})

test('a new key loads its own record, and the old one is no longer shown', async () => {
  const filter = ref<string | null>(null)
  const { read, answers, close } = open(() => filter.value)
  // The key is null, so `reload` returns before it calls `load` or sets `loading`.
  expect([answers.length, read.loading]).toEqual([0, false])

  filter.value = 'rooms'
  await vi.waitFor(() => expect(answers).toHaveLength(1))
  answers[0]!.give(['kitchen'])
  await vi.waitFor(() => expect(read.record).toEqual(['kitchen']))

  filter.value = 'users'
  await vi.waitFor(() => expect(answers).toHaveLength(2))
  expect(read).toMatchObject({ record: [], loading: true })
  filter.value = 'notes'
  await vi.waitFor(() => expect(answers).toHaveLength(3))
  // The responses arrive in reverse order: 'notes' is the newest request, so the later answer for
  // 'users' must not replace ['shopping'].
  answers[2]!.give(['shopping'])
  answers[1]!.give(['anna'])
  await vi.waitFor(() => expect(read.loading).toBe(false))
  expect([read.record, answers[2]!.key]).toEqual([['shopping'], 'notes'])
  close()
})
