/*
 * Drives alarms and notifications in a browser page against the test's own hub. The tests push
 * events through the hub's socket server, make chosen routes fail, and read the journal of
 * requests to see what the page asked for. A fault set without a number is spent by one request,
 * so the next try succeeds; one set with a high number lasts until the faults are cleared. An
 * event reaches only sockets that are already connected, so a test waits for the connection or the
 * panel's room before it emits.
 */
import { pairPanel } from '../scripts/browser'
import { expect, waitForSocket, signIn, test } from './hub'

const ring = { alarmId: 'school-days', label: 'Up', sound: 'bell', snoozeDuration: 10 }

test('an alarm covers every page until it is snoozed or dismissed', async ({ page, hub }) => {
  await signIn(page, hub)
  await page.goto('/devices?deviceId=living-ceiling')
  const beneath = page.getByRole('dialog')
  await expect(beneath).toBeVisible()
  // An alarm emitted before the page has its socket would be lost, and the test would wait for it
  // in vain.
  await waitForSocket(hub)
  const alarm = page.getByRole('alertdialog', { name: 'Up' })
  // The journal also counts requests that were answered with an error.
  const snoozes = () => hub.journal.of('PATCH /alarms/school-days/snooze').length

  hub.hub.emit('alarm:ring', ring)
  await expect(alarm).toBeVisible()
  await page.keyboard.press('Escape')
  // Browsers on phones close a modal dialog at the second Back, whatever the page does.
  await alarm.evaluate((dialog: HTMLDialogElement) => dialog.close())
  // The page has to open the dialog again after the browser closed it. `:modal` matches only after
  // `showModal()`, so a dialog that is merely visible and leaves the page beneath usable would
  // fail here.
  await expect.poll(() => alarm.evaluate((dialog) => dialog.matches(':modal'))).toBe(true)
  hub.faults.fail('PATCH /alarms/school-days/snooze', 500)
  await alarm.getByRole('button', { name: 'Snooze (10m)' }).click()
  await expect(alarm.getByRole('alert')).toHaveText('The alarm could not be snoozed')
  await alarm.getByRole('button', { name: 'Snooze (10m)' }).click()
  await expect(alarm).toBeHidden()
  // One snooze failed with 500 and one succeeded, which makes two requests.
  expect(snoozes()).toBe(2)

  hub.hub.emit('alarm:ring', ring)
  await alarm.getByRole('button', { name: 'Dismiss' }).click()
  await expect(alarm).toBeHidden()
  // Still two: dismissing must not send a snooze.
  expect(snoozes()).toBe(2)
  await expect(beneath).toBeVisible()
  await expect(beneath).toBeFocused()
})

test('notifications are marked as read and deleted one by one or all at once', async ({
  page,
  hub,
}) => {
  await signIn(page, hub)
  await page.goto('/devices')
  await page.getByRole('button', { name: 'Account', exact: true }).click()
  const entry = page.getByRole('link', { name: 'Notifications' }).locator('..')
  await expect(entry).toContainText('4')
  await entry.click()
  const cards = page.getByRole('article')
  await expect(cards).not.toHaveCount(0)
  // A notification that was deleted while the phone was asleep disappears after the page has
  // reconnected.
  const count = await page.evaluate(async () => {
    // The page's own code takes no part in this deletion, so its list can only shrink through what
    // it learns from the hub.
    const headers = { Authorization: `Bearer ${localStorage.getItem('accessToken')}` }
    const list = (await (await fetch('/api/notifications', { headers })).json()) as object[]
    // The last entry is deleted here because the steps below work on the first card. With five
    // entries, `count` becomes 4.
    const { notification_id: id } = list.at(-1) as { notification_id: string }
    await fetch(`/api/notifications/${id}`, { method: 'DELETE', headers })
    return list.length - 1
  })
  hub.dropSockets()
  await expect(cards).toHaveCount(count)

  await cards.first().getByRole('button', { name: 'Mark as Read' }).click()
  await expect(cards.first().getByRole('button', { name: 'Mark as Unread' })).toBeDisabled()
  await cards.first().getByRole('button', { name: 'Delete' }).click()
  await expect(cards).toHaveCount(count - 1)

  await page.getByRole('button', { name: 'Mark All as Read' }).click()
  await expect(page.getByRole('button', { name: 'Mark All as Read' })).toBeHidden()
  await page.getByRole('button', { name: 'Clear All' }).click()
  await page.getByRole('alertdialog').getByRole('button', { name: 'Cancel' }).click()
  await expect(cards).toHaveCount(count - 1)
  await page.getByRole('button', { name: 'Clear All' }).click()
  await page.getByRole('alertdialog').getByRole('button', { name: 'Delete' }).click()
  await expect(page.getByText('No notifications yet')).toBeVisible()
})

test('if notifications fail to load, the page doesn’t say that all are read', async ({
  page,
  hub,
}) => {
  await signIn(page, hub)
  // 99 failures outlast any retries of the page, so the error stays until `clear()`.
  hub.faults.fail('GET /notifications', 500, { error: 'The disk is full' }, 99)
  await page.goto('/notifications')
  await page.getByRole('tab', { name: /^Unread/ }).click()
  await expect(page.getByRole('tabpanel')).toContainText('The disk is full')
  await expect(page.getByText('All caught up')).toBeHidden()
  hub.faults.clear()
  await page.getByRole('button', { name: 'Try again' }).click()
  await expect(page.getByRole('article')).not.toHaveCount(0)

  // After a failed request the second try succeeds, and the error is gone.
  hub.faults.fail('PUT /notifications/read-all', 500, { error: 'The disk is full' })
  const readAll = page.getByRole('button', { name: 'Mark All as Read' })
  await readAll.click()
  // The first click must have reached the hub and used up the fault before the second click, which
  // then succeeds.
  await expect.poll(() => hub.journal.of('PUT /notifications/read-all').length).toBe(1)
  await readAll.click()
  await expect(page.getByText('All caught up')).toBeVisible()
})

test('a wall panel shows notifications, but requests no user’s list', async ({ page, hub }) => {
  await pairPanel(page)
  await page.goto('/panel')
  // The room exists only once the panel's socket has joined it.
  await expect.poll(() => hub.hub.io.sockets.adapter.rooms.has('panel:hall-panel')).toBe(true)
  const water = {
    notification_type: 'device_alert',
    level: 'critical',
    title: 'Water in the cellar',
  }
  hub.hub.emitTo('panel:hall-panel', 'notification', water)
  await expect(page.getByRole('heading', { name: 'Water in the cellar' })).toBeVisible()
  // `data-stays` prevents an automatic update from reloading the page and removing the warning.
  await expect(page.locator('[data-stays]')).toContainText('Water in the cellar')
  // Read last, when the notification is already on screen, because these checks don't wait.
  expect(hub.journal.of('GET /notifications')).toEqual([])
  expect(hub.journal.of('GET /notifications/unread-count')).toEqual([])
})
