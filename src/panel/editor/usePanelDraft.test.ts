// @vitest-environment node
import { effectScope } from 'vue'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { hub, runHub, signIn } from '../../../tests/storeHub'
import type { PanelPage } from '../types'
import { usePanelPages } from './usePanelPages'
import { newId, usePanelDraft, type PanelDraft } from './usePanelDraft'

runHub()

const PANEL = 'terrace-panel'
const PAGES = `PUT /touch-panels/${PANEL}/pages`
const storedPanel = () => hub.home.panels.find(({ id }) => id === PANEL)!

let scope: ReturnType<typeof effectScope>
let draft: PanelDraft
beforeEach(async () => {
  await signIn()
  scope = effectScope()
  // The scope takes the place of a component: effects that the draft creates are collected in it
  // and end with `scope.stop()`, so they don't run on into the next test.
  draft = scope.run(() => usePanelDraft(PANEL))!
  await vi.waitFor(() => expect(draft.query.loaded).toBe(true))
})
afterEach(() => scope.stop())

function addPage(name: string) {
  const id = newId()
  const page = { id, panelId: PANEL, name, sortOrder: 9, enabled: true, widgets: [] }
  draft.query.record.pages.push(page)
  // The page is read back from the list instead of returning `page`. A reactive array hands out a
  // proxy, and Vue wouldn't notice changes made to the plain object.
  return draft.query.record.pages.at(-1)!
}

const change = (id: string, changes: Partial<PanelPage>) =>
  Object.assign(
    draft.query.record.pages.find((page) => page.id === id)!,
    changes,
  )

test('changes made while a save is running are kept, and sent with the next save', async () => {
  const { record } = draft.query
  const page = addPage('New Page')
  const { id } = page
  // The hub holds the request back until `release()` is called, so everything that is changed once
  // `saving.busy` is true falls into the running save.
  const release = hub.faults.hold(PAGES)
  const first = draft.save()
  await vi.waitFor(() => expect(draft.saving.busy).toBe(true))
  page.name = 'Evenings'
  page.widgets = [{ id: newId(), pageId: id, widgetType: 'time', col: 1, row: 1, sortOrder: 0 }]
  record.settings.name = 'Garden Panel'
  const second = draft.save()
  expect(hub.journal.of(PAGES)).toHaveLength(0)
  release()
  await first
  // The first save was started with an empty "New Page". Its response must neither undo the newer
  // name and widget nor change the id that the editor uses.
  expect([page.id, page.name, page.widgets.length]).toEqual([id, 'Evenings', 1])
  expect(draft.isStored(id)).toBe(true)

  await second
  const storedPage = storedPanel().pages!.at(-1)!
  // `addPage` has set a `sortOrder` of 9, but what is stored is the position: 1 for the second of
  // two pages. The widget was made with the editor's page id and must now carry the hub's.
  expect(storedPage).toMatchObject({ id: draft.hubIdOf(id), name: 'Evenings', sortOrder: 1 })
  expect(storedPage.widgets).toMatchObject([{ widgetType: 'time', pageId: storedPage.id }])
  expect(storedPanel().name).toBe('Garden Panel')
  expect(draft.isChanged()).toBe(false)
})

test('the open page stays open when another page is moved to the first place', () => {
  const { record } = draft.query
  const { tab, orderPages } = scope.run(() => usePanelPages(draft, PANEL))!
  const openId = tab.value
  const { id } = addPage('Guests')
  // The open page was first, and now "Guests" is. If the tab were remembered by its position,
  // another page would open here.
  orderPages([id, openId])
  expect(record.pages.map((page) => page.id)).toEqual([id, openId])
  expect(tab.value).toBe(openId)
})

test('if only the settings are refused, an error is shown, and the next save doesn’t add the pages twice', async () => {
  const page = addPage('Guests')
  hub.faults.fail(`PUT /touch-panels/${PANEL}`, 409, { error: 'The name is taken' })
  await draft.save()
  expect(draft.saving.status.text).toContain('The name is taken')
  expect(draft.isChanged()).toBe(true)
  // The pages were stored although the save as a whole failed. The editor has to connect its new
  // page with this id, or the next save would add "Guests" a second time.
  const { id } = storedPanel().pages!.at(-1)!
  await draft.save()
  expect(draft.hubIdOf(page.id)).toBe(id)
  expect(storedPanel().pages!.filter(({ name }) => name === 'Guests')).toMatchObject([{ id }])
  expect(draft.isChanged()).toBe(false)
})

