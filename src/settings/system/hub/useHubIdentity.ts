import { useI18n } from 'vue-i18n'
import { isCloudMode } from '@/core/runtimeConfig'
import { apiJson } from '@/core/transport'
import { useSettingsForm, type SettingsForm } from '../../frame/useSettingsForm'
import { readRecord } from '../../frame/useSettingsRecord'

export interface HubIdentity {
  name: string
  imageUrl: string
}

const DEFAULT_NAME = 'ZediRaro'
const MAX_BYTES = 10 * 1024 * 1024

const initial: HubIdentity = { name: DEFAULT_NAME, imageUrl: '' }

function refusalOf(image: File): string | null {
  if (image.size > MAX_BYTES) return 'Image file is too large (max 10MB)'
  // The relay carries text only, and the home's files are no business of the cloud service.
  return isCloudMode() ? 'Pictures can only be sent while you are at home' : null
}

/** The hub's name, which is saved, and its picture, which is sent as soon as it is chosen. */
export function useHubIdentity() {
  const { t } = useI18n()
  const form: SettingsForm<HubIdentity> = useSettingsForm({
    initial,
    async load() {
      const identity = await readRecord('/system/settings', initial)
      return { ...identity, name: identity.name || DEFAULT_NAME }
    },
    save: ({ name }) =>
      apiJson('/system/settings', { method: 'POST', body: JSON.stringify({ name }) }),
    saved: () => t('views.settingsSystem.settingsSaved'),
  })

  async function sendImage(image: File) {
    const refusal = refusalOf(image)
    if (refusal) return form.status.show(refusal, 'bad', Infinity)
    const body = new FormData()
    body.set('image', image)
    await form.run(async () => {
      const answer = await apiJson<{ imageUrl: string }>('/system/settings/image', {
        method: 'POST',
        body,
      })
      form.record.imageUrl = answer.imageUrl
    }, t('views.settingsSystem.imageUploaded'))
  }

  const removeImage = () =>
    form.run(async () => {
      await apiJson('/system/settings/image', { method: 'DELETE' })
      form.record.imageUrl = ''
    }, t('views.settingsSystem.imageRemoved'))

  return { form, sendImage, removeImage }
}
