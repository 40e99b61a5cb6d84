/*
 * Exercises the chats between people and the chat with the assistant through the page, while the
 * hub's faults decide which requests fail or wait. Two rules run through the tests. A text or
 * picture stays in the field until the hub has confirmed it, and after a reconnect or a reload the
 * page shows what the hub holds. State is therefore checked on both sides: in the page, and in the
 * hub's home, journal or answers.
 */
import type { Page } from '@playwright/test'
import { issueToken } from '../hub/sessions'
import { trackConnections, countOpenMicrophones } from './connections'
import { expect, waitForSocket, signIn, test } from './hub'

/**
 * The browser can display this picture, and its size appears below as 70 B.
 */
const pixel = Buffer.from(
  'iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mNk+M9QDwADhgGAWjR9awAAAABJRU5ErkJggg==',
  'base64',
)

const account = (page: Page) => page.getByRole('button', { name: 'Account', exact: true })

test('a chat continues after a lost connection, and an unsent message stays in the field', async ({
  page,
  hub,
}) => {
  await signIn(page, hub)
  await page.goto('/devices')
  // The button's text is a count of what is unread. Opening the chat with Jonas reads one message,
  // so it falls from 3 to 2.
  await expect(account(page)).toHaveText('3')
  await account(page).click()
  await page.getByRole('tab', { name: 'Chats' }).click()
  await page.getByRole('button', { name: 'Jonas Weber' }).click()
  const chat = page.getByRole('region', { name: 'Jonas Weber' })
  const field = chat.getByPlaceholder('Type a message...')
  await expect(chat).toContainText('Which switch is for the light on the terrace?')
  await expect(account(page)).toHaveText('2')

  await field.fill('The left one')
  await field.press('Enter')
  await expect(chat.getByText('The left one')).toBeVisible()
  await expect(field).toHaveValue('')

  // His reply arrives while the page is disconnected.
  hub.faults.refuseSockets = true
  // Sockets are refused before they are dropped. In the opposite order the page could reconnect in
  // between and receive the reply live.
  hub.dropSockets()
  await field.fill('Please bring the ladder')
  await field.press('Enter')
  await expect(chat.getByRole('alert')).toContainText('Not sent')
  // The test asks the hub directly, because the page must not learn of the reply yet. Only when
  // the hub has stored it may the page reconnect, so the reply can reach the page only by catching
  // up.
  const headers = { Authorization: `Bearer ${issueToken('access', 'anna')}` }
  const chats = async () => (await fetch(`${hub.url}/api/people/conversations`, { headers })).text()
  await expect.poll(chats).toContain('Found it, thank you.')
  hub.faults.refuseSockets = false
  await expect(chat).toContainText('Found it, thank you.')

  // Reconnecting must neither send the unsent text by itself nor remove it.
  await expect(field).toHaveValue('Please bring the ladder')
  await chat.getByRole('button', { name: 'Send' }).click()
  await expect(chat.getByText('Please bring the ladder')).toBeVisible()
  await expect(field).toHaveValue('')
  await expect(field).toBeFocused()
})

test('a message stays in the field as unsent until the hub reports it', async ({ page, hub }) => {
  // The route has to be in place before the page opens its socket. It drops the frames that carry
  // a chat message and passes on the others. Frames from the hub need no handler, since Playwright
  // forwards them by itself, so the page believes that it is connected and merely gets no
  // confirmation.
  await page.routeWebSocket(/socket\.io/, (client) => {
    const server = client.connectToServer()
    client.onMessage((frame) => {
      if (!String(frame).includes('people:chat:message')) server.send(frame)
    })
  })
  await signIn(page, hub)
  await page.goto('/people')
  // The history is held back until `loaded()` is called, so the message is sent while the chat is
  // still loading. The list that arrives afterwards must not wipe out the unsent message.
  const loaded = hub.faults.hold('GET /people/conversations/anna-with-ana-maria/messages')
  const main = page.getByRole('main')
  await main.getByRole('listitem').filter({ hasText: 'Ana Maria' }).getByRole('button').click()
  const field = main.getByPlaceholder('Type a message...')
  await waitForSocket(hub)
  await field.fill('See you tonight')
  await field.press('Enter')
  loaded()
  // Each bubble contains a `small` element, so this waits until the history is shown.
  await expect(main.getByRole('log').locator('small')).not.toHaveCount(0)
  // No refusal arrives, so the page reports the failure only after it has given up waiting. That
  // takes longer than an ordinary check allows.
  await expect(main.getByRole('alert')).toContainText('Not sent', { timeout: 30_000 })
  await expect(field).toHaveValue('See you tonight')

  // The hub now reports the message after all, under an id that the page hasn't seen. Sender, chat
  // and text match the unsent one, so the field and the error have to be cleared; otherwise the
  // user would send it a second time.
  hub.hub.emit('people:message', {
    id: 'late',
    conversationId: 'anna-with-ana-maria',
    senderId: 'anna',
    type: 'text',
    content: 'See you tonight',
    createdAt: new Date().toISOString(),
  })
  await expect(field).toHaveValue('')
  await expect(main.getByRole('alert')).toHaveCount(0)
})

