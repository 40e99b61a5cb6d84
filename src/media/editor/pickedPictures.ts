import { isCloudMode } from '@/core/runtimeConfig'
import { confirmDialog } from '@/ui/confirmDialog'
import { readBitmap, sizeOf } from './bitmap'
import type { EditedImage } from './useImageEditor'

const LARGE_BYTES = 2 * 1024 ** 2
const LARGE_PIXELS = 3000

export const pictureSize = async (picture: File) => sizeOf(await readBitmap(picture))

/**
 * True if a picked picture is so large that the user should be asked to make it smaller before the
 * upload.
 */
export async function isLarge(picture: File): Promise<boolean> {
  if (picture.size > LARGE_BYTES) return true
  try {
    const { width, height } = await pictureSize(picture)
    return Math.max(width, height) > LARGE_PIXELS
  } catch {
    return false
  }
}

/**
 * Asks the user if a large picture should be made smaller. Returns the result of `edit`, the
 * unchanged picture, or undefined if the user closes the dialog.
 */
export async function askToShrink(
  picture: File,
  texts: { title: (size: string) => string; keepLabel: string; cancelLabel?: string },
  edit: () => Promise<File>,
): Promise<File | undefined> {
  let isKept = false
  const wantsEditor = await confirmDialog({
    title: texts.title(`${(picture.size / 1024 ** 2).toFixed(1)} MB`),
    confirmLabel: 'Open editor',
    cancelLabel: texts.cancelLabel,
    extraButton: { label: texts.keepLabel, onSelect: () => (isKept = true) },
  })
  if (wantsEditor) return edit()
  return isKept ? picture : undefined
}

/**
 * Returns a text for the user if the browser can't read the file as a picture. Such a file can't be
 * edited, and must not replace a picture that works.
 */
export const pictureFileError = (picture: File): Promise<string | null> =>
  readBitmap(picture).then(
    () => null,
    () => 'This file could not be read as a picture',
  )

export const withoutExtension = (name: string) => name.replace(/\.[^.]*$/, '')

export const editedFile = ({ blob, format }: EditedImage, name: string) =>
  new File([blob], `${name}.${format === 'png' ? 'png' : 'jpg'}`, { type: blob.type })

/**
 * Returns why pictures can't be uploaded now, or null. Check it before the user starts to edit, so
 * that their work isn't lost.
 */
export const uploadBlockedText = () =>
  isCloudMode() ? 'Pictures can only be sent while you are at home' : null

/** True if files are dragged over the page, and not text or links. */
export const containsFiles = (items: DataTransferItemList) =>
  [...items].some(({ kind }) => kind === 'file')
