/*
 * Plays a user's work with notes in a browser, against the hub that the `hub` fixture hands to
 * each test. Notes come from the editor dialog, from direct API calls that bypass the editor, or
 * are already on the hub, like "Birthday ideas". `hub.faults` and `page.route` hold, lose or
 * refuse answers, so they have to be set up before the click that sends the request. Expectations
 * on locators wait for the page, but `hub.journal` is read as it is at that moment, so a wait for
 * the page comes before the journal is searched for a request.
 */
import type { Page } from '@playwright/test'
import type { RunningHub } from '../hub/server'
import { issueToken } from '../hub/sessions'
import type { Note } from '../src/organiser/notes/types'
import { expect, signIn, test } from './hub'

const pixel = Buffer.from(
  'iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mNk+M9QDwADhgGAWjR9awAAAABJRU5ErkJggg==',
  'base64',
)
/**
 * Has the shape that `setInputFiles` takes for a file in memory. All these files share the same
 * bytes and differ only in name.
 */
const picture = (name: string) => ({ name, mimeType: 'image/png', buffer: pixel })

/**
 * Matches any part of the card's text, content included, and ignores case. An action on the result
 * fails if two cards match, so a title used here has to be unique: "Recipe 0" is, because "Recipe
 * 10" doesn't contain it.
 */
const cardOf = (page: Page, title: string) => page.getByRole('article').filter({ hasText: title })

/**
 * Deletes by way of the page, including the confirmation. The wait at the end keeps the caller
 * from going on before the card has left the list.
 */
async function removeNote(page: Page, title: string) {
  await cardOf(page, title).getByRole('button', { name: 'Delete note' }).click()
  await page.getByRole('alertdialog').getByRole('button', { name: 'Delete' }).click()
  await expect(cardOf(page, title)).toHaveCount(0)
}

/**
 * Creates the note "Paint" as if from another device of the user. With `path`, it changes the note
 * there.
 */
const writeAsAnother = (page: Page, content: string, path = '', shared = false) =>
  page.evaluate(
    async ([content, path, shared]) => {
      // This function runs inside the page, so it can't use variables of the test; they arrive as
      // the argument array. The page must be signed in and on the hub's address, since the token
      // comes from its storage and the URL below is relative.
      const headers = {
        Authorization: `Bearer ${localStorage.getItem('accessToken')}`,
        'Content-Type': 'application/json',
      }
      // `shared` is sent each time, so a call that changes a note without naming it sends false.
      const body = JSON.stringify({ title: 'Paint', content, shared })
      // `path` needs its leading slash: "/7" gives PUT /api/notes/7, while the empty default gives
      // POST /api/notes.
      const method = path ? 'PUT' : 'POST'
      const answer = await fetch(`/api/notes${path}`, { method, headers, body })
      return ((await answer.json()) as { id: string }).id
    },
    [content, path, shared] as const,
  )

/** Harmful HTML, as if it was copied from a spam mail. */
const SPAM =
  '<p>Copied from a mail, is this <em>real</em>?</p><img src="x" onerror="document.title=\'owned\'"><script>document.title="owned"</script><style>body{display:none}</style><iframe src="https://prize.example"></iframe><p onclick="document.title=\'owned\'" class="fixed inset-0" style="position:fixed;inset:0">Claim it <a href="javascript:document.title=\'owned\'">here</a> or <a href="https://prize.example" rel="opener" class="fixed inset-0">there</a></p><form action="https://prize.example"><input name="password"><button>Sign in</button></form>'

