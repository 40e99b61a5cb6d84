import { computed, reactive, shallowRef, watch } from 'vue'
import { inTurn } from '@/core/async'
import { heldNow, withOwnChanges } from '@/core/ownChanges'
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

  watch(integration, (record) => {
    const now = fill(record)
    Object.assign(form, withOwnChanges(now, stored.value, { ...form }))
    stored.value = now
  })

  /** All but the field in which somebody is still typing, if it is named. */
  const save = (typing?: keyof F) =>
    afterOthers(async () => {
      const known = integration()
      const { id } = known
      const [before, mine] = [stored.value, { ...form }]
      if (typing) mine[typing] = before[typing]
      const now = (await heldNow(() => readIntegration(id))) ?? known
      const merged = withOwnChanges(fill(now), before, mine)
      await saveIntegration(
        id,
        changes?.(merged) ?? { config: { ...now.config, ...config(merged) } },
      )
      stored.value = withOwnChanges(stored.value, before, mine)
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
