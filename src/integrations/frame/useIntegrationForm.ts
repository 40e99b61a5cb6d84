import { computed, reactive, shallowRef, watch } from 'vue'
import { inTurn } from '@/core/async'
import { beginEdit } from '@/core/useRecordForm'
import { useActions } from '@/ui/useActions'
import {
  readIntegration,
  saveIntegration,
  type IntegrationChanges,
  type IntegrationRecord,
} from './integrations'

/** A save reads what the one before it has left, also that of a tab that was left meanwhile. */
const afterOthers = inTurn(1)

interface Options<F> {
  fill: (integration: IntegrationRecord) => F
  /** What the form knows of the configuration, if not its fields as they are. */
  config?: (form: F) => object
  /** What is sent, if not the stored configuration with what the form knows of it. */
  changes?: (form: F) => IntegrationChanges
}

/**
 * What somebody edits of an integration. A field that he hasn't touched follows the record, and is
 * saved as the hub holds it by then: a colleague may have changed it meanwhile.
 */
export function useIntegrationForm<F extends object>(
  integration: () => IntegrationRecord,
  { fill, config = (form) => form, changes }: Options<F>,
) {
  const form = reactive(fill(integration())) as F
  /** The fields as they were filled in. */
  const stored = shallowRef(fill(integration()))
  const edit = beginEdit(stored.value)

  watch(integration, (record) => {
    Object.assign(form, edit.follow(fill(record), { ...form }))
    stored.value = edit.begun
  })

  /** All but the field in which somebody is still typing, if it is named. */
  const save = (typing?: keyof F) =>
    afterOthers(async () => {
      let now = integration()
      const { id } = now
      const mine = { ...form }
      if (typing) mine[typing] = stored.value[typing]
      const read = async () => fill((now = await readIntegration(id)))
      await edit.save(mine, read, (merged) =>
        saveIntegration(id, changes?.(merged) ?? { config: { ...now.config, ...config(merged) } }),
      )
      stored.value = edit.begun
    })

  const actions = useActions()
  return {
    form,
    isEdited: computed(() => JSON.stringify(form) !== JSON.stringify(stored.value)),
    save,
    /** The same for a Save button, told by `SaveRow`. */
    submit: () =>
      actions.run(() => save(), { done: 'Settings saved', lead: '', failed: 'Failed to save' }),
    actions,
  }
}