test('markup in another user’s note is shown as text or removed', async ({ page, hub }) => {
  // Sent from the test process with the other user's token. The markup thus doesn't pass through
  // the editor, and the page that shows it has to deal with it.
  await fetch(`${hub.url}/api/notes`, {
    method: 'POST',
    headers: {
      Authorization: `Bearer ${issueToken('access', 'ana-maria')}`,
      'Content-Type': 'application/json',
    },
    body: JSON.stringify({ title: '<b>You have won!</b>', content: SPAM, shared: true }),
  })
  await signIn(page, hub)
  await page.goto('/notes')
  // The filter compares visible text, so this finds the card only if the tags of the title appear
  // as characters.
  const card = cardOf(page, '<b>You have won!</b>')
  await expect(card).toContainText('Copied from a mail')
  // The signed-in user can read the shared note but isn't its owner, so the card must offer no
  // editing.
  await expect(card.getByRole('button', { name: 'Edit note' })).toHaveCount(0)

  await card.getByRole('button', { name: 'You have won!' }).click()
  const dialog = page.getByRole('dialog', { name: 'View Note' })
  await expect(dialog.getByText('Shared by Ana Maria Novak')).toBeVisible()
  const text = dialog.getByLabel('Content')
  // Plain formatting has to survive: removing all markup would pass the checks below, but not this
  // one.
  await expect(text.locator('em')).toHaveText('real')
  await expect(
    text.locator('script, style, iframe, form, input, [onclick], [onerror]'),
  ).toHaveCount(0)
  // A fixed position, by style or by class, would let the note's content cover the page around it.
  await expect(text.locator('[style*=position], .fixed')).toHaveCount(0)
  await expect(text.getByText('here')).toBeVisible()
  // `toHaveText` with one string needs exactly one match. So the `javascript:` link has to lose
  // its link role, although its text "here" stays visible.
  const link = text.getByRole('link')
  await expect(link).toHaveText('there')
  // The note asks for `rel="opener"`, so this also shows that a stored value is replaced.
  await expect(link).toHaveAttribute('rel', 'noopener noreferrer')
  // The scripts in `SPAM` all set the title to "owned", so another title here means that none of
  // them has run by now.
  expect(await page.title()).not.toBe('owned')
})

test('a long note full of open brackets doesn’t freeze the page', async ({ page, hub }) => {
  await signIn(page, hub)
  await page.goto('/notes')
  // Two million brackets expose work that grows with the square of the length. A search that runs
  // to the end from every bracket needs about 2e6 × 2e6 / 2 = 2e12 steps, and the card wouldn't
  // appear in time.
  await writeAsAnother(page, '<'.repeat(2e6), '', true)
  await page.reload()
  await expect(cardOf(page, 'Paint')).toContainText('<<<')
})

test('a picture inserted on another device is loaded from the current hub, and keeps its stored address', async ({
  page,
  hub,
}) => {
  // The host differs from the one in `hub.url`, but the path is the same. The editor has to swap
  // the host for display and restore it when saving.
  const stored = '<img src="http://192.168.55.5:9/pictures/home.svg">'
  await signIn(page, hub)
  await page.goto('/notes')
  const id = await writeAsAnother(page, `<p>Like this</p>${stored}`)
  await page.reload()
  await cardOf(page, 'Paint').getByRole('button', { name: 'Edit note' }).click()
  const text = page.getByRole('dialog').getByRole('textbox', { name: 'Content' })
  await expect(text.locator('img')).toHaveAttribute('src', `${hub.url}/pictures/home.svg`)
  await text.getByText('Like this').click()
  // Makes a real change, so that there is something to save.
  await page.keyboard.type('!')
  await page.getByRole('button', { name: 'Save' }).click()
  // The dialog closes once the save is done, so the PUT is in the journal when it is read below.
  await expect(page.getByRole('dialog')).toHaveCount(0)
  const sent = hub.journal.of(`PUT /notes/${id}`).at(-1)!.body as { content: string }
  // Compares the whole tag: the address shown in the editor must not leak into the stored note, or
  // the note would be tied to the hub address of this session.
  expect(sent.content).toContain(stored)
})

test('dragging a picture within a note moves it without uploading it again', async ({
  page,
  hub,
}) => {
  await signIn(page, hub)
  await page.goto('/notes')
  const body = '<svg xmlns="http://www.w3.org/2000/svg" width="80" height="60"/>'
  // Answers for a picture that the test makes up. Its size of 80 by 60 gives the mouse something
  // to grab.
  await page.route('**/plan.svg', (route) => route.fulfill({ contentType: 'image/svg+xml', body }))
  const picture = `<img src="${hub.url}/plan.svg">`
  const id = await writeAsAnother(page, `<p>First</p>${picture}<p>Last</p>`)
  await page.reload()
  await cardOf(page, 'Paint').getByRole('button', { name: 'Edit note' }).click()
  const text = page.getByRole('dialog').getByRole('textbox', { name: 'Content' })
  // Adds the dragged picture to the event as a file, because browsers do so, but not in tests.
  await page.evaluate(() =>
    document.addEventListener(
      'drop',
      ({ dataTransfer }) => {
        const added = new DataTransfer()
        added.items.add(new File(['<svg/>'], 'plan.svg', { type: 'image/svg+xml' }))
        // `files` is a read-only getter on the prototype, so a plain assignment wouldn't change
        // it. The listener is registered for the capture phase, so it runs before the handlers of
        // the editor inside the document.
        Object.defineProperty(dataTransfer, 'files', { value: added.files })
      },
      true,
    ),
  )
  // Two pixels from the top left corner of "First" is before its text, so the picture should land
  // ahead of that paragraph.
  await text.locator('img').dragTo(text.getByText('First'), { targetPosition: { x: 2, y: 2 } })
  await expect(text.locator('> :first-child')).toHaveJSProperty('tagName', 'IMG')
  // A drop that inserted a copy and left the original would give two pictures.
  await expect(text.locator('img')).toHaveCount(1)
  await expect(text).toHaveText('FirstLast')
  // The added file tempts the editor to treat the drop as an upload. An empty list shows that it
  // recognised its own picture instead.
  expect(hub.journal.of(`POST /notes/${id}/images`)).toEqual([])
})

