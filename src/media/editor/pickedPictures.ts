import { isCloudMode } from '@/core/runtimeConfig'
import { confirmDialog } from '@/ui/confirmDialog'
import { readBitmap, sizeOf } from './bitmap'
import type { EditedImage } from './useImageEditor'

const MANY_BYTES = 2 * 1024 ** 2
const MANY_PIXELS = 3000

export const pictureSize = async (picture: File) => sizeOf(await readBitmap(picture))

/** Whether a picked picture is better made smaller before it is sent. */
export async function isLarge(picture: File): Promise<boolean> {
  if (picture.size > MANY_BYTES) return true
  try {
    const { width, height } = await pictureSize(picture)
    return Math.max(width, height) > MANY_PIXELS
  } catch {
    return false
  }
}

/**
 * Asks whether a large picture is to be made smaller. Answers what `edit` makes of it, the picture as it
 * is, or nothing when it is withdrawn, which closing the question means.
 */
export async function lessened(
  picture: File,
  texts: { title: (size: string) => string; asItIs: string; withdraw?: string },
  edit: () => Promise<File>,
): Promise<File | undefined> {
  let isKept = false
  const wantsEditor = await confirmDialog({
    title: texts.title(`${(picture.size / 1024 ** 2).toFixed(1)} MB`),
    confirmLabel: 'Open editor',
    cancelLabel: texts.withdraw,
    furtherNo: { label: texts.asItIs, onSelect: () => (isKept = true) },
  })
  if (wantsEditor) return edit()
  return isKept ? picture : undefined
}

/** Why a picked file can't be cut to size, nor shown in the place of a picture that works. */
export const unreadable = (picture: File): Promise<string | null> =>
  readBitmap(picture).then(
    () => null,
    () => 'This file could not be read as a picture',
  )

export const withoutExtension = (name: string) => name.replace(/\.[^.]*$/, '')

/** What the editor made, as a file. */
export const editedFile = ({ blob, format }: EditedImage, name: string) =>
  new File([blob], `${name}.${format === 'png' ? 'png' : 'jpg'}`, { type: blob.type })

/** Why nothing can be sent now, told before anybody has spent time on a picture. */
export const sendingRefusal = () =>
  isCloudMode() ? 'Pictures can only be sent while you are at home' : null

/** Not text or links, which people drag over a page as well. */
export const areFiles = (items: DataTransferItemList) =>
  [...items].some(({ kind }) => kind === 'file')