test('a message with only a picture isn’t shown as an empty bubble', async ({ page, hub }) => {
  const picture = {
    id: 'p',
    senderId: 'jonas',
    type: 'image',
    metadata: { storageKey: 'key' },
  }
  // With status 200 the fault serves as a prepared answer: the chat consists of this one message,
  // which has no `content`. Nine uses cover repeated loading.
  hub.faults.fail('GET /people/conversations/anna-with-jonas/messages', 200, [picture], 9)
  await signIn(page, hub)
  await page.goto('/devices')
  await account(page).click()
  await page.getByRole('tab', { name: 'Chats' }).click()
  await page.getByRole('button', { name: 'Jonas Weber' }).click()
  const chat = page.getByRole('region', { name: 'Jonas Weber' }).getByRole('log')
  await expect(chat.locator('[data-icon=image]')).toBeVisible()
})

test('the assistant is available on every page, and always continues the same chat', async ({
  page,
  hub,
}) => {
  // Reads the lamp from the hub's home at each call, so the check doesn't depend on what the page
  // displays.
  const lamp = () =>
    hub.home.devices
      .find(({ id }) => id === 'worktop')!
      .values.find(({ valueKey }) => valueKey === 'on_off')!.currentValue
  // The lamp starts switched off, so `true` below can only come from a change during the test.
  hub.home.setValue('worktop', 'on_off', false)
  await trackConnections(page)
  await signIn(page, hub)
  await page.goto('/devices')
  await page.getByRole('button', { name: 'Yavo' }).click()
  const field = page.getByPlaceholder('Type a message...')
  await field.fill('Turn on the kitchen lights')
  await field.press('Enter')
  await expect(page.getByText('I’ve turned on the lights in the Kitchen.')).toBeVisible()
  expect(lamp()).toBe(true)

  await page.getByRole('button', { name: 'Open in drawer' }).click()
  // The drawer's field has a different placeholder, so `field` finds only the small chat, which
  // has to close. The same answer appearing in the drawer shows that the chat continues there.
  await expect(field).toBeHidden()
  await expect(page.getByPlaceholder('Ask Yavo...')).toBeVisible()
  await expect(page.getByText('I’ve turned on the lights in the Kitchen.')).toBeVisible()
  // Leaving the tab or the drawer must close the microphone.
  const speak = async () => {
    await page.getByRole('button', { name: 'Speak', exact: true }).click()
    // Without waiting for the open microphone, the later check for 0 could pass before it had been
    // opened at all.
    await expect.poll(() => countOpenMicrophones(page)).toBe(1)
  }
  await speak()
  await page.getByRole('tab', { name: 'Prefs' }).click()
  await expect.poll(() => countOpenMicrophones(page)).toBe(0)
  await page.getByRole('tab', { name: 'Yavo' }).click()
  await speak()
  await page.getByRole('button', { name: 'Full view' }).click()
  await expect(page).toHaveURL(/\/agent$/)
  await expect.poll(() => countOpenMicrophones(page)).toBe(0)

  // The assistant responds to speech as well. The browser's fake microphone sends beeps.
  const main = page.getByRole('main')
  await main.getByRole('button', { name: 'Yavo', exact: true }).click()
  await expect(main).toContainText('Listening... Speak now')
  await main.getByRole('button', { name: 'Stop', exact: true }).click()
  // The earlier command was about the Kitchen, so this answer can't be mistaken for the old one.
  await expect(main).toContainText('I’ve turned on the lights in the Living Room.')

  // The response to an earlier command may arrive after the chat was cleared, so clear it until it
  // stays empty.
  const patience = { timeout: 5000 }
  // `toPass` repeats the whole block after a failure. Each step gets only five seconds, so that
  // one stuck click leads to another attempt instead of using up the time of the test.
  await expect(async () => {
    await page.getByRole('button', { name: 'Clear' }).click(patience)
    await page.getByRole('alertdialog').getByRole('button', { name: 'Clear' }).click(patience)
    await expect(main).toContainText('How can I help you?', patience)
  }).toPass()
})

