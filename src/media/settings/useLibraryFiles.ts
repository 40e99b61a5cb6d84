import { ref, toRef } from 'vue'
import { apiPath } from '@/core/apiPath'
import { onSessionEnd } from '@/core/session'
import { apiDelete, apiJson } from '@/core/transport'
import { readRecord, useHubRecord } from '@/core/useHubRecord'
import { useActions } from '@/ui/useActions'
import { useMediaPlayersStore } from '../useMediaPlayersStore'
import { logAndRethrow } from './logAndRethrow'

/**
 * The upload that is running. It is kept outside the composable, so that it continues when the user
 * leaves the page, and is shown again when they come back.
 */
let currentUpload: Promise<void> | null = null
const progress = ref(0)
onSessionEnd(() => (currentUpload = null))

export function useLibraryFiles() {
  const store = useMediaPlayersStore()
  const stats = useHubRecord({
    initial: { audioCount: 0, videoCount: 0 },
    load: () => readRecord('/media-library/stats', { audioCount: 0, videoCount: 0 }),
  })
  const actions = useActions()

  async function reloadLibrary() {
    void stats.reload()
    await store.loadLibrary()
  }

  function upload(files: File[]) {
    return actions.run(async () => {
      const newUpload = sendFiles(files)
      currentUpload = newUpload
      await newUpload.catch(logAndRethrow('Upload failed')).finally(() => {
        if (currentUpload === newUpload) currentUpload = null
      })
    })
  }
  // Show an upload that was started before the user left the page. Ignore its failure here, because
  // `upload` already shows it in a toast.
  if (currentUpload) void actions.run(() => currentUpload!.then(stats.reload, () => {}))

  async function sendFiles(files: File[]) {
    const form = new FormData()
    for (const file of files) form.append('files', file)
    progress.value = 0
    await apiJson('/media-library/upload', {
      method: 'POST',
      body: form,
      onUploadProgress: (fraction) => (progress.value = fraction),
    })
    await reloadLibrary()
  }

  async function remove(itemId: string) {
    await apiDelete(apiPath`/media-library/${itemId}`)
    await reloadLibrary()
  }

  return { stats: toRef(stats, 'record'), progress, actions, upload, remove }
}
