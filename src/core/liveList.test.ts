/*
 * Runs `liveList` against hub requests that stay open until a test settles them, so that a test
 * can choose the order in which loads, saves and events reach the list. Each call of the list's
 * `read` adds an entry to `reads`, and the test answers or refuses that entry by its index. After
 * `openReloadingList`, reads[0] is answered and reads[1] is still open. Each test creates its list
 * in an effect scope of its own, while the hub link and the session are reached through module
 * functions that all lists share.
 */
import { effectScope } from 'vue'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { setHubLink } from './hubEvents'
import { liveList } from './liveList'
import { endSession } from './session'
import { ApiError } from './transport'

interface Lamp {
  id: string
  name: string
  on?: boolean
}

/** A request that the test settles when it wants. */
function createPendingRequest<A>() {
  let answer!: (answer: A) => void
  let refuse!: (why: Error) => void
  const request = new Promise<A>((resolve, reject) => {
    answer = resolve
    refuse = reject
  })
  return { request, answer, refuse }
}

let scope = effectScope()
beforeEach(() => {
  vi.spyOn(console, 'error').mockReturnValue()
  scope = effectScope()
})
// Stopping the scope calls the list's `pause`, which cancels a waiting retry. Otherwise a load
// that failed in one test could start a read during the next.
afterEach(() => scope.stop())

function open(options: Partial<Parameters<typeof liveList<Lamp>>[0]> = {}) {
  const reads: ReturnType<typeof createPendingRequest<Lamp[]>>[] = []
  const read = () => {
    reads.push(createPendingRequest<Lamp[]>())
    return reads.at(-1)!.request
  }
  const lamps = scope.run(() => liveList<Lamp>({ read, ...options }))!
  return { lamps, reads, names: () => lamps.list.value.map(({ name }) => name).join() }
}
const hall = { id: 'hall', name: 'Hall' }
const desk = { id: 'desk', name: 'Desk' }

/** A list that has been loaded once, and is loading again. */
async function openReloadingList(options = {}) {
  const opened = open(options)
  const first = opened.lamps.load()
  opened.reads[0]!.answer([hall, desk])
  await first
  // The open promise goes out inside an object. An async function that returned it directly would
  // wait for it, and the caller could never answer reads[1].
  return { ...opened, again: opened.lamps.load() }
}

test('events during a load are not undone by its response', async () => {
  const { lamps, reads, names, again } = await openReloadingList()
  lamps.update('hall', { name: 'Floor' })
  lamps.remove('desk')
  lamps.add({ id: 'attic', name: 'Attic' })
  lamps.add({ id: 'attic', name: 'Attic' })
  // The response first replaces the list with Hall and Desk, then the logged changes are applied
  // again: Hall becomes Floor, Desk goes, and Attic is appended once although it was added twice.
  reads[1]!.answer([hall, desk])
  await again
  expect(names()).toBe('Floor,Attic')
})

test('own changes are not undone either, and an event wins over an older response', async () => {
  const { lamps, reads, names, again } = await openReloadingList()
  const [save, removal] = [createPendingRequest<Lamp>(), createPendingRequest<void>()]
  const saved = lamps.send(save.request, (lamp) => lamps.update('hall', () => lamp))
  const removed = lamps.send(removal.request, () => lamps.remove('desk'))
  // This event comes after the save was sent but before its answer, so the answer counts as older
  // and must not replace Told.
  lamps.update('hall', { name: 'Told', on: true })
  removal.answer()
  save.answer({ id: 'hall', name: 'Saved', on: false })
  await Promise.all([saved, removed])
  expect(lamps.list.value).toEqual([{ id: 'hall', name: 'Told', on: true }])
  reads[1]!.answer([hall, desk])
  await again
  expect(names()).toBe('Told')
})

