// @vitest-environment node
import { createPinia, disposePinia, getActivePinia, setActivePinia } from 'pinia'
import { afterEach, beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import { setActiveHub } from '@/core/runtimeConfig'
import { deleteAllUnsaved, saveDraft, confirmSignOut } from '@/core/unsaved'
import { useAuthStore } from '@/core/useAuthStore'
import { useToastStore } from '@/shell/useToastStore'
import { question } from '@/ui/confirmDialog'
import { startHub } from '../../../hub/server'
import { hub, runHub, signIn } from '../../../tests/storeHub'
import type { NoteDraft } from './noteDraft'
import { createNote, deleteNote, readNotes } from './notesApi'
import { useNoteDraftsStore } from './useNoteDraftsStore'

/**
 * Stands in for the browser's `localStorage`. Entries are plain enumerable properties, so
 * `JSON.stringify(stored)` shows what is on the device and `{ ...stored }` copies it.
 */
const stored: Record<string, string> = {}
const storageMethods = {
  getItem: (key: string) => stored[key] ?? null,
  setItem: (key: string, value: string) => void (stored[key] = value),
  removeItem: (key: string) => void delete stored[key],
}
// Not enumerable, or the methods would turn up as entries when `reload` copies `stored`.
for (const [name, value] of Object.entries(storageMethods)) {
  Object.defineProperty(stored, name, { value, enumerable: false })
}
vi.stubGlobal('localStorage', stored)

runHub()
beforeEach(() => signIn())
// `stored` is shared by the tests in this file, so a note left over from one could be restored and
// sent in the next.
afterEach(() => deleteAllUnsaved('hub'))

function writeNote(title: string, content = 'Call the plumber'): NoteDraft {
  const draft = useNoteDraftsStore().draftOf()
  Object.assign(draft.form, { title, content })
  return draft
}
const titles = () => useNoteDraftsStore().unsaved.map(({ form }) => form.title)
const savedNotes = () => hub.journal.of('POST /notes').filter(({ status }) => status < 300)
/**
 * `isUnreachable` counts 503 as no answer from the hub, so `save` returns false and the note
 * waits, where a 400 would make it throw.
 */
const failSaving = (times = 1) => hub.faults.fail('POST /notes', 503, { error: 'Starting' }, times)

/** Simulates a phone that unloads the page in the background and loads it again. */
async function reload() {
  // Copied before the sign-out and put back after the old store is disposed, so that neither can
  // remove what the next page should find.
  const kept = { ...stored }
  useAuthStore().leaveHub()
  await disposePinia(getActivePinia()!)
  Object.assign(stored, kept)
  setActivePinia(createPinia())
}

test('an unsaved note survives a reload, with its latest text, and is saved then', async () => {
  failSaving()
  const draft = writeNote('Written on the train')
  expect(await useNoteDraftsStore().save(draft)).toBe(false)
  draft.form.content = 'Call the plumber today'
  await vi.waitFor(() => expect(JSON.stringify(stored)).toContain('today'))
  await reload()
  // Nobody is signed in on the new page yet. `checkAuth` sets the user, which runs `restore`, and
  // that calls `retry` for the waiting note.
  expect(useNoteDraftsStore().unsaved).toEqual([])
  await useAuthStore().checkAuth()
  await vi.waitFor(() => expect(savedNotes()).toHaveLength(1))
  expect(savedNotes()[0]!.body).toMatchObject({ content: 'Call the plumber today' })
  await vi.waitFor(() => expect(titles()).toEqual([]))
  expect(JSON.stringify(stored)).not.toContain('plumber')
})

test('drafts of other features are not taken for notes', async () => {
  saveDraft('profile-anna', { form: { phone: '555 0100' } })
  await reload()
  useNoteDraftsStore()
  await useAuthStore().checkAuth()
  expect(titles()).toEqual([])
})

test('an open note is listed as unsaved only if its page was closed in the background', async () => {
  const store = useNoteDraftsStore()
  // `storeWhileHidden` writes to the device without adding the note to `unsaved`. If `restore`
  // runs meanwhile, `openNoteKey` makes it skip this entry.
  const comeBack = store.storeWhileHidden(writeNote('Pie'))
  await useAuthStore().checkAuth()
  expect(titles()).toEqual([])
  comeBack()
  expect(JSON.stringify(stored)).not.toContain('Pie')

  // The returned function isn't called this time, as when a hidden page is unloaded. The new store
  // has no `openNoteKey`, so it lists the note, but doesn't send it because it isn't waiting.
  store.storeWhileHidden(writeNote('Pie'))
  await reload()
  useNoteDraftsStore()
  await useAuthStore().checkAuth()
  expect(titles()).toEqual(['Pie'])
})

test('an unsaved note survives an expired session, and neither another user nor another hub gets it', async () => {
  const { save } = useNoteDraftsStore()
  // With the refresh refused as well, the session ends during the save. `save` checks `isSame()`
  // before it sorts the error, so it returns false here, although a 401 would otherwise be thrown.
  hub.faults.fail('POST /notes', 401)
  hub.faults.fail('POST /auth/refresh', 401)
  expect(await save(writeNote('Surprise'))).toBe(false)
  expect(useAuthStore().isAuthenticated).toBe(false)

  await signIn('jonas@home.example')
  expect(await confirmSignOut('hub')).toBe(true)
  const other = await startHub({ simulateActivity: false })
  other.home.hubId = 'hub-elsewhere'
  const goBack = setActiveHub('localhost', other.port)
  await useAuthStore().login('anna@home.example', 'sunflower')
  await vi.waitFor(() => expect(useAuthStore().hubId).toBe('hub-elsewhere'))
  expect(titles()).toEqual([])
  goBack()
  await other.stop()
  expect(savedNotes()).toHaveLength(0)

  await signIn()
  await vi.waitFor(() => expect(savedNotes()).toHaveLength(1))
  expect(savedNotes()[0]!.body).toMatchObject({ title: 'Surprise' })
})

test.each(['known', 'unknown at first'])(
  'an unsaved note is kept when the hub of its home, %s, gets another address',
  async (is) => {
    const auth = useAuthStore()
    const isHome = () => vi.waitFor(() => expect(auth.hubId).toBe(hub.home.hubId))
    await isHome()
    // The note is then stored under a key without the home's id. Once `checkAuth` brings the id,
    // `moveToHomeKey` has to move the entry to the home's own key.
    if (is !== 'known') auth.hubId = null
    // Enough failures to cover the retries as well: one success would leave nothing to move.
    failSaving(9)
    await useNoteDraftsStore().save(writeNote('Before the power cut'))
    await vi.waitFor(() => expect(JSON.stringify(stored)).toContain('power cut'))
    if (is !== 'known') await auth.checkAuth()
    await isHome()
    auth.leaveHub()

    // Its `hubId` isn't changed, unlike in the test above, so this hub counts as the same home.
    const moved = await startHub({ simulateActivity: false })
    const goBack = setActiveHub('localhost', moved.port)
    await signIn()
    const taken = () => moved.journal.of('POST /notes').map(({ body }) => body)
    await vi.waitFor(() => expect(taken()).toMatchObject([{ title: 'Before the power cut' }]))
    await vi.waitFor(() => expect(titles()).toEqual([]))
    expect(JSON.stringify(stored)).not.toContain('power cut')
    goBack()
    await moved.stop()
  },
)

test('a note that was deleted on another device is created again when it is saved', async () => {
  const { save, draftOf } = useNoteDraftsStore()
  const note = (await createNote({ title: 'Paint', content: 'White', shared: false }))!
  const draft = draftOf(note)
  draft.form.content = 'Blue'
  await deleteNote(note.id)
  hub.journal.clear()
  // A refusal restores the `id` that `send` cleared when the update found no note, so the next
  // save tries to update first again.
  hub.faults.fail('POST /notes', 400, { error: 'Too many notes' }, 1)
  await expect(save(draft)).rejects.toThrow('Too many notes')
  expect(draft.id).toBe(note.id)
  // Without a response, `id` stays null and `unanswered` keeps the text. The next save looks for
  // that text among the user's notes, so a note that the hub did store isn't created twice.
  hub.faults.lose('POST /notes')
  expect(await save(draft)).toBe(false)
  expect(await save(draft)).toBe(true)
  expect(await readNotes('Paint')).toMatchObject([{ id: draft.id, content: 'Blue' }])
})

test('a new note is saved once if the hub responds only "OK"', async () => {
  const { save } = useNoteDraftsStore()
  const draft = writeNote('Fetch the ladder')
  hub.faults.confirm('POST /notes')
  expect(await save(draft)).toBe(true)
  draft.form.content = 'Fetch the long ladder'
  expect(await save(draft)).toBe(true)
  expect(await readNotes('ladder')).toMatchObject([{ id: draft.id, content: draft.form.content }])
})

/** Simulates a hub that responds only "OK", and changes notes before it stores them. */
function storeChanged(change: (note: string) => string) {
  hub.faults.confirm('POST /notes', 'OK', Infinity)
  // Taken before the spy replaces `fetch`, or the mock would call itself without end.
  const request = fetch
  const requests = vi.spyOn(globalThis, 'fetch').mockImplementation((address, options) => {
    const body = options?.body
    return request(address, typeof body === 'string' ? { ...options, body: change(body) } : options)
  })
  onTestFinished(() => requests.mockRestore())
}

test('if the hub responds only "OK" and trims a new note, the newest note with these words is used', async () => {
  const content = '<p>Salt &amp; eggs</p>'
  const older = await createNote({ title: 'Shopping', content, shared: false })
  await signIn('jonas@home.example')
  await createNote({ title: 'Shopping', content, shared: true })
  await signIn()
  // The stored title and HTML differ from what was sent, so an exact comparison would fail.
  // `wordsOf` drops spaces and entities, and gets `ShoppingSalteggs` for both.
  storeChanged((note) => note.replace('Shopping ', 'Shopping').replace('&amp;', '&#38;'))
  const draft = writeNote('Shopping ', content)
  expect(await useNoteDraftsStore().save(draft)).toBe(true)
  expect(savedNotes()).toHaveLength(3)
  const [newest] = await readNotes('Shopping')
  expect(newest!.id).not.toBe(older!.id)
  expect(draft).toMatchObject({ id: newest!.id, form: { title: 'Shopping' } })
})

test('a new note that the hub accepts but doesn’t list is kept, and not sent again', async () => {
  // The words now differ, so `findNewNote` finds nothing and `send` throws a 404. That doesn't
  // count as unreachable, so `isWaiting` becomes false and `retry` leaves the note alone.
  storeChanged((note) => note.replace('Shopping', 'Note 1'))
  const draft = writeNote('Shopping')
  await expect(useNoteDraftsStore().save(draft)).rejects.toThrow("doesn't list it")
  expect(titles()).toEqual(['Shopping'])
  expect(draft.isWaiting).toBe(false)
})

test('a title that the hub trims doesn’t count as a change by another device', async () => {
  const { save, draftOf } = useNoteDraftsStore()
  const note = (await createNote({ title: 'Paint', content: 'White', shared: false }))!
  storeChanged((text) => text.replace('Paint ', 'Paint'))
  const draft = draftOf(note)
  Object.assign(draft.form, { title: 'Paint ', content: 'Blue' })
  // `unanswered` keeps the title with its space, which the hub doesn't store. If `mergeHubVersion`
  // took that for another device's change, it would set `newerVersion` and the next save would
  // throw.
  hub.faults.lose(`PUT /notes/${note.id}`)
  expect(await save(draft)).toBe(false)
  expect(await save(draft)).toBe(true)
  draft.form.content = 'Green'
  expect(await save(draft)).toBe(true)
})

test('text that is typed while an unsaved note is being sent is saved as well', async () => {
  const { save } = useNoteDraftsStore()
  // This failure makes the note wait. Only for a waiting note does `save` go on to send what was
  // typed during the request.
  failSaving()
  const draft = writeNote('Written on the train')
  await save(draft)
  const answer = hub.faults.hold('POST /notes')
  draft.form.content = 'Call the plumber today'
  const saving = save(draft)
  // `send` has taken its copy by now, so the text typed next isn't in this request. The form then
  // differs from `seen`, and a second round updates the note by its new id.
  await vi.waitFor(() => expect(draft.unanswered?.content).toContain('today'))
  draft.form.content = 'Call Jonas'
  answer()
  expect(await saving).toBe(true)
  expect(await readNotes('Call Jonas')).toHaveLength(1)
})

test('signing out asks before it deletes unsaved notes', async () => {
  failSaving(9)
  await useNoteDraftsStore().save(writeNote('Never sent'))
  const asked = confirmSignOut('hub')
  await vi.waitFor(() => expect(question.value?.title).toBe('Sign out without saving?'))
  question.value!.answer(true)
  expect(await asked).toBe(true)
  deleteAllUnsaved('hub')
  useAuthStore().logout()
  expect(JSON.stringify(stored)).not.toContain('Never sent')
  hub.faults.clear()
  await signIn()
  expect(titles()).toEqual([])
})

test('a note that is too large to store is marked, and its loss is reported when the session ends', async () => {
  failSaving(9)
  // The stubbed storage takes any length, so it is `keepUnsaved` that turns this down. The note
  // stays in `unsaved` with `isStored` false, and the small one shows that others are still
  // stored.
  const draft = writeNote('Photos', 'x'.repeat(3_000_000))
  await useNoteDraftsStore().save(draft)
  const small = writeNote('Small')
  await useNoteDraftsStore().save(small)
  await vi.waitFor(() => expect([draft.isStored, small.isStored]).toEqual([false, true]))
  useAuthStore().logout('auth.sessionExpired')
  expect(useToastStore().toasts.at(-1)?.message).toMatch("this device couldn't store it")
})

test('a text that was too large to store no longer counts as unsaved once it was sent', async () => {
  // Too long to store, as above. Saving `null` has to clear it, because nobody answers a question
  // in this test.
  saveDraft('chat-jonas', { text: 'x'.repeat(3_000_000) })
  saveDraft('chat-jonas', null)
  expect(await confirmSignOut('hub')).toBe(true)
})