test('the assistant’s small chat opens by keyboard, and Escape returns the focus to its button', async ({
  page,
  hub,
}) => {
  await signIn(page, hub)
  await page.goto('/devices')
  const button = page.getByRole('button', { name: 'Yavo' })
  await button.press('Enter')
  const field = page.getByPlaceholder('Type a message...')
  await expect(field).toBeFocused()
  // The replacement is made in the loaded page, before the button asks for the microphone.
  // Browsers reject with `NotAllowedError` when the user refuses, and the async function rejects
  // in the same way rather than throwing at once.
  await page.evaluate(() => {
    navigator.mediaDevices.getUserMedia = async () => {
      throw new DOMException('No', 'NotAllowedError')
    }
  })
  await page.getByRole('button', { name: 'Speak', exact: true }).click()
  await expect(page.getByRole('alert')).toContainText('Microphone permission denied')
  await field.press('Escape')
  await expect(field).toBeHidden()
  await expect(button).toBeFocused()
})

test('a picture is sent with its caption, also after errors, and a chat can be emptied', async ({
  page,
  hub,
}) => {
  await signIn(page, hub)
  await page.goto('/people')
  const main = page.getByRole('main')
  const rows = main.getByRole('listitem')
  await expect(rows.first()).toContainText('Save messages, files & links')
  await rows.first().getByRole('button').click()
  await expect(main).toContainText('Only you can see this')

  await rows.filter({ hasText: 'Milena Horvat' }).getByRole('button').click()
  const chat = main.getByRole('region', { name: 'Milena Horvat' })
  await expect(chat).toContainText('The blue vase')
  await chat.locator('input[type=file]').setInputFiles({
    name: 'vase.png',
    mimeType: 'image/png',
    buffer: pixel,
  })
  const field = chat.getByPlaceholder('Add a caption (optional)...')
  await field.fill('Can it be glued?')
  const attachments = 'POST /people/conversations/anna-with-milena/attachments'
  // There are three attempts with the same picture and caption: the first is refused with 413, the
  // second is lost, and the third succeeds. The file is chosen only once, so the page has to keep
  // it through both errors.
  hub.faults.fail(attachments, 413, { error: 'The file is too large' })
  await field.press('Enter')
  await expect(chat.getByRole('alert')).toHaveText('Not sent: The file is too large')
  await expect(chat).toContainText('vase.png')
  hub.faults.lose(attachments)
  await chat.getByRole('button', { name: 'Send' }).click()
  await expect(chat.getByRole('alert')).toContainText('Your message is still here')
  await chat.getByRole('button', { name: 'Send' }).click()
  await expect(field).toBeHidden()
  // Exactly one picture, although it was sent repeatedly.
  await expect(chat.getByRole('img', { name: 'vase.png' })).toHaveCount(1)
  await expect(chat.getByText('Can it be glued?')).toBeVisible()

  await chat.getByRole('button', { name: 'More options' }).click()
  await page.getByRole('menuitem', { name: 'Delete all messages' }).click()
  await page.getByRole('alertdialog').getByRole('button', { name: 'Delete all' }).click()
  await expect(chat.getByText('Can it be glued?')).toBeHidden()
})

test('a picture that the browser can’t show is offered as a file, and one that failed offline is loaded again', async ({
  page,
  hub,
}) => {
  await signIn(page, hub)
  await page.goto('/people')
  const main = page.getByRole('main')
  await main.getByRole('listitem').filter({ hasText: 'Milena' }).getByRole('button').click()
  const chat = main.getByRole('region', { name: 'Milena Horvat' })
  const send = async (name: string, mimeType: string, buffer: Buffer) => {
    await chat.locator('input[type=file]').setInputFiles({ name, mimeType, buffer })
    await expect(chat.getByRole('button', { name: 'Remove' })).toBeVisible()
    // A preview made in the browser has a `blob:` address. The PNG gets one, while the HEIC file,
    // which the browser can't show, gets none.
    await expect(chat.locator('img[src^="blob:"]')).toHaveCount(mimeType === 'image/heic' ? 0 : 1)
    await chat.getByRole('button', { name: 'Send' }).click()
  }
  // The text has 14 characters of one byte each, hence 14 B below.
  await send('vase.heic', 'image/heic', Buffer.from('unknown format'))
  const file = chat.getByRole('link', { name: 'vase.heic' })
  await expect(file).toContainText('14 B')
  await expect(file).toHaveAttribute('download', 'vase.heic')

  // Only one download is aborted. The route is added after the first file is on screen, so that
  // the failure falls to `vase.png`, which is then offered as a link. After the reconnect the page
  // has to load it again and show it as a picture.
  await page.route('**/people/files/*', (route) => route.abort(), { times: 1 })
  await send('vase.png', 'image/png', pixel)
  await expect(chat.getByRole('link', { name: 'vase.png' })).toContainText('70 B')
  hub.dropSockets()
  await expect(chat.getByRole('img', { name: 'vase.png' })).toBeVisible()
  // The HEIC file remains a link, because loading it again doesn't make it displayable.
  await expect(file).toContainText('14 B')
})

