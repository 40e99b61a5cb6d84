import { reactive, toRefs } from 'vue'
import type { Merge } from '@/core/ownChanges'
import type { HubReadState } from '@/core/useHubRecord'
import { useRecordForm } from '@/core/useRecordForm'
import type { StatusLine } from '@/ui/useStatusLine'
import { useActions, type Actions } from '@/ui/useActions'

interface Options<T> {
  /** What the form shows until the hub has answered. */
  initial: T
  /** Reads the hub's record and completes it: when the form opens, and before each save. */
  load: () => Promise<T>
  /** Is handed what was changed here, and in every other field what the hub holds now. */
  save: (record: T) => Promise<unknown>
  /** Told when the hub has taken it. */
  saved?: () => string
  /** Where it is told, if not in the section's own line. */
  status?: StatusLine
  merge?: Merge<T>
}

/** A form's state, whatever record it holds. */
export interface SettingsFormState extends Actions, HubReadState {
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
  status,
  merge,
}: Options<T>): SettingsForm<T> {
  const actions = useActions(status)
  const read = useRecordForm<T, T>({ initial, read: load, merge })

  const form = reactive({
    ...toRefs(actions),
    ...toRefs(read),
    async submit() {
      return form.loaded && actions.run(() => read.save((record) => save(record)), saved?.())
    },
  }) as SettingsForm<T>
  return form
}
