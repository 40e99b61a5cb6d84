import { isNativeApp, nativePlugin } from '@/core/shells'
import { translate } from '@/locales'
import { reasonOf } from '@/ui/useActions'
import { useToast } from './useToast'

/**
 * The phone app gets a file in parts of this many bytes. A whole backup at once would use up the
 * phone's memory.
 */
const CHUNK_BYTES = 3 * 1024 ** 2
const TOAST_MS = 10_000

/**
 * Saves a file to the browser's downloads. The phone app has no downloads, so the file goes to the
 * folder "Documents", and a toast shows where it is.
 */
export async function saveFile(content: Blob, name: string) {
  if (!isNativeApp()) return download(content, name)
  try {
    const path = await writeDocument(content, name)
    useToast().success(translate('savedFile.place', { path }), TOAST_MS)
  } catch (error) {
    console.error('[SaveFile] Failed to write the file:', error)
    const failureText = translate('views.settingsBackup.downloadFailed')
    useToast().error(`${failureText}: ${reasonOf(error)}`, TOAST_MS)
  }
}

function download(content: Blob, name: string) {
  const address = URL.createObjectURL(content)
  const link = document.createElement('a')
  link.href = address
  link.download = name
  link.click()
  // Don't revoke the address at once, because the browser only starts reading the file after this
  // task.
  setTimeout(() => URL.revokeObjectURL(address), 1000)
}

async function writeDocument(content: Blob, name: string): Promise<string> {
  const filesystem = nativePlugin('Filesystem')
  if (!filesystem) throw new Error(translate('savedFile.unsupported'))
  // The name of a camera or backup may contain characters that aren't allowed in file names.
  // Replace them, as browsers do for downloads.
  const path = name.replace(/^\.+|[\\/:*?"<>|\p{Cc}]/gu, '_')
  const file = { path, directory: 'DOCUMENTS' } as const
  await filesystem.writeFile({
    ...file,
    data: await toBase64(content.slice(0, CHUNK_BYTES)),
    recursive: true,
  })
  try {
    for (let offset = CHUNK_BYTES; offset < content.size; offset += CHUNK_BYTES)
      await filesystem.appendFile({
        ...file,
        data: await toBase64(content.slice(offset, offset + CHUNK_BYTES)),
      })
  } catch (error) {
    // Delete the incomplete file, because it would look like a complete backup.
    await filesystem.deleteFile(file).catch(() => {})
    throw error
  }
  return `Documents/${path}`
}

async function toBase64(part: Blob): Promise<string> {
  const reader = new FileReader()
  await new Promise((resolve, reject) => {
    reader.onload = resolve
    reader.onerror = () => reject(reader.error)
    reader.readAsDataURL(part)
  })
  return String(reader.result).replace(/^.*?,/, '')
}
