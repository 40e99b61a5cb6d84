import { ref } from 'vue'
import { overlaid, saveIntegration, type IntegrationRecord } from './integrations'

/** Saves what a tab's form knows of the configuration; a refusal leaves the form as it is. */
export function useConfigSave(
  integration: IntegrationRecord,
  emit: (event: 'update', told?: string) => void,
) {
  const saving = ref(false)
  const refusal = ref('')

  async function save(known: object) {
    if (saving.value) return
    saving.value = true
    refusal.value = ''
    try {
      await saveIntegration(integration.id, { config: overlaid(integration, known) })
      emit('update', 'Settings saved')
    } catch (error) {
      refusal.value = reasonOr(error, 'Failed to save')
    } finally {
      saving.value = false
    }
  }

  return { saving, refusal, save }
}

/** Why the hub refused, in its own words, or in ours where it has none. */
export const reasonOr = (error: unknown, fallback: string): string =>
  (error instanceof Error && error.message) || fallback