test('a new note is saved with its pictures and covers, and text typed meanwhile is kept', async ({
  page,
  hub,
}) => {
  await signIn(page, hub)
  await page.goto('/notes')
  await page.getByRole('button', { name: 'New Note' }).click()
  // Located without a name, because the same dialog changes from "New Note" to "Edit Note" after
  // the first save.
  const dialog = page.getByRole('dialog')
  const title = dialog.getByLabel('Title')
  const text = dialog.getByRole('textbox', { name: 'Content' })
  await expect(dialog).toContainText('Save the note first to add cover photos.')
  await title.fill('Packing list')
  await text.fill('Boots')
  // The dialog has two file inputs: the one that names webp in `accept` puts pictures into the
  // text, and the one with `multiple` takes cover photos.
  const pictures = dialog.locator('input[accept*=webp]')
  await pictures.setInputFiles(picture('tent.png'))
  // Before the first save the note has no ID to upload to, so the picture is held in the text
  // itself as a `data:` address.
  await expect(text.locator('img[src^="data:"]')).toHaveCount(1)

  // Holds back the hub's answer until the returned function is called, which leaves time to type
  // while the save is under way.
  const answer = hub.faults.hold('POST /notes')
  await dialog.getByRole('button', { name: 'Save' }).click()
  await expect(dialog.getByRole('button', { name: 'Saving…' })).toBeVisible()
  await title.fill('Packing list for Friday')
  // Starts waiting before the answer is released. A short-lived message could otherwise be gone
  // before the test looks for it.
  const told = dialog.getByRole('status').getByText('Note saved').waitFor()
  answer()
  await told
  await expect(page.getByRole('dialog', { name: 'Edit Note' })).toBeVisible()
  // The answer belongs to the older title "Packing list", and must not replace what was typed
  // since.
  await expect(title).toHaveValue('Packing list for Friday')

  await pictures.setInputFiles(picture('stove.png'))
  // The note now exists on the hub, so a new picture is uploaded at once and gets an address
  // there.
  await expect(text.locator('img[src*="/pictures/notes/"]')).toHaveCount(1)
  await expect(text.locator('img')).toHaveCount(2)
  await dialog.locator('input[multiple]').setInputFiles([picture('a.png'), picture('b.png')])
  await expect(dialog.getByRole('button', { name: 'Remove cover' })).toHaveCount(2)

  // The first save of a new note leaves the dialog open, which allows adding covers. Saving an
  // existing note closes it.
  await dialog.getByRole('button', { name: 'Save' }).click()
  await expect(dialog).toHaveCount(0)
  await expect(cardOf(page, 'Packing list for Friday')).toContainText('Boots')
  await removeNote(page, 'Packing list for Friday')
})

