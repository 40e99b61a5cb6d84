import { ref, toRef } from 'vue'
import { apiPath } from '@/core/apiPath'
import { onSessionEnd } from '@/core/session'
import { apiDelete, apiJson } from '@/core/transport'
import { readRecord, useHubRecord } from '@/core/useHubRecord'
import { useActions } from '@/ui/useActions'
import { useMediaPlayersStore } from '../useMediaPlayersStore'
import { logAndRaise } from './logAndRaise'

/**
 * Kept outside the composable, so that an upload continues when the user leaves the page, and is
 * shown again when they come back.
 */
let underWay: Promise<void> | null = null
const progress = ref(0)
onSessionEnd(() => (underWay = null))

/** Uploads files to the hub's library, and deletes them. */
export function useLibraryFiles() {
  const store = useMediaPlayersStore()
  const stats = useHubRecord({
    initial: { audioCount: 0, videoCount: 0 },
    load: () => readRecord('/media-library/stats', { audioCount: 0, videoCount: 0 }),
  })
  const actions = useActions()

  async function readAnew() {
    void stats.reload()
    await store.loadLibrary()
  }

  function upload(files: File[]) {
    return actions.run(async () => {
      const mine = send(files)
      underWay = mine
      await mine.catch(logAndRaise('Upload failed')).finally(() => {
        if (underWay === mine) underWay = null
      })
    })
  }
  // Show an upload that was started before the user left the page. Ignore its failure here, because
  // the first page reports it in a toast.
  if (underWay) void actions.run(() => underWay!.then(stats.reload, () => {}))

  async function send(files: File[]) {
    const form = new FormData()
    for (const file of files) form.append('files', file)
    progress.value = 0
    await apiJson('/media-library/upload', {
      method: 'POST',
      body: form,
      onUploadProgress: (fraction) => (progress.value = fraction),
    })
    await readAnew()
  }

  async function remove(itemId: string) {
    await apiDelete(apiPath`/media-library/${itemId}`)
    await readAnew()
  }

  return { stats: toRef(stats, 'record'), progress, actions, upload, remove }
}
