/*
 * Tests how a form merges the user's edits with a hub record that may have changed meanwhile. A
 * variable plays the hub: `read` copies it, and the save functions replace it, with or without a
 * response. Each test opens forms in a fresh scope, edits `form.record`, saves, and compares the
 * form with the hub. Paths with an uncertain save are remembered outside the forms, so the session
 * has to end after each test.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { effectScope, type EffectScope } from 'vue'
import { endSession } from './session'
import { ApiError } from './transport'
import { useRecordForm } from './useRecordForm'

/**
 * A `TypeError` stands for a request without a response, in contrast to the `ApiError` of a
 * refusal.
 */
const lostLine = new TypeError("The home can't be reached")
const first = { name: 'Hall', delay: 30 }

/** A hub with one record. Its responses can get lost, and it can refuse to save. */
let hub: typeof first
let scope: EffectScope
/**
 * Returns a copy, so that typing into a form can't change the hub's record directly.
 */
const read = vi.fn(async () => ({ ...hub }))
const put = async (record: typeof first) => {
  hub = { ...record }
}
/**
 * Stores first and throws afterwards, so the hub has the change while the form sees a failure.
 */
const putWithLostResponse = async (record: typeof first) => {
  await put(record)
  throw lostLine
}
/**
 * `initial` keeps the values of `first` even after the hub has changed, like an outdated list.
 */
const open = (path?: string) =>
  scope.run(() => useRecordForm({ initial: { ...first }, read, path }))!

beforeEach(() => {
  hub = { ...first }
  scope = effectScope()
  read.mockClear()
  vi.spyOn(console, 'error').mockImplementation(() => {})
})
afterEach(() => {
  scope.stop()
  // Clears the remembered paths. Otherwise a lost save for '/zones/hall' would make the next
  // test's form load first instead of showing its values at once.
  endSession()
})

test('a second save undoes what a lost save had stored, and a third one keeps another user’s change', async () => {
  const form = open('/zones/hall')
  form.record.delay = 60
  await expect(form.save(putWithLostResponse)).rejects.toThrow(lostLine)
  expect(hub.delay).toBe(60)

  hub.name = 'Theirs'
  form.record.delay = 30
  // The form's 30 equals the value it began with, so it looks unedited. Only the remembered
  // attempt with 60 shows that the hub's 60 is the form's own, so 30 is sent.
  await form.save(put)
  expect([hub, form.record]).toEqual([
    { name: 'Theirs', delay: 30 },
    { name: 'Theirs', delay: 30 },
  ])

  // The lost save had stored 60 as well, but the form has saved 30 since then. So this 60 can only
  // come from another user, and has to stay.
  hub.delay = 60
  await form.save(put)
  expect(hub.delay).toBe(60)
})

test('an open form keeps the user’s newest value when the hub reports an older, lost save', async () => {
  const form = open('/zones/hall')
  form.record.delay = 60
  await expect(form.save(putWithLostResponse)).rejects.toThrow()
  form.record.delay = 30
  hub.name = 'Theirs'
  form.follow({ ...hub })
  expect(form.record).toEqual({ name: 'Theirs', delay: 30 })
  // `follow` has made the hub's 60 the new starting value, so 30 now counts as an ordinary change.
  await form.save(put)
  expect(hub).toEqual({ name: 'Theirs', delay: 30 })
})

test('text that is typed during a save is saved by the next one', async () => {
  const form = open('/zones/hall')
  form.record.delay = 60
  // The submitted values were copied before this callback runs, so 'Typed' stays out of this save
  // and remains in the form as an unsaved change.
  await form.save(async (record) => {
    form.record.name = 'Typed'
    await put(record)
  })
  expect([hub.name, form.record.name]).toEqual(['Hall', 'Typed'])
  await form.save(put)
  expect(hub).toEqual({ name: 'Typed', delay: 60 })
})

test('after a lost save the next form loads the record from the hub, and reports if that fails', async () => {
  expect(open('/zones/hall').loaded).toBe(true)
  const left = open('/zones/hall')
  left.record.delay = 60
  await expect(left.save(putWithLostResponse)).rejects.toThrow()
  expect(open('/zones/other').loaded).toBe(true)

  // Fails one read only: the load of the form opened next. The explicit reload then succeeds.
  read.mockRejectedValueOnce(lostLine)
  const next = open('/zones/hall')
  expect(next.loaded).toBe(false)
  await vi.waitFor(() => expect(next.loadError).toBe(lostLine.message))
  await next.reload()
  expect([next.loaded, next.record.delay]).toEqual([true, 60])

  // Until a save succeeds, every new form loads the record first, because the values with which the
  // form was opened may be outdated.
  const last = open('/zones/hall')
  await vi.waitFor(() => expect([last.loaded, last.record.delay]).toEqual([true, 60]))
  await last.save(put)
  expect(open('/zones/hall').loaded).toBe(true)
})

test('after a refused save the next form needn’t load the record, and a new record is sent unchanged', async () => {
  const form = open('/zones/hall')
  // A 400 is an answer, so the hub's state isn't in doubt and the path isn't marked.
  await expect(form.save(() => Promise.reject(new ApiError('No', 400)))).rejects.toThrow('No')
  expect(open('/zones/hall').loaded).toBe(true)

  const send = vi.fn()
  // Without `read` the record counts as new: there is nothing to load or merge with.
  const created = scope.run(() => useRecordForm({ initial: { name: 'New' } }))!
  await created.save(send)
  expect(send.mock.lastCall![0]).toEqual({ name: 'New' })
})