test('a picture that the browser can’t show is refused, in the text and as a cover photo', async ({
  page,
  hub,
}) => {
  await signIn(page, hub)
  await page.goto('/notes')
  await cardOf(page, 'Birthday ideas').getByRole('button', { name: 'Edit note' }).click()
  const dialog = page.getByRole('dialog', { name: 'Edit Note' })
  const notice = page.getByRole('alertdialog', { name: 'This file could not be read as a picture' })
  // The type claims a picture, but the bytes are plain text, so the browser can't decode them.
  const photo = {
    name: 'torch.heic',
    mimeType: 'image/heic',
    buffer: Buffer.from('unknown format'),
  }
  for (const input of ['input[accept*=webp]', 'input[multiple]']) {
    await dialog.locator(input).setInputFiles(photo)
    await notice.getByRole('button', { name: 'OK' }).click()
    // Without this wait, the notice of the first input could be mistaken for that of the second.
    await expect(notice).toBeHidden()
  }
  // Chromium gives an iPhone's photo no type.
  await dialog.locator('[contenteditable]').evaluate((text) => {
    // A `File` made without a type has the empty string as its type. The refusal therefore can't
    // rest on the type alone. `bubbles` lets the event reach listeners on parent elements too.
    const clipboardData = new DataTransfer()
    clipboardData.items.add(new File(['unknown format'], 'IMG_1.HEIC'))
    text.dispatchEvent(new ClipboardEvent('paste', { clipboardData, bubbles: true }))
  })
  await expect(notice).toBeVisible()
  // Covers all three attempts: both inputs and the paste.
  expect(hub.journal.of('POST /notes/birthday-ideas/images')).toEqual([])
})

test('hundreds of notes are rendered only near the screen, and all get their cover photos', async ({
  page,
  hub,
}) => {
  await signIn(page, hub)
  // Lets the hub answer as usual, then puts 500 copies of its first note in front. Each copy gets
  // its own ID, so that the page can tell them apart.
  await page.route('**/api/notes', async (route) => {
    const notes = (await (await route.fetch()).json()) as Note[]
    const others = Array.from({ length: 500 }, (_, index) => {
      return { ...notes[0]!, id: crypto.randomUUID(), title: `Recipe ${index}` }
    })
    await route.fulfill({ json: [...others, ...notes] })
  })
  await page.goto('/notes')
  await expect(cardOf(page, 'Recipe 0')).toBeVisible()
  // `count` doesn't wait, so the first card has to be visible before this line. Otherwise an empty
  // list would pass.
  expect(await page.getByRole('article').count()).toBeLessThan(50)
  // The browser's own search finds the titles of the others.
  const title = page.getByText('Closing the summer house')
  // The title is in the page as text, but its card isn't rendered yet, as the note comes after the
  // 500 copies.
  await expect(cardOf(page, 'Closing the summer house')).toHaveCount(0)
  // Scrolling to the bare title has to trigger the rendering of the whole card, whose cover photo
  // is then loaded.
  await title.scrollIntoViewIfNeeded()
  await expect(cardOf(page, 'Closing the summer house').locator('img')).toBeVisible()
})

test('the toolbar formats text, and rejects unsafe links', async ({ page, hub }) => {
  await signIn(page, hub)
  await page.goto('/notes')
  await page.getByRole('button', { name: 'New Note' }).click()
  const dialog = page.getByRole('dialog', { name: 'New Note' })
  const text = dialog.getByRole('textbox', { name: 'Content' })
  const tool = (name: string) => dialog.getByRole('button', { name })
  await expect(tool('Undo')).toBeDisabled()
  await text.fill('Timetable')
  // Selects the text, so that the heading and the alignment apply to it.
  await text.press('ControlOrMeta+a')
  await tool('Heading 2').click()
  await expect(text.getByRole('heading', { level: 2 })).toHaveText('Timetable')
  await tool('Align Center').click()
  await expect(text.getByRole('heading')).toHaveCSS('text-align', 'center')

  await tool('Add Link').click()
  const address = page.getByLabel('Enter URL')
  await address.fill('javascript:alert(1)')
  await address.press('Enter')
  // The refused address leaves the field open, so the next one can be typed into it directly.
  await expect(page.getByRole('alert')).toContainText(
    'web address, an email address or a phone number',
  )
  await address.fill('ferry.example')
  await address.press('Enter')
  // An address without a scheme is completed with https.
  await expect(text.getByRole('link')).toHaveAttribute('href', 'https://ferry.example')
  await expect(tool('Add Link')).toHaveAttribute('aria-pressed', 'true')

  // On an existing link, the same button opens the field with the current address, and confirming
  // an empty field removes the link.
  await tool('Add Link').click()
  await expect(address).toHaveValue('https://ferry.example')
  await address.fill('')
  await address.press('Enter')
  await expect(text.getByRole('link')).toHaveCount(0)
})

