import { reactive, toRefs } from 'vue'
import { latestWins } from '@/core/async'
import { onHubConnect } from '@/core/hubEvents'
import { onSessionEnd } from '@/core/session'
import { reasonOf, useSettingsActions, type SettingsActions } from './useSettingsActions'

interface Options<T> {
  /** What the form shows until the hub has answered. */
  initial: T
  /** Reads the hub's record and completes it. */
  load: () => Promise<T>
  save: (record: T) => Promise<unknown>
  /** Told when the hub has taken it. */
  saved?: () => string
}

/** A form's state, whatever record it holds. */
export interface SettingsFormState extends SettingsActions {
  loaded: boolean
  loading: boolean
  loadError: string
  /** Reads the record anew. What was typed is lost with it: for where that is meant. */
  reload(): Promise<void>
  /** Answers whether the hub has taken it. */
  submit(): Promise<boolean>
}

export interface SettingsForm<T extends object> extends SettingsFormState {
  /** The hub's record, as it is being edited. */
  record: T
}

/**
 * One record of the hub's settings. Nothing is saved before a load has answered: what was never
 * read must not be overwritten with what the form begins with.
 */
export function useSettingsForm<T extends object>({
  initial,
  load,
  save,
  saved,
}: Options<T>): SettingsForm<T> {
  const latest = latestWins()
  const untouched = () => ({
    record: structuredClone(initial),
    loaded: false,
    loading: false,
    loadError: '',
  })

  const actions = useSettingsActions()
  const form = reactive({
    ...toRefs(actions),
    ...untouched(),
    async reload() {
      const isLatest = latest()
      form.loading = true
      try {
        const record = await load()
        if (isLatest()) Object.assign(form, { record, loaded: true, loadError: '' })
      } catch (error) {
        if (!isLatest()) return
        form.loadError = reasonOf(error)
        console.error('[Settings] Failed to load:', error)
      } finally {
        if (isLatest()) form.loading = false
      }
    },
    async submit() {
      return form.loaded && actions.run(() => save(form.record), saved?.())
    },
  }) as SettingsForm<T>

  onHubConnect(() => {
    if (form.loadError && !form.loading) void form.reload()
  })
  // What is on the screen belongs to another person now, or to another hub.
  onSessionEnd(() => {
    latest.drop()
    Object.assign(form, untouched())
  })
  void form.reload()

  return form
}
