import { computed, ref } from 'vue'
import { apiSend } from '@/core/transport'
import { useSettingsForm } from '@/settings/frame/useSettingsForm'
import { confirmDialog } from '@/ui/confirmDialog'
import { readStoredSettings } from '../storedSettings'
import { defaults, settingsErrors, type StreamingSettings } from './streamingSettings'

const path = '/settings/streaming'

/** The form of the streaming settings. Its numbers are validated when the user saves. */
export function useStreamingSettings() {
  const form = useSettingsForm<StreamingSettings>({
    initial: defaults,
    load: () => readStoredSettings(path, defaults),
    save: (settings) => apiSend('PUT', path, settings),
    successText: () => 'Settings saved successfully',
  })

  const wasSubmitted = ref(false)
  const fieldErrors = computed(() => (wasSubmitted.value ? settingsErrors(form.record) : {}))

  const { submit } = form
  form.submit = async () => {
    wasSubmitted.value = true
    if (Object.keys(fieldErrors.value).length === 0) return submit()
    form.status.show('Please correct the numbers marked above', 'bad', Infinity)
    return false
  }

  async function reset() {
    const title = 'Reset all streaming settings to defaults?'
    if (await confirmDialog({ title, confirmLabel: 'Reset' })) form.record = { ...defaults }
  }

  return { form, fieldErrors, reset }
}
