import { reactive, toRefs } from 'vue'
import type { Merge } from '@/core/mergeOwnChanges'
import type { HubReadState } from '@/core/useHubRecord'
import { useRecordForm } from '@/core/useRecordForm'
import type { StatusLine } from '@/ui/useStatusLine'
import { useActions, type Actions } from '@/ui/useActions'

interface Options<T> {
  /** The values to show until the record has loaded. */
  initial: T
  /**
   * Loads the record and adds missing fields. It is called when the form opens, and before each
   * save.
   */
  load: () => Promise<T>
  /**
   * Saves the record. It contains the user's changes, and in all other fields the hub's current
   * values.
   */
  save: (record: T) => Promise<unknown>
  /** Returns the message to show after a successful save. */
  successText?: () => string
  /** Where to show messages, if not in the section's own line. */
  status?: StatusLine
  merge?: Merge<T>
}

/** The state of a form, for components that don't need its record. */
export interface SettingsFormState extends Actions, HubReadState {
  /** Saves the form. Returns true if that was successful. */
  submit(): Promise<boolean>
}

export interface SettingsForm<T extends object> extends SettingsFormState {
  /** The record with the user's changes. */
  record: T
}

/**
 * Loads a settings record, and saves what the user changes. It can't be saved before it has loaded,
 * because that would overwrite the hub's settings with the initial values.
 */
export function useSettingsForm<T extends object>({
  initial,
  load,
  save,
  successText,
  status,
  merge,
}: Options<T>): SettingsForm<T> {
  const actions = useActions(status)
  const recordForm = useRecordForm<T, T>({ initial, read: load, merge })
  // The save may change the language, so the message is translated only when it is shown.
  const texts = {
    get done() {
      return successText?.()
    },
  }

  const form = reactive({
    ...toRefs(actions),
    ...toRefs(recordForm),
    async submit() {
      return form.loaded && actions.run(() => recordForm.save((record) => save(record)), texts)
    },
  }) as SettingsForm<T>
  return form
}
