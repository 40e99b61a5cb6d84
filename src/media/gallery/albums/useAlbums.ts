import { computed, reactive, ref, shallowRef } from 'vue'
import { eachLimited, latestWins, singleFlight } from '@/core/async'
import { onHubConnect } from '@/core/hubEvents'
import { refreshWhenVisible } from '@/core/refreshWhenVisible'
import { onSessionEnd, sameSession } from '@/core/session'
import { isHubUnavailable } from '@/core/transport'
import { useAuthStore } from '@/core/useAuthStore'
import { useToast } from '@/shell/useToast'
import { confirmDialog } from '@/ui/confirmDialog'
import { notifyOnError } from '../notifyOnError'
import {
  ALBUM_PAGE,
  deleteAlbum,
  readAlbumItems,
  readAlbums,
  removeFromAlbum,
  REREAD_MS,
} from '../galleryApi'
import { usePhotoPages } from '../photos/usePhotoPages'
import type { CachePhotos } from '../photoCache'
import type { GalleryAlbum, GalleryItem } from '../types'

const AT_ONCE = 6

/**
 * The state of the albums: the list of those that the user may see, and the photos of the open one.
 */
export function useAlbums(cachePhotos: CachePhotos) {
  const auth = useAuthStore()
  const toast = useToast()
  const list = shallowRef<GalleryAlbum[]>([])
  const loaded = ref(false)
  const failed = ref(false)
  const openId = ref<string | null>(null)
  const pages = usePhotoPages(cachePhotos, ALBUM_PAGE, readItems)
  const { items, hasMore, loading, error, moreError } = pages
  const itemsState = computed(() => {
    if (loading.value) return 'loading'
    return error.value ? 'failed' : 'loaded'
  })

  const isMine = ({ userId }: GalleryAlbum) => userId === auth.user?.id
  const own = computed(() => list.value.filter(isMine))
  const open = computed(() => list.value.find(({ id }) => id === openId.value) ?? null)
  const isWhole = computed(() => itemsState.value === 'loaded' && !hasMore.value)
  /** The number of photos in the open album, including those that aren't loaded yet. */
  const itemCount = computed(() =>
    isWhole.value ? items.value.length : Math.max(items.value.length, open.value?.itemCount ?? 0),
  )

  const latestList = latestWins()
  async function load() {
    const isLatest = latestList()
    try {
      const answer = await readAlbums()
      if (!isLatest()) return
      list.value = answer
      loaded.value = true
      failed.value = false
    } catch (error) {
      console.error('[Gallery] Load albums error:', error)
      if (isLatest()) failed.value = true
    }
  }

  async function readItems(page: number) {
    try {
      return await readAlbumItems(openId.value!, page)
    } catch (reason) {
      console.error('[Gallery] Load album items error:', reason)
      throw reason
    }
  }

  /** Loads the next photos of the album. Called when the user reaches the last loaded ones. */
  function loadMoreItems() {
    if (hasMore.value && !loading.value) void pages.loadMore()
  }

  /** Loads all photos of the album. Returns false if that failed. */
  const loadAllItems = singleFlight(async () => {
    while (hasMore.value) {
      await pages.loadMore()
      if (moreError.value) return false
    }
    return true
  })

  function show(album: GalleryAlbum) {
    pages.empty()
    openId.value = album.id
    return pages.restart()
  }

  function close() {
    openId.value = null
    pages.empty()
  }

  async function remove(album: GalleryAlbum) {
    const title = `Delete album "${album.name}"? Photos will not be deleted.`
    if (!(await confirmDialog({ title, confirmLabel: 'Delete', danger: true }))) return
    if (!(await notifyOnError(() => deleteAlbum(album.id), 'Failed to delete album'))) return
    close()
    await load()
  }

  /**
   * Removes photos from the open album. Returns false if at least one of them could not be removed.
   */
  async function removeItems(ids: ReadonlySet<string>): Promise<boolean> {
    const album = open.value
    if (!album) return false
    const isSame = sameSession()
    const inAlbum = items.value
    const isOut = (id: string) => {
      const item = inAlbum.find((other) => other.id === id)
      if (item?.albumId === album.id) item.albumId = null
    }
    const done = await notifyOnError(
      () => removeEach(album.id, [...ids], isOut),
      'Failed to remove from album',
    )
    if (!isSame()) return false
    if (!done) {
      // Some photos may have been removed before the failure, so load the album again.
      void load()
      if (openId.value === album.id) await pages.restart()
      return false
    }
    if (openId.value === album.id) hideItems(inAlbum.filter(({ id }) => ids.has(id)))
    list.value = list.value.map((other) =>
      other.id === album.id
        ? { ...other, itemCount: Math.max(0, other.itemCount - ids.size) }
        : other,
    )
    toast.success(`${ids.size} ${ids.size === 1 ? 'item' : 'items'} removed from album`)
    return true
  }

  function hideItems(gone: readonly GalleryItem[]) {
    pages.remove(gone)
    if (hasMore.value && items.value.length === 0) void pages.restart()
  }

  function refresh() {
    void load()
    if (error.value) void pages.restart()
    else if (moreError.value) loadMoreItems()
    else if (openId.value) pages.reread()
  }
  onHubConnect(refresh)
  refreshWhenVisible(refresh, REREAD_MS)
  onSessionEnd(() => {
    latestList.drop()
    close()
    list.value = []
  })
  void load()

  return reactive({
    list,
    own,
    loaded,
    failed,
    open,
    items,
    itemsState,
    itemCount,
    hasMore,
    moreError,
    isMine,
    load,
    loadItems: pages.restart,
    loadMoreItems,
    loadAllItems,
    show,
    close,
    remove,
    removeItems,
    hideItems,
  })
}

async function removeEach(albumId: string, ids: string[], onRemoved: (id: string) => void) {
  const isSame = sameSession()
  const refusals: unknown[] = []
  /**
   * False once the hub has stopped responding. Then don't send the remaining requests, because each
   * would only run into its timeout.
   */
  let isReached = true
  await eachLimited(ids, AT_ONCE, async (id) => {
    if (!isReached || !isSame()) return
    try {
      await removeFromAlbum(albumId, id)
      onRemoved(id)
    } catch (reason) {
      isReached &&= !isHubUnavailable(reason)
      refusals.push(reason)
    }
  })
  if (refusals.length > 0 && isSame()) throw refusals[0]
}

export type Albums = ReturnType<typeof useAlbums>
