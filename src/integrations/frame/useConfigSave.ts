import { ref } from 'vue'
import { reasonOf } from '@/ui/useActions'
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
      refusal.value = reasonOf(error, 'Failed to save')
    } finally {
      saving.value = false
    }
  }

  return { saving, refusal, save }
}