test('if two changes overlap, the later response wins', async () => {
  const { lamps, names } = await openReloadingList()
  const saves = [createPendingRequest<Lamp>(), createPendingRequest<Lamp>()]
  const sent = saves.map(({ request }) =>
    lamps.send(request, (lamp) => lamps.update('hall', () => lamp)),
  )
  saves[0]!.answer({ ...hall, name: 'First' })
  await sent[0]
  saves[1]!.answer({ ...hall, name: 'Second' })
  await sent[1]
  expect(names()).toBe('Second,Desk')
})

test('a refused change throws, and leaves the list unchanged', async () => {
  const { lamps, names } = await openReloadingList()
  const removal = createPendingRequest()
  const sent = lamps.send(removal.request, () => lamps.remove('hall'))
  removal.refuse(new Error('Not yours'))
  await expect(sent).rejects.toThrow('Not yours')
  expect(names()).toBe('Hall,Desk')
})

test('a record that is loaded alone wins over older loads, but not over newer ones', async () => {
  const { lamps, reads, names, again } = await openReloadingList()
  const parts = [createPendingRequest<Lamp>(), createPendingRequest<Lamp>()]
  const [late, newest] = parts.map(({ request }) =>
    lamps.readPart(request, (lamp) => lamps.update(lamp.id, () => lamp)),
  )
  // Three requests are open here, from oldest to newest: the reload, parts[0] and parts[1]. The
  // newest is answered first, so the other two answers must not bring back an older name or the
  // removed Desk.
  parts[1]!.answer({ ...hall, name: 'Newest' })
  await newest
  lamps.remove('desk')
  parts[0]!.answer({ ...hall, name: 'Late' })
  await late
  reads[1]!.answer([hall, desk])
  await again
  expect(names()).toBe('Newest')
})

test('without events, a load that overlaps with a change is repeated', async () => {
  const { lamps, reads, names, again } = await openReloadingList({ hasNoEvents: true })
  const save = createPendingRequest<Lamp>()
  const sent = lamps.send(save.request, (lamp) => lamps.update('hall', () => lamp))
  save.answer({ ...hall, name: 'Mine' })
  await sent
  // The save has raised the change count from 0 to 1 since this read began, so the response is
  // dropped and the request is repeated as reads[2]. `again` is done only after that repeat, so
  // awaiting it here would never end.
  reads[1]!.answer([hall, desk])
  await vi.waitFor(() => expect(reads).toHaveLength(3))
  expect([names(), lamps.loading.value]).toEqual(['Mine,Desk', true])
  reads[2]!.answer([
    { ...hall, name: 'Mine' },
    { ...desk, name: 'Theirs' },
  ])
  await again
  expect([names(), lamps.loading.value]).toEqual(['Mine,Theirs', false])

  // Without a response, the hub may still have stored the change, so the list is loaded again.
  const unheard = lamps.send(Promise.reject(new TypeError('Line lost')), () => {})
  await expect(unheard).rejects.toThrow('Line lost')
  // `send` starts the new read before it passes the error on, so reads[3] exists by now.
  reads[3]!.answer([desk])
  await vi.waitFor(() => expect(names()).toBe('Desk'))
})

test('after a reconnect the list is loaded again, if it was loaded before', async () => {
  const { lamps, reads, names } = open()
  setHubLink('relay', true)
  expect(reads).toHaveLength(0)
  const first = lamps.load()
  reads[0]!.refuse(new Error('Away'))
  await first
  expect(lamps).toMatchObject({ error: { value: 'Away' }, loading: { value: false } })

  const second = lamps.load()
  setHubLink('relay', true)
  // This list was requested before the reconnect. It is shown, but doesn't count as current,
  // because later changes may be missing in it.
  reads[1]!.answer([hall])
  await second
  expect([names(), lamps.isCurrent.value, lamps.error.value]).toEqual(['Hall', false, null])
  reads[2]!.answer([hall, desk])
  await vi.waitFor(() => expect(lamps.isCurrent.value).toBe(true))
  expect(names()).toBe('Hall,Desk')

  lamps.pause()
  setHubLink('relay', true)
  expect(reads).toHaveLength(3)
  setHubLink('relay', false)
})

