/*
 * Joins two ways of saving in one form. The name waits for the form's submit, while the picture
 * functions send their own requests through the form's `run`, so both report in the same place.
 * After each successful change the system store is loaded again.
 */
import { useI18n } from 'vue-i18n'
import { apiJson, apiSend } from '@/core/transport'
import { readRecord } from '@/core/useHubRecord'
import { renewPicture } from '@/shell/pictures'
import { useSystemStore } from '@/shell/useSystemStore'
import { validatePicture } from '../../frame/validatePicture'
import { useSettingsForm, type SettingsForm } from '../../frame/useSettingsForm'

export interface HubIdentity {
  name: string
  imageUrl: string
}

const DEFAULT_NAME = 'ZediRaro'

const initial: HubIdentity = { name: DEFAULT_NAME, imageUrl: '' }

/**
 * The hub's name and picture. The name is saved with the form, while a picture is uploaded as soon
 * as it is chosen.
 */
export function useHubIdentity() {
  const { t } = useI18n()
  const form: SettingsForm<HubIdentity> = useSettingsForm({
    initial,
    async load() {
      const identity = await readRecord('/system/settings', initial)
      // An empty name from the hub is replaced, too, not only a missing one.
      return { ...identity, name: identity.name || DEFAULT_NAME }
    },
    // Only the name is sent, because the picture has its own requests.
    async save({ name }) {
      await apiSend('POST', '/system/settings', { name })
      reloadSystemStore()
    },
    successText: () => t('views.settingsSystem.settingsSaved'),
  })

  // Not awaited, so an action is done without waiting for the store.
  const reloadSystemStore = () => void useSystemStore().load()

  async function sendImage(image: File) {
    const refusal = await validatePicture(image)
    // A refused picture ends here, before any request is made.
    if (refusal) return form.status.show(refusal, 'bad', Infinity)
    const body = new FormData()
    body.set('image', image)
    await form.run(async () => {
      const answer = await apiJson<{ imageUrl: string }>('/system/settings/image', {
        method: 'POST',
        body,
      })
      // The form shows the new picture without loading the record again.
      form.record.imageUrl = answer.imageUrl
      renewPicture(answer.imageUrl)
      reloadSystemStore()
    }, t('views.settingsSystem.imageUploaded'))
  }

  const removeImage = () =>
    form.run(async () => {
      await apiSend('DELETE', '/system/settings/image')
      form.record.imageUrl = ''
      reloadSystemStore()
    }, t('views.settingsSystem.imageRemoved'))

  return { form, sendImage, removeImage }
}