test.each([
  ['', false],
  [' that gives new ids at each save', true],
])('after failed saves, a hub%s has exactly what the editor shows', async (_, givesNewIds) => {
  const names = (pages: readonly PanelPage[]) => pages.map(({ name }) => name)
  const editorPages = () => draft.query.record.pages
  const page = { panelId: PANEL, enabled: true, widgets: [] }
  const otherUsersPage = { ...page, id: 'rain', name: 'Rain', sortOrder: 1 }
  storedPanel().pages = [{ ...page, id: 'sun', name: 'Sun', sortOrder: 0 }, otherUsersPage]
  await draft.query.reload()
  hub.faults.renewIds = givesNewIds

  const [first] = editorPages()
  const { id } = addPage('Guests')
  const widget = {
    id: newId(),
    pageId: id,
    widgetType: 'time',
    col: 1,
    row: 1,
    sortOrder: 0,
  } as const
  addPage('Guests')
  change(id, { widgets: [widget] })
  change(first!.id, { enabled: false })
  // The hub stores the pages, as the check below shows, yet the save counts as failed. The next
  // save must recognise both "Guests" pages instead of adding them again, though they have the
  // same name and only one has a widget.
  hub.faults.lose(PAGES)
  await draft.save()
  expect(names(storedPanel().pages!)).toEqual(['Sun', 'Rain', 'Guests', 'Guests'])

  // Move the first new page to the front, delete the second one, and show the hidden page again.
  const [guests] = editorPages().splice(-2)
  // `splice` has taken out both "Guests" pages. Only the one with the widget is put back, which
  // deletes the other.
  editorPages().unshift(guests!)
  change(first!.id, { enabled: true })
  storedPanel().pages!.push({ ...otherUsersPage, id: 'snow', name: 'Snow', sortOrder: 9 })
  hub.faults.fail(`PUT /touch-panels/${PANEL}`, 409, { error: 'The name is taken' })
  await draft.save()
  change(id, { widgets: [{ ...widget, col: 2 }] })
  // "Rain" was never changed in this editor, so its removal by another user has to take effect
  // here, too. "Snow", which was added on the hub, has to appear.
  storedPanel().pages = storedPanel().pages!.filter(({ name }) => name !== 'Rain')
  await draft.save()

  expect(draft.saving.status.text).toBe('Saved!')
  expect(draft.isChanged()).toBe(false)
  for (const pages of [editorPages(), storedPanel().pages!]) {
    expect(names(pages)).toEqual(['Guests', 'Sun', 'Snow'])
    expect(pages).toMatchObject([{ widgets: [{ col: 2 }] }, { enabled: true }, {}])
  }
  expect(editorPages()[0]).toMatchObject({ id, widgets: [{ id: widget.id }] })
})

test('pages and settings that another user has changed meanwhile are kept by every save', async () => {
  const { record } = draft.query
  const ownPage = addPage('Mine')
  await draft.save()
  const [terrace] = storedPanel().pages!
  const otherUsersPage = { ...terrace!, id: 'theirs', name: 'Theirs', sortOrder: 0 }
  Object.assign(terrace!, { name: 'Outside', sortOrder: 1 })
  storedPanel().pages!.unshift(otherUsersPage)
  storedPanel().roomId = 'studio'

  record.settings.name = 'Evening Panel'
  change(ownPage.id, { name: 'Changed' })
  // Two saves are needed to show that the second one, which starts from the result of the first,
  // keeps the other user's changes as well. The icon differs each time, so that both have
  // something to store.
  for (const icon of ['star', 'home']) {
    change(ownPage.id, { icon })
    await draft.save()
    const { pages, name, roomId } = storedPanel()
    expect([name, roomId]).toEqual(['Evening Panel', 'studio'])
    expect(pages!.slice(0, 2).map((page) => page.name)).toEqual(['Theirs', 'Outside'])
    expect(pages!.at(-1)).toMatchObject({ id: draft.hubIdOf(ownPage.id), name: 'Changed', icon })
  }

  // The other user now deletes all pages but "Theirs". A deleted page that was changed in this
  // editor is added again, all others stay deleted.
  const { length } = storedPanel().pages!
  storedPanel().pages = storedPanel().pages!.filter(({ name }) => name === 'Theirs')
  change(ownPage.id, { name: 'Still wanted' })
  await draft.save()
  // Besides "Theirs" and the page changed here, the hub must have had at least one more. Otherwise
  // the last check couldn't show that an unchanged page stays deleted.
  expect(length).toBeGreaterThan(2)
  expect(storedPanel().pages!.map(({ name }) => name)).toEqual(['Theirs', 'Still wanted'])
})

test('settings that the editor doesn’t show are kept, and a colour for the dark theme isn’t used in the light one', async () => {
  // The timeout of 0 is a real value and must not give way to a default, while fields that are
  // missing here are filled in. `brightnessIdle` doesn't appear among the editor's settings, but
  // has to survive the save.
  storedPanel().config = {
    brightnessIdle: 3,
    screensaverTimeout: 0,
    themeMode: 'light',
    themeColor: 'black',
  }
  await draft.query.reload()
  expect(draft.query.record.settings.config).toEqual({
    screensaverTimeout: 0,
    screensaverSource: 'clock',
    screensaverSlideInterval: 15,
    themeMode: 'light',
    themeColor: 'default',
    themeCustomHue: 200,
  })
  await draft.save()
  expect(storedPanel().config).toMatchObject({ brightnessIdle: 3, themeColor: 'default' })
})
