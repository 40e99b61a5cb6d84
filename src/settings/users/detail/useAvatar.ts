import { apiPath } from '@/core/apiPath'
import { isCloudMode } from '@/core/runtimeConfig'
import { apiJson } from '@/core/transport'
import { useImageEditor } from '@/media/editor/useImageEditor'
import { confirmDialog } from '@/ui/confirmDialog'
import type { SettingsActions } from '../../frame/useSettingsActions'

const MAX_BYTES = 10 * 1024 * 1024

function refusalOf(picture: File): string | null {
  if (picture.size > MAX_BYTES) return 'Image file is too large (max 10MB)'
  return isCloudMode() ? 'Pictures can only be sent while you are at home' : null
}

/** A person's picture: sent as soon as it is chosen, or taken away. */
export function useAvatar(userId: string, { run, status }: SettingsActions) {
  const path = apiPath`/users/${userId}/image`

  /** Answers the new picture's address, or null when there is none. */
  async function upload(picture: File): Promise<string | null> {
    const refusal = refusalOf(picture)
    if (refusal) {
      status.show(refusal, 'bad', Infinity)
      return null
    }
    const edited = await useImageEditor().open(picture, {
      title: 'Edit User Avatar',
      aspectRatio: 1,
      maxOutputSize: { width: 512, height: 512 },
    })
    const body = new FormData()
    body.set('image', edited?.blob ?? picture, 'avatar.jpg')
    let address: string | null = null
    await run(async () => {
      const answer = await apiJson<{ imageUrl: string }>(path, { method: 'POST', body })
      address = answer.imageUrl
    }, 'Profile picture updated successfully')
    return address
  }

  async function remove(): Promise<boolean> {
    const title = 'Are you sure you want to remove your profile picture?'
    if (!(await confirmDialog({ title, confirmLabel: 'Remove', danger: true }))) return false
    return run(() => apiJson(path, { method: 'DELETE' }), 'Profile picture removed successfully')
  }

  return { upload, remove }
}