test('a failed load is repeated as long as the list is shown', async () => {
  vi.useFakeTimers()
  const { lamps, reads, names, again } = await openReloadingList()
  reads[1]!.refuse(new ApiError('Busy', 503))
  await again
  await vi.advanceTimersByTimeAsync(10_000)
  reads[2]!.refuse(new ApiError('Busy', 503))
  await vi.advanceTimersByTimeAsync(10_000)
  reads[3]!.answer([hall])
  await vi.waitFor(() => expect([names(), lamps.error.value]).toEqual(['Hall', null]))

  const refused = lamps.load()
  // A 403 is a refusal, so no retry is set and the 60 seconds pass without a read. The plain error
  // below does set one, but stopping the scope cancels it. That makes six reads: the first load,
  // the reload, two retries and these two loads.
  reads[4]!.refuse(new ApiError('Not yours', 403))
  await refused
  await vi.advanceTimersByTimeAsync(60_000)
  const left = lamps.load()
  reads[5]!.refuse(new Error('Away'))
  await left
  scope.stop()
  await vi.advanceTimersByTimeAsync(60_000)
  expect(reads).toHaveLength(6)
  vi.useRealTimers()
})

test('an older response or failure doesn’t replace a newer response', async () => {
  const { lamps, reads, names, again } = await openReloadingList()
  const [older, newest] = [lamps.load(), lamps.load()]
  // The loads are numbered 1 to 4, and this answers number 4. Response 2 is then older than the
  // newest response and is dropped. Failure 3 is older than the latest request, so it sets no
  // error.
  reads[3]!.answer([desk])
  await newest
  reads[1]!.answer([hall, desk])
  reads[2]!.refuse(new Error('Away'))
  await Promise.all([again, older])
  expect([names(), lamps.error.value]).toEqual(['Desk', null])
})

test('after drop(), a late response of the previous list is ignored', async () => {
  const { lamps, reads, names, again } = await openReloadingList()
  const save = createPendingRequest<Lamp>()
  const sent = lamps.send(save.request, (lamp) => lamps.update('hall', () => lamp))
  // This raises both the request count and the newest response to 3, so the open load with number
  // 2 is dropped and the next one gets number 4. The save is no load: its response still counts,
  // and is applied again to the answer of reads[2].
  lamps.ignorePending()
  const other = lamps.load()
  reads[1]!.answer([desk])
  await again
  expect(names()).toBe('Hall,Desk')
  save.answer({ ...hall, name: 'Saved' })
  await sent
  reads[2]!.answer([hall])
  await other
  expect(names()).toBe('Saved')
})

test('when the session ends the list is emptied, and late responses are ignored', async () => {
  const { lamps, reads, names, again } = await openReloadingList()
  const save = createPendingRequest<Lamp>()
  const sent = lamps.send(save.request, lamps.add)
  endSession()
  expect([names(), lamps.loaded.value, lamps.loading.value]).toEqual(['', false, false])
  // Both late answers settle their promises without reaching the list: the save finds that the
  // list was cleared after it was sent, and the load has too low a number.
  save.answer({ id: 'attic', name: 'Attic' })
  reads[1]!.answer([hall])
  await Promise.all([sent, again])
  expect(names()).toBe('')
  await lamps.reread()
  expect(reads).toHaveLength(2)
})

test('a new user gets a new list, even if the previous user’s is still loading', async () => {
  const { lamps, reads, names } = open()
  void lamps.initialize()
  endSession()
  const mine = lamps.initialize()
  reads[0]!.answer([hall])
  // If both users shared one load, there would be no reads[1]. The `?.` then lets the test fail at
  // the names instead of here.
  reads[1]?.answer([desk])
  await mine
  expect(names()).toBe('Desk')
})