test('Back asks before it discards a changed note, and closes an unchanged one', async ({
  page,
  hub,
}) => {
  await signIn(page, hub)
  await page.goto('/notes')
  const dialog = page.getByRole('dialog', { name: 'Edit Note' })
  const text = dialog.getByRole('textbox', { name: 'Content' })
  const question = page.getByRole('alertdialog', { name: 'Discard unsaved changes?' })
  const edit = async () => {
    await cardOf(page, 'summer house').getByRole('button', { name: 'Edit note' }).click()
    // Puts the cursor into the text without changing it, so the note still counts as unchanged.
    await text.getByText('Fridge').click()
  }
  /** Waits until the client is ready for another press: after each one it adds a history entry. */
  const goBack = async () => {
    await page.waitForFunction(() => (history.state as { isSpare?: boolean }).isSpare)
    await page.goBack()
  }
  await edit()
  await goBack()
  await expect(dialog).toBeHidden()
  await expect(question).toBeHidden()

  await edit()
  await page.keyboard.type('Freezer, ')
  await dialog.getByRole('button', { name: 'Add Link' }).click()
  const link = page.getByLabel('Enter URL')
  await expect(link).toBeVisible()
  // Back closes the innermost layer first: this press takes away the link field, and the next one
  // raises the question about the note.
  await goBack()
  await expect(link).toBeHidden()
  await goBack()
  await question.getByRole('button', { name: 'Cancel' }).click()
  await expect(text).toContainText('Freezer')
  await goBack()
  await question.getByRole('button', { name: 'Discard' }).click()
  await expect(dialog).toBeHidden()
  // Four presses of Back have been used up by the dialogs, and none has left the page.
  await expect(page).toHaveURL(/\/notes$/)
})

/**
 * Returns an open, unsaved dialog with just a title. The locator has no name, so it still fits
 * when the dialog's heading changes.
 */
async function writeOnTheTrain(page: Page, hub: RunningHub) {
  await signIn(page, hub)
  await page.goto('/notes')
  await page.getByRole('button', { name: 'New Note' }).click()
  const dialog = page.getByRole('dialog')
  await dialog.getByLabel('Title').fill('Written on the train')
  return dialog
}

test('a note that is saved while the connection breaks is kept on the device, and saved only once', async ({
  page,
  hub,
}) => {
  const dialog = await writeOnTheTrain(page, hub)
  await dialog.getByRole('textbox', { name: 'Content' }).fill('Call the plumber')

  // The hub saves the note, but its response is lost.
  await page.route(
    '**/api/notes',
    async (route) => {
      // The order matters: the request must reach the hub before the connection is cut. New
      // sockets are refused before the open ones are dropped, so a quick reconnection can't slip
      // through. Aborting last makes the page see a failed request. With `times: 1`, later
      // attempts go to the hub as usual.
      await route.fetch()
      hub.faults.refuseSockets = true
      hub.dropSockets()
      await page.context().setOffline(true)
      await route.abort()
    },
    { times: 1 },
  )
  await dialog.getByRole('button', { name: 'Save' }).click()
  await expect(dialog).toContainText('No connection. Your note is stored')

  await dialog.getByRole('button', { name: 'Cancel' }).click()
  const main = page.getByRole('main')
  await expect(main).toContainText('“Written on the train” is not saved yet')
  await main.getByRole('button', { name: 'Open' }).click()
  // Changes the text after the first attempt, so the hub's copy is now older than the one on the
  // device.
  await dialog.getByRole('textbox', { name: 'Content' }).fill('Call the plumber today')

  hub.faults.refuseSockets = false
  await page.context().setOffline(false)
  // Allows extra time for the client to notice the connection and send the note again.
  await expect(dialog.getByText('No connection.')).toHaveCount(0, { timeout: 20_000 })
  await dialog.getByRole('button', { name: 'Cancel' }).click()
  await expect(cardOf(page, 'Written on the train')).toContainText('Call the plumber today')
  // The repeated save must end in the note that the hub already has, with the newer text, and not
  // in a second one.
  await expect(cardOf(page, 'Written on the train')).toHaveCount(1)
  await removeNote(page, 'Written on the train')
})