test('the same file can be sent twice, even if the chat fails to load at first', async ({
  page,
  hub,
}) => {
  const chatPath = '/people/conversations/anna-with-milena'
  const file = { name: 'vase.txt', mimeType: 'text/plain', buffer: Buffer.from('blue') }
  const main = page.getByRole('main')
  const chat = main.getByRole('region', { name: 'Milena Horvat' })
  const send = chat.getByRole('button', { name: 'Send' })
  async function attach() {
    await main.getByRole('listitem').filter({ hasText: 'Milena' }).getByRole('button').click()
    await chat.locator('input[type=file]').setInputFiles(file)
    await send.click()
  }
  await signIn(page, hub)
  await page.goto('/people')
  await attach()
  // The ordinary placeholder returns once the file has left the field. Reloading earlier could
  // interrupt the upload.
  await expect(chat.getByPlaceholder('Type a message...')).toBeVisible()

  // After the reload both the history and the first upload fail, so the file is waiting in a chat
  // that hasn't loaded properly.
  hub.faults.fail(`GET ${chatPath}/messages`, 500)
  hub.faults.fail(`POST ${chatPath}/attachments`, 503, { error: 'Not now' })
  await page.reload()
  await attach()
  // The filter is needed because the failed history may show an alert of its own.
  await expect(chat.getByRole('alert').filter({ hasText: 'Not now' })).toBeVisible()
  await send.click()
  await expect(chat.getByPlaceholder('Type a message...')).toBeVisible()
  // One upload before the reload, one refused with 503 and one repeated make three. The second
  // sending of the same file is thus not skipped as a duplicate.
  expect(hub.journal.of(`POST ${chatPath}/attachments`)).toHaveLength(3)
})

test('the messages of a group can be read', async ({ page, hub }) => {
  await signIn(page, hub, 'milena@home.example')
  await page.goto('/people')
  const main = page.getByRole('main')
  const group = main.getByRole('listitem').last()
  await expect(group).toContainText('3 participants')
  await group.getByRole('button', { name: 'House' }).click()
  await expect(main.getByRole('region', { name: 'House' })).toContainText(
    'The bins go out tonight.',
  )
})

test('a reply that is read at once isn’t unread after a reload', async ({ page, hub }) => {
  await signIn(page, hub)
  await page.goto('/people')
  const main = page.getByRole('main')
  await main.getByRole('listitem').filter({ hasText: 'Ana Maria' }).getByRole('button').click()
  const bubbles = main.getByRole('log').locator('small')
  await expect(bubbles).not.toHaveCount(0)
  // The number is taken before sending. With 3 bubbles, 5 are expected afterwards: the user's
  // message and the reply.
  const before = await bubbles.count()
  const field = main.getByPlaceholder('Type a message...')
  await field.fill('See you tonight')
  await field.press('Enter')
  await expect(main.getByText('See you tonight')).toBeVisible()
  await expect(bubbles).toHaveCount(before + 2)

  // The wait starts before the reload, or the response could be missed. The `$` excludes addresses
  // that continue with a chat's id and `/messages`.
  const list = page.waitForResponse(/\/people\/conversations$/)
  await page.reload()
  const conversations = (await (await list).json()) as { id: string; unreadCount: number }[]
  // If the chat were missing from the list, the result would be `undefined` and the check would
  // fail too.
  expect(conversations.find(({ id }) => id === 'anna-with-ana-maria')?.unreadCount).toBe(0)
})

test('an unsent message is kept when the phone closes the page', async ({ page, hub }) => {
  await signIn(page, hub)
  await page.goto('/people')
  const main = page.getByRole('main')
  const open = (name: string) =>
    main.getByRole('listitem').filter({ hasText: name }).getByRole('button').click()
  const field = main.getByPlaceholder('Type a message...')
  await open('Jonas')
  await field.fill('The key is under')
  // The page is reloaded right after typing, so the text must already have been stored by then.
  await page.reload()
  await open('Ana Maria')
  // A stored text belongs to its own chat and must not turn up in another.
  await expect(field).toHaveValue('')
  await open('Jonas')
  await expect(field).toHaveValue('The key is under')
  await field.press('Enter')
  await expect(main.getByRole('log')).toContainText('The key is under')
  await expect(field).toHaveValue('')
  await page.reload()
  await open('Jonas')
  await expect(main.getByRole('log')).toContainText('The key is under')
  // Sending must also delete the stored copy; otherwise the sent text would return to the field
  // after the reload.
  await expect(field).toHaveValue('')
})
