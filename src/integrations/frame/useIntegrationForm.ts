import { computed, reactive, shallowRef, watch } from 'vue'
import { limitConcurrency } from '@/core/async'
import { beginEdit } from '@/core/useRecordForm'
import { useActions } from '@/ui/useActions'
import {
  readIntegration,
  saveIntegration,
  type IntegrationChanges,
  type IntegrationRecord,
} from './integrations'

/**
 * Runs all saves one after another, even those of tabs that were closed meanwhile. Each save first
 * reads the record from the hub, which must already contain the changes of the save before.
 */
const oneSaveAtATime = limitConcurrency(1)

interface Options<F> {
  fill: (integration: IntegrationRecord) => F
  /**
   * Returns the part of the integration's `config` that the form edits. By default, these are all
   * fields of the form.
   */
  config?: (form: F) => object
  /**
   * Returns the changes to save. By default, the result of `config` is merged into the stored
   * `config`.
   */
  changes?: (form: F) => IntegrationChanges
}

/**
 * A form to edit an integration. Fields that the user hasn't changed follow the record. When the
 * form is saved, they get the hub's current values, because another user may have changed them.
 */
export function useIntegrationForm<F extends object>(
  integration: () => IntegrationRecord,
  { fill, config = (form) => form, changes }: Options<F>,
) {
  const form = reactive(fill(integration())) as F
  /** The values of the record, without the user's changes. */
  const stored = shallowRef(fill(integration()))
  const edit = beginEdit(stored.value)

  watch(integration, (record) => {
    Object.assign(form, edit.follow(fill(record), { ...form }))
    stored.value = edit.original
  })

  /**
   * Saves the form. `unfinishedField` is the name of a field in which the user is still typing. Its
   * half-typed value isn't saved.
   */
  const save = (unfinishedField?: keyof F) =>
    oneSaveAtATime(async () => {
      let latestRecord = integration()
      const { id } = latestRecord
      const values = { ...form }
      if (unfinishedField) values[unfinishedField] = stored.value[unfinishedField]
      const read = async () => fill((latestRecord = await readIntegration(id)))
      await edit.save(values, read, (merged) =>
        saveIntegration(
          id,
          changes?.(merged) ?? { config: { ...latestRecord.config, ...config(merged) } },
        ),
      )
      stored.value = edit.original
    })

  const actions = useActions()
  return {
    form,
    isEdited: computed(() => JSON.stringify(form) !== JSON.stringify(stored.value)),
    save,
    /** Saves the form when the user presses Save. `SaveRow` shows whether it has worked. */
    submit: () =>
      actions.run(() => save(), {
        done: 'Settings saved',
        errorPrefix: '',
        failed: 'Failed to save',
      }),
    actions,
  }
}
