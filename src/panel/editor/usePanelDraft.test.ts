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
const stored = () => hub.home.panels.find(({ id }) => id === PANEL)!

let scope: ReturnType<typeof effectScope>
let draft: PanelDraft
beforeEach(async () => {
  await signIn()
  scope = effectScope()
  draft = scope.run(() => usePanelDraft(PANEL))!
  await vi.waitFor(() => expect(draft.read.loaded).toBe(true))
})
afterEach(() => scope.stop())

function addPage(name: string) {
  const id = newId()
  const page = { id, panelId: PANEL, name, sortOrder: 9, enabled: true, widgets: [] }
  draft.read.record.pages.push(page)
  return draft.read.record.pages.at(-1)!
}

const change = (id: string, changes: Partial<PanelPage>) =>
  Object.assign(
    draft.read.record.pages.find((page) => page.id === id)!,
    changes,
  )

test('changes made while a save is running are kept, and sent with the next save', async () => {
  const { record } = draft.read
  const page = addPage('New Page')
  const { id } = page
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
  expect([page.id, page.name, page.widgets.length]).toEqual([id, 'Evenings', 1])
  expect(draft.isStored(id)).toBe(true)

  await second
  const kept = stored().pages!.at(-1)!
  expect(kept).toMatchObject({ id: draft.hubIdOf(id), name: 'Evenings', sortOrder: 1 })
  expect(kept.widgets).toMatchObject([{ widgetType: 'time', pageId: kept.id }])
  expect(stored().name).toBe('Garden Panel')
  expect(draft.isChanged()).toBe(false)
})

test('the open page stays open when another page is moved to the first place', () => {
  const { record } = draft.read
  const { tab, orderPages } = scope.run(() => usePanelPages(draft, PANEL))!
  const open = tab.value
  const { id } = addPage('Guests')
  orderPages([id, open])
  expect(record.pages.map((page) => page.id)).toEqual([id, open])
  expect(tab.value).toBe(open)
})

test('if only the settings are refused, an error is shown, and the next save doesn’t add the pages twice', async () => {
  const page = addPage('Guests')
  hub.faults.fail(`PUT /touch-panels/${PANEL}`, 409, { error: 'The name is taken' })
  await draft.save()
  expect(draft.saving.status.text).toContain('The name is taken')
  expect(draft.isChanged()).toBe(true)
  const { id } = stored().pages!.at(-1)!
  await draft.save()
  expect(draft.hubIdOf(page.id)).toBe(id)
  expect(stored().pages!.filter(({ name }) => name === 'Guests')).toMatchObject([{ id }])
  expect(draft.isChanged()).toBe(false)
})

test.each([
  ['', false],
  [' that gives new ids at each save', true],
])('after failed saves, a hub%s has exactly what the editor shows', async (_, renews) => {
  const names = (pages: readonly PanelPage[]) => pages.map(({ name }) => name)
  const shown = () => draft.read.record.pages
  const page = { panelId: PANEL, enabled: true, widgets: [] }
  const theirs = { ...page, id: 'rain', name: 'Rain', sortOrder: 1 }
  stored().pages = [{ ...page, id: 'sun', name: 'Sun', sortOrder: 0 }, theirs]
  await draft.read.reload()
  hub.faults.renewIds = renews

  const [first] = shown()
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
  hub.faults.lose(PAGES)
  await draft.save()
  expect(names(stored().pages!)).toEqual(['Sun', 'Rain', 'Guests', 'Guests'])

  // Move the first new page to the front, delete the second one, and show the hidden page again.
  const [guests] = shown().splice(-2)
  shown().unshift(guests!)
  change(first!.id, { enabled: true })
  stored().pages!.push({ ...theirs, id: 'snow', name: 'Snow', sortOrder: 9 })
  hub.faults.fail(`PUT /touch-panels/${PANEL}`, 409, { error: 'The name is taken' })
  await draft.save()
  change(id, { widgets: [{ ...widget, col: 2 }] })
  stored().pages = stored().pages!.filter(({ name }) => name !== 'Rain')
  await draft.save()

  expect(draft.saving.status.text).toBe('Saved!')
  expect(draft.isChanged()).toBe(false)
  for (const pages of [shown(), stored().pages!]) {
    expect(names(pages)).toEqual(['Guests', 'Sun', 'Snow'])
    expect(pages).toMatchObject([{ widgets: [{ col: 2 }] }, { enabled: true }, {}])
  }
  expect(shown()[0]).toMatchObject({ id, widgets: [{ id: widget.id }] })
})

test('pages and settings that another user has changed meanwhile are kept by every save', async () => {
  const { record } = draft.read
  const own = addPage('Mine')
  await draft.save()
  const [terrace] = stored().pages!
  const theirs = { ...terrace!, id: 'theirs', name: 'Theirs', sortOrder: 0 }
  Object.assign(terrace!, { name: 'Outside', sortOrder: 1 })
  stored().pages!.unshift(theirs)
  stored().roomId = 'studio'

  record.settings.name = 'Evening Panel'
  change(own.id, { name: 'Changed' })
  for (const icon of ['star', 'home']) {
    change(own.id, { icon })
    await draft.save()
    const { pages, name, roomId } = stored()
    expect([name, roomId]).toEqual(['Evening Panel', 'studio'])
    expect(pages!.slice(0, 2).map((page) => page.name)).toEqual(['Theirs', 'Outside'])
    expect(pages!.at(-1)).toMatchObject({ id: draft.hubIdOf(own.id), name: 'Changed', icon })
  }

  // A page that the other user removes is gone, unless it was changed here.
  const { length } = stored().pages!
  stored().pages = stored().pages!.filter(({ name }) => name === 'Theirs')
  change(own.id, { name: 'Still wanted' })
  await draft.save()
  expect(length).toBeGreaterThan(2)
  expect(stored().pages!.map(({ name }) => name)).toEqual(['Theirs', 'Still wanted'])
})

test('settings that the editor doesn’t show are kept, and a colour for the dark theme isn’t used in the light one', async () => {
  stored().config = {
    brightnessIdle: 3,
    screensaverTimeout: 0,
    themeMode: 'light',
    themeColor: 'black',
  }
  await draft.read.reload()
  expect(draft.read.record.settings.config).toEqual({
    screensaverTimeout: 0,
    screensaverSource: 'clock',
    screensaverSlideInterval: 15,
    themeMode: 'light',
    themeColor: 'default',
    themeCustomHue: 200,
  })
  await draft.save()
  expect(stored().config).toMatchObject({ brightnessIdle: 3, themeColor: 'default' })
})
