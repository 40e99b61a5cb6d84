import { onHubEvent } from '@/core/hubEvents'
import { fillDefaults } from '@/core/parseRecords'
import { copyOf, readBeforeSave, isSameValue, mergeOwnChanges } from '@/core/mergeOwnChanges'
import { sameSession } from '@/core/session'
import { useHubRecord } from '@/core/useHubRecord'
import { colorForMode, type ThemeColor } from '@/shell/themePalettes'
import { useActions } from '@/ui/useActions'
import {
  panelConfigDefaults,
  type PanelConfig,
  type PanelPage,
  type PanelStatus,
  type TouchPanel,
} from '../types'
import { usePanelsStore } from '../usePanelsStore'
import { mergeOwnPages } from './mergeOwnPages'
import { useStableIds } from './useStableIds'

/** The fields of a panel that the editor can change, in the format that the hub expects. */
export interface PanelSettings {
  name: string
  roomId: string | null
  config: Required<
    Pick<
      PanelConfig,
      | 'screensaverTimeout'
      | 'screensaverSource'
      | 'screensaverSlideInterval'
      | 'themeMode'
      | 'themeCustomHue'
    >
  > & { themeColor: ThemeColor }
}

/** Everything that the user can change in the editor. */
interface Form {
  settings: PanelSettings
  /** In the order in which they are shown. */
  pages: PanelPage[]
}

interface Draft extends Form {
  /** The panel as it was loaded. Only its name, device and status are kept up to date. */
  panel: TouchPanel
}

const bySortOrder = <T extends { sortOrder?: number }>(items: readonly T[] = []) =>
  items.toSorted((one, other) => (one.sortOrder ?? 0) - (other.sortOrder ?? 0))
const sortPages = (pages: readonly PanelPage[]) =>
  bySortOrder(pages).map((page) => ({ ...page, widgets: bySortOrder(page.widgets) }))

const withSortOrder = <T extends { sortOrder: number }>(items: readonly T[] = []) =>
  items.map((item, sortOrder) => ({ ...item, sortOrder }))

export function settingsOf({ name, roomId, config }: Partial<TouchPanel>): PanelSettings {
  const filledConfig = fillDefaults<PanelConfig>(
    config ?? {},
    panelConfigDefaults,
  ) as Required<PanelConfig>
  return {
    name: name ?? '',
    roomId: roomId ?? null,
    config: {
      screensaverTimeout: filledConfig.screensaverTimeout,
      screensaverSource: filledConfig.screensaverSource,
      screensaverSlideInterval: filledConfig.screensaverSlideInterval,
      themeMode: filledConfig.themeMode,
      themeColor: colorForMode(filledConfig.themeMode, filledConfig.themeColor),
      themeCustomHue: filledConfig.themeCustomHue,
    },
  }
}

/**
 * Returns an id for a new page or widget. When the page or widget is saved, the hub gives it
 * another id, but the editor goes on using this one, see `useStableIds`.
 */
export const newId = () => `new-${Date.now()}-${Math.random().toString(36).slice(2, 7)}`

/**
 * Loads a panel for the editor and saves the user's changes. Nothing is sent before `save`. If the
 * user changes something while a save is running, the response doesn't overwrite that change.
 */
export function usePanelDraft(panelId: string) {
  const store = usePanelsStore()
  const saving = useActions()
  const { hubIdOf, toEditorIds, toHubIds, clear: clearIds } = useStableIds()

  /**
   * The settings and pages as the hub had them after the last load or successful save. Fields of
   * the form that differ were changed by the user.
   */
  let savedForm: Form
  /**
   * The forms of all failed saves after the last successful one. The hub may have stored some of
   * their changes anyway.
   */
  let failedForms: Form[]
  /**
   * Earlier versions of the list of pages, as it was loaded or sent, the latest first.
   * `toEditorIds` compares new lists with them to recognise pages whose ids the hub has changed.
   */
  let knownPages: PanelPage[][]

  const formOf = ({ settings, pages }: Form) => copyOf({ settings, pages })
  function setSavedForm(form: Form) {
    savedForm = formOf(form)
    failedForms = []
    knownPages = [savedForm.pages]
  }

  const query = useHubRecord<Draft>({
    initial: { panel: { id: panelId, name: '' }, settings: settingsOf({}), pages: [] },
    async load() {
      const [panel, pages] = await Promise.all([
        store.loadPanel(panelId),
        store.loadPanelPages(panelId),
      ])
      const draft = { panel, settings: settingsOf(panel), pages: sortPages(pages) }
      clearIds()
      setSavedForm(draft)
      return draft
    },
  })

  const isChanged = () =>
    query.loaded &&
    [...failedForms, formOf(query.record)].some((form) => !isSameValue(form, savedForm))
  const isStored = (id: string) => !hubIdOf(id).startsWith('new-')

  onHubEvent<{ panelId: string; status: PanelStatus }>('touch:panel:status', (change) => {
    if (change.panelId === panelId) query.record.panel.status = change.status
  })

  /**
   * Merges the user's changes into the panel as the hub has it now. Fields that differ from
   * `savedForm` were changed in this editor. All other fields are taken from the hub, because
   * another user may have changed them.
   */
  async function mergeWithHub(editedForm: Form): Promise<Form> {
    const [panel, hubPages] = await Promise.all([
      readBeforeSave(() => store.loadPanel(panelId)),
      readBeforeSave(() => store.loadPanelPages(panelId)),
    ])
    if (hubPages) knownPages.unshift(toEditorIds(sortPages(hubPages), knownPages))
    const pages = mergeOwnPages(
      hubPages ? knownPages[0]! : savedForm.pages,
      savedForm.pages,
      editedForm.pages,
      failedForms.map((form) => form.pages),
    )
    const settings = mergeOwnChanges(
      panel ? settingsOf(panel) : savedForm.settings,
      savedForm.settings,
      editedForm.settings,
      failedForms.map((form) => form.settings),
    )
    return {
      settings: settingsOf(settings),
      pages: withSortOrder(
        pages.map((page) => ({ ...page, widgets: withSortOrder(page.widgets) })),
      ),
    }
  }

  async function savePages(pages: PanelPage[]) {
    const answer = await store.savePanelPages(panelId, toHubIds(pages))
    return toEditorIds(sortPages(answer), [pages], true)
  }

  async function send() {
    const isSame = sameSession()
    const sentForm = formOf(query.record)
    const { settings, pages } = await mergeWithHub(sentForm)
    failedForms.push(sentForm)
    knownPages.unshift(pages)
    const [settingsResult, pagesResult] = await Promise.allSettled([
      store.updatePanel(panelId, settings),
      savePages(pages),
    ])
    if (settingsResult.status === 'rejected') throw settingsResult.reason
    if (pagesResult.status === 'rejected') throw pagesResult.reason
    if (!isSame()) return

    setSavedForm({ settings, pages: pagesResult.value })
    const { record } = query
    record.settings = mergeOwnChanges(settings, sentForm.settings, record.settings)
    record.pages = mergeOwnPages(pagesResult.value, sentForm.pages, record.pages)
    record.panel.name = settings.name
  }

  let lastSave: Promise<unknown> = Promise.resolve()
  /**
   * Saves the form. If an earlier save is still running, this waits until it is finished, and then
   * sends the form as it is by then.
   */
  function save() {
    lastSave = lastSave.then(() => query.loaded && saving.run(send, 'Saved!'))
    return lastSave
  }

  return { query, saving, save, isChanged, isStored, hubIdOf, settled: () => lastSave }
}

export type PanelDraft = ReturnType<typeof usePanelDraft>