test('a note that couldn’t be saved is sent later from any page, and signing out asks about it', async ({
  page,
  hub,
}) => {
  const dialog = await writeOnTheTrain(page, hub)
  // Fails every attempt until `clear` is called, so a retry can't succeed before the question
  // about signing out has been tested.
  hub.faults.fail('POST /notes', 503, { error: 'Starting' }, Infinity)
  await dialog.getByRole('button', { name: 'Save' }).click()
  await expect(dialog).toContainText('No connection. Your note is stored')

  // Loads a new page, so the note can now come only from what is stored on the device.
  await page.goto('/devices')
  await page.getByRole('button', { name: 'Account', exact: true }).click()
  await page.getByRole('button', { name: 'Logout' }).click()
  const question = page.getByRole('alertdialog', { name: 'Sign out without saving?' })
  await question.getByRole('button', { name: 'Cancel' }).click()
  await expect(page).toHaveURL(/\/devices$/)
  hub.faults.clear()
  const told = page.getByText('“Written on the train” has been saved')
  await expect(told).toBeVisible({ timeout: 30_000 })
  // Counts successful creations only, because the refused attempts are no evidence of a duplicate.
  expect(hub.journal.of('POST /notes').filter(({ status }) => status === 201)).toHaveLength(1)
})

test('a note is kept when the phone closes the page while the user is typing', async ({
  page,
  hub,
}) => {
  await signIn(page, hub)
  await page.goto('/notes')
  await page.getByRole('button', { name: 'New Note' }).click()
  const dialog = page.getByRole('dialog')
  const text = dialog.getByRole('textbox', { name: 'Content' })
  await text.fill('Six sour apples')
  // Pulling down on the dialog must not reload the page either.
  await expect(page.locator('html')).toHaveCSS('overscroll-behavior-y', 'none')
  // The text is kept on the device only while the page is hidden. A user who just returns finds the
  // dialog unchanged.
  const kept = () => page.evaluate(() => JSON.stringify(localStorage).includes('sour apples'))
  // The tab isn't really hidden: the property is overridden and the event sent by hand.
  // `configurable` is needed because a second call redefines the property, which would throw
  // otherwise. Polling checks both directions: hiding must store the text, and returning must
  // remove it.
  const turnTo = async (state: 'hidden' | 'visible') => {
    await page.evaluate((value) => {
      Object.defineProperty(document, 'visibilityState', { value, configurable: true })
      document.dispatchEvent(new Event('visibilitychange'))
    }, state)
    await expect.poll(kept).toBe(state === 'hidden')
  }
  await turnTo('hidden')
  await turnTo('visible')
  await expect(text).toHaveText('Six sour apples')

  await turnTo('hidden')
  // Stands for the phone closing the page: the text in memory is lost, and the stored copy has to
  // bring it back.
  await page.reload()
  const main = page.getByRole('main')
  // The title is still empty, so the message can't name the note.
  await expect(main).toContainText('A note is not saved yet')
  await main.getByRole('button', { name: 'Open' }).click()
  await expect(text).toHaveText('Six sour apples')
  // Keeping a note on the device must not send it. The hub hears of it only when the user saves.
  expect(hub.journal.of('POST /notes')).toEqual([])
  await dialog.getByLabel('Title').fill('Sunday pie')
  await dialog.getByRole('button', { name: 'Save' }).click()
  await expect(dialog).toContainText('Note saved')
  await dialog.getByRole('button', { name: 'Cancel' }).click()
  await expect(cardOf(page, 'Sunday pie')).toContainText('Six sour apples')
  await expect(main.getByText('is not saved yet')).toHaveCount(0)
})

test('an unsaved note that is open in two tabs stays one note, with the changes of both', async ({
  page,
  hub,
}) => {
  const dialog = await writeOnTheTrain(page, hub)
  const text = dialog.getByRole('textbox', { name: 'Content' })
  await text.fill('Call the plumber')
  hub.faults.fail('POST /notes', 503, { error: 'Starting' }, Infinity)
  await dialog.getByRole('button', { name: 'Save' }).click()
  await expect(dialog).toContainText('No connection. Your note is stored')

  // A page of the same context shares `localStorage` with the first one, like a second tab.
  const other = await page.context().newPage()
  await other.goto('/notes')
  const there = other.getByRole('main')
  await there.getByRole('button', { name: 'Open' }).click()
  await other.getByRole('textbox', { name: 'Content' }).fill('Call the plumber today')
  await expect(text).toHaveText('Call the plumber today')

  // Unsaved notes are stored under the hub's ID. The other tab is the first to notice that this ID
  // has changed.
  hub.home.hubId = 'hub-renamed'
  // Makes the other tab read the new ID and move the stored note, while the first tab stays loaded
  // with the old one.
  await other.reload()
  const places = () => page.evaluate(() => Object.keys(localStorage).join())
  await expect.poll(places).toContain('hub-renamed')
  // The first tab has to store this under the new ID as well, or the other tab would open an older
  // text after its reload.
  await text.fill('Call the plumber today, and Jonas')
  await other.reload()
  await there.getByRole('button', { name: 'Open' }).click()
  await expect(other.getByRole('textbox', { name: 'Content' })).toHaveText(/Jonas/)

  hub.faults.clear()
  await other.reload()
  // The reloaded tab gives the stored note another chance to be sent. The first tab must learn
  // that the note now exists, so that its own save changes that note instead of creating another.
  await expect(page.getByRole('dialog', { name: 'Edit Note' })).toBeVisible()
  await expect(dialog).not.toContainText('No connection')
  await text.fill('Done')
  await dialog.getByRole('button', { name: 'Save' }).click()
  await expect(dialog).toBeHidden()
  await expect(cardOf(page, 'Written on the train')).toHaveText(/Done/)
  expect(hub.journal.of('POST /notes').filter(({ status }) => status === 201)).toHaveLength(1)
})

