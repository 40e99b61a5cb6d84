/*
 * Uploads or removes one user's picture. Both functions ask first, through the editor or a dialog,
 * then send to the same path inside the caller's `run`, and call `renewUserPicture` only after the
 * hub has answered without an error.
 */
import type { Ref } from 'vue'
import { apiPath } from '@/core/apiPath'
import { apiJson, apiSend } from '@/core/transport'
import { saveWithRetry } from '@/media/editor/saveWithRetry'
import { useImageEditor } from '@/media/editor/useImageEditor'
import { confirmDialog } from '@/ui/confirmDialog'
import { renewUserPicture, userPictureUrl } from '@/shell/pictures'
import type { Actions } from '@/ui/useActions'
import { validatePicture } from '../../frame/validatePicture'

export interface AvatarTexts {
  title: string
  choose: string
  hint: string
  /** The label of the remove button. Without it, the picture can only be replaced. */
  remove?: string
  edit: string
  tooLarge?: string
  sent: string
}

export function useAvatar(userId: string, { run, status }: Actions, texts: Ref<AvatarTexts>) {
  const path = apiPath`/users/${userId}/image`

  /** Returns the address of the new picture, or null if it wasn't uploaded. */
  async function upload(picture: File): Promise<string | null> {
    // `texts` is a ref that is read on each call, so a change of language also reaches an upload
    // that starts later.
    const refusal = await validatePicture(picture, texts.value.tooLarge)
    if (refusal) {
      status.show(refusal, 'bad', Infinity)
      return null
    }
    const editedPicture = await useImageEditor().open(picture, {
      title: texts.value.edit,
      aspectRatio: 1,
      maxOutputSize: { width: 512, height: 512 },
    })
    const body = new FormData()
    // If the editor returns nothing, the chosen file is sent as it is, still under the name
    // `avatar.jpg`.
    body.set('image', editedPicture?.blob ?? picture, 'avatar.jpg')
    // Stays null if sending throws, because the assignment inside `run` is then never reached.
    let address: string | null = null
    const send = () => apiJson<{ imageUrl?: string } | null>(path, { method: 'POST', body })
    await run(async () => {
      const answer = await (editedPicture ? saveWithRetry(send) : send())
      renewUserPicture(userId)
      // The answer can be null or lack `imageUrl`, so fall back to the user's usual picture
      // address.
      address = answer?.imageUrl ?? userPictureUrl(userId)
    }, texts.value.sent)
    return address
  }

  async function remove(): Promise<boolean> {
    const title = 'Are you sure you want to remove your profile picture?'
    if (!(await confirmDialog({ title, confirmLabel: 'Remove', danger: true }))) return false
    return run(async () => {
      await apiSend('DELETE', path)
      renewUserPicture(userId)
    }, 'Profile picture removed successfully')
  }

  return { upload, remove }
}
