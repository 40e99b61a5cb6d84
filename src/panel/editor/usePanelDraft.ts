import { reactive } from 'vue'
import { onHubEvent } from '@/core/hubEvents'
import { withDefaults } from '@/core/hubList'
import { heldNow, withOwnChanges, withOwnItems } from '@/core/ownChanges'
import { useHubRecord } from '@/core/useHubRecord'
import { offeredColor, type ThemeColor } from '@/shell/themePalettes'
import { useActions } from '@/ui/useActions'
import {
  panelConfigDefaults,
  type PanelConfig,
  type PanelPage,
  type PanelStatus,
  type TouchPanel,
} from '../types'
import { usePanelsStore } from '../usePanelsStore'

/** What the editor changes of a panel itself, as the hub takes it. */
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

interface Draft {
  /** As it was read; only its device and status are kept current. */
  panel: TouchPanel
  settings: PanelSettings
  /** In their order. */
  pages: PanelPage[]
}

const inOrder = <T extends { sortOrder?: number }>(items: readonly T[]) =>
  items.toSorted((one, other) => (one.sortOrder ?? 0) - (other.sortOrder ?? 0))

export function settingsOf({ name, roomId, config }: Partial<TouchPanel>): PanelSettings {
  const read = withDefaults<PanelConfig>(config ?? {}, panelConfigDefaults) as Required<PanelConfig>
  return {
    name: name ?? '',
    roomId: roomId ?? null,
    config: {
      screensaverTimeout: read.screensaverTimeout,
      screensaverSource: read.screensaverSource,
      screensaverSlideInterval: read.screensaverSlideInterval,
      themeMode: read.themeMode,
      themeColor: offeredColor(read.themeMode, read.themeColor),
      themeCustomHue: read.themeCustomHue,
    },
  }
}

/** Pages and widgets made here bear such an id until the hub has stored them. */
export const newId = () => `new-${Date.now()}-${Math.random().toString(36).slice(2, 7)}`

/**
 * One panel while somebody arranges it. Nothing reaches the hub before `save`, and nothing that is
 * typed while a save runs is lost to its answer.
 */
export function usePanelDraft(panelId: string) {
  const store = usePanelsStore()
  const saving = useActions()
  /** What was last read, or sent from here. */
  let kept = ''

  const read = useHubRecord<Draft>({
    initial: { panel: { id: panelId, name: '' }, settings: settingsOf({}), pages: [] },
    async load() {
      const [panel, pages] = await Promise.all([
        store.loadPanel(panelId),
        store.loadPanelPages(panelId),
      ])
      const draft = { panel, settings: settingsOf(panel), pages: inOrder(pages) }
      kept = edited(draft)
      return draft
    },
  })

  const edited = ({ settings, pages }: Draft) => JSON.stringify({ settings, pages })
  const isChanged = () => read.loaded && edited(read.record) !== kept

  onHubEvent<{ panelId: string; status: PanelStatus }>('touch:panel:status', (change) => {
    if (change.panelId === panelId) read.record.panel.status = change.status
  })

  /**
   * What was made here goes on under the id that it was given here, so that nothing on the screen
   * starts anew under somebody's hands. The hub knows it by these.
   */
  const hubIds = reactive(new Map<string, string>())
  const hubIdOf = (id: string) => hubIds.get(id) ?? id
  const isStored = (id: string) => !hubIdOf(id).startsWith('new-')

  /** The hub answers with what it was sent, in that order. */
  function learnIds(own: readonly PanelPage[], sent: readonly PanelPage[], answer: PanelPage[]) {
    const given = new Map<string, string>()
    const compare = (items: readonly { id: string }[], stored: readonly { id: string }[]) => {
      if (items.length !== stored.length) return
      items.forEach(({ id }, index) => given.set(id, stored[index]!.id))
    }
    const stored = inOrder(answer)
    compare(sent, stored)
    sent.forEach(({ widgets = [] }, index) =>
      compare(widgets, inOrder(stored[index]?.widgets ?? [])),
    )
    for (const { id } of own.flatMap((page) => [page, ...(page.widgets ?? [])])) {
      hubIds.set(id, given.get(hubIdOf(id)) ?? hubIdOf(id))
    }
  }

  const withHubIds = (pages: readonly PanelPage[]) =>
    pages.map((page) => ({
      ...page,
      id: hubIdOf(page.id),
      widgets: page.widgets?.map((widget) => ({
        ...widget,
        id: hubIdOf(widget.id),
        pageId: hubIdOf(page.id),
      })),
    }))

  /** A colleague may have changed the panel since: what differs from `kept` was changed here. */
  async function merged({ settings, pages }: Draft) {
    const before = JSON.parse(kept) as Draft
    const [panel, held] = await Promise.all([
      heldNow(() => store.loadPanel(panelId)),
      heldNow(() => store.loadPanelPages(panelId)),
    ])
    const begun = withHubIds(before.pages)
    const list = withOwnItems(held ? inOrder(held) : begun, begun, withHubIds(pages))
    const now = panel ? settingsOf(panel) : before.settings
    return {
      settings: settingsOf(withOwnChanges(now, before.settings, settings)),
      pages: list.map((page, sortOrder) => ({
        ...page,
        sortOrder,
        widgets: page.widgets?.map((widget, place) => ({ ...widget, sortOrder: place })),
      })),
    }
  }

  async function send() {
    const sent = edited(read.record)
    const own = JSON.parse(sent) as Draft
    const { settings, pages } = await merged(own)
    const [about, list] = await Promise.allSettled([
      store.updatePanel(panelId, settings),
      store.savePanelPages(panelId, pages),
    ])
    if (list.status === 'fulfilled') learnIds(own.pages, pages, list.value)
    for (const answer of [about, list]) if (answer.status === 'rejected') throw answer.reason
    read.record.panel.name = settings.name
    kept = sent
  }

  let lastSave: Promise<unknown> = Promise.resolve()
  /** Each waits for the one before it, and sends what there is by then. */
  function save() {
    lastSave = lastSave.then(() => read.loaded && saving.run(send, 'Saved!'))
    return lastSave
  }

  return { read, saving, save, isChanged, isStored, hubIdOf, settled: () => lastSave }
}

export type PanelDraft = ReturnType<typeof usePanelDraft>