test('a note that was changed on another device isn’t overwritten without a question', async ({
  page,
  hub,
}) => {
  await signIn(page, hub)
  await page.goto('/notes')
  const write = (content: string, path?: string) => writeAsAnother(page, content, path)
  const path = `/${await write('<p>White</p>')}`
  await page.reload()
  const dialog = page.getByRole('dialog', { name: 'Edit Note' })
  const text = dialog.getByRole('textbox', { name: 'Content' })
  const versions = page.getByRole('dialog', { name: 'Two versions' })
  const save = dialog.getByRole('button', { name: 'Save' })
  // Includes the PUTs of `write` as well as those of the dialog, since both change the same note.
  // The lengths checked below count both kinds.
  const saved = () => hub.journal.of(`PUT /notes${path}`).map(({ body }) => body)

  // The list still shows an older version, but the editor opens the newest one.
  await write('<p>White, green</p>', path)
  await cardOf(page, 'Paint').getByRole('button', { name: 'Edit note' }).click()
  await expect(text).toHaveText('White, green')

  // Sharing the note on another device is no conflict, because no text could be lost.
  await text.fill('White, blue')
  await writeAsAnother(page, '<p>White, green</p>', path, true)
  await save.click()
  await expect(dialog).toBeHidden()
  // The dialog was opened while the note was private, so the save must have taken `shared` from
  // the hub's newer version.
  expect(saved().at(-1)).toMatchObject({ shared: true })
  await cardOf(page, 'Paint').getByRole('button', { name: 'Edit note' }).click()

  await text.fill('Blue')
  await write('<p>White, green, red</p>', path)
  await save.click()
  await expect(versions.getByRole('region', { name: 'Your version' })).toContainText('Blue')
  await expect(versions.getByRole('region', { name: 'On the hub' })).toContainText('green, red')
  // Three writes from elsewhere and one save from the dialog make four. The save that met the
  // conflict hasn't sent anything yet.
  expect(saved()).toHaveLength(4)
  await versions.getByRole('button', { name: 'Save your version' }).click()
  await expect(dialog).toBeHidden()
  await expect(cardOf(page, 'Paint')).toContainText('Blue')

  // A note that was stored while offline isn't sent if it was changed elsewhere meanwhile. The user
  // has to choose a version.
  await cardOf(page, 'Paint').getByRole('button', { name: 'Edit note' }).click()
  await text.fill('Yellow')
  // Failing the read is enough to stop the save, because the client looks at the hub's version
  // before it sends its own.
  hub.faults.fail('GET /notes', 503)
  await save.click()
  await expect(dialog).toContainText('No connection. Your note is stored')
  await dialog.getByRole('button', { name: 'Cancel' }).click()
  await write('<p>Black</p>', path)
  const main = page.getByRole('main')
  await expect(main).toContainText('It was changed elsewhere')
  await main.getByRole('button', { name: 'Open' }).click()
  // Chooses the hub's version, so "Yellow" is dropped from the device and "Black" appears in the
  // editor.
  await versions.getByRole('button', { name: 'Keep this version' }).click()
  await expect(text).toHaveText('Black')
  await dialog.getByRole('button', { name: 'Cancel' }).click()
  await expect(main).not.toContainText('is not saved yet')
  await expect(cardOf(page, 'Paint')).toContainText('Black')
  // Since the four above, "Save your version" and the write of "Black" have each added one.
  // "Yellow" was never sent.
  expect(saved()).toHaveLength(6)
})
