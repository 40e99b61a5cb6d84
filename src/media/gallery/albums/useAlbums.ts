/*
 * Keeps the list of albums and the photos of the one that is open, and keeps both up to date with
 * the hub. The list is read as a whole, while the photos come page by page through
 * `usePhotoPages`, which calls back into `readItems` for the album in `openId`. Removing photos
 * changes both parts locally after a success and reads them again after a failure. A reconnect, a
 * return to the page and the end of the session act on both parts as well.
 */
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
  ALBUM_PAGE_SIZE,
  deleteAlbum,
  readAlbumItems,
  readAlbums,
  removeFromAlbum,
  REREAD_MS,
} from '../galleryApi'
import { usePhotoPages } from '../photos/usePhotoPages'
import type { CachePhotos } from '../photoCache'
import type { GalleryAlbum, GalleryItem } from '../types'

const PARALLEL_REQUESTS = 6

/** The albums that the user may see, and the photos of the open album. */
export function useAlbums(cachePhotos: CachePhotos) {
  const auth = useAuthStore()
  const toast = useToast()
  const list = shallowRef<GalleryAlbum[]>([])
  const loaded = ref(false)
  const failed = ref(false)
  const openId = ref<string | null>(null)
  const pages = usePhotoPages(cachePhotos, ALBUM_PAGE_SIZE, readItems)
  const { items, hasMore, loading, error, moreError } = pages
  const itemsState = computed(() => {
    // Loading comes first, so a retry after a failure shows as loading.
    if (loading.value) return 'loading'
    return error.value ? 'failed' : 'loaded'
  })

  const isMine = ({ userId }: GalleryAlbum) => userId === auth.user?.id
  const ownAlbums = computed(() => list.value.filter(isMine))
  // Looked up by id instead of stored, so it follows each new `list`. It is null if the album is
  // no longer in there.
  const openAlbum = computed(() => list.value.find(({ id }) => id === openId.value) ?? null)
  const isFullyLoaded = computed(() => itemsState.value === 'loaded' && !hasMore.value)
  /** The number of photos in the open album, including those that aren't loaded yet. */
  const itemCount = computed(() =>
    isFullyLoaded.value
      ? items.value.length
      : Math.max(items.value.length, openAlbum.value?.itemCount ?? 0),
  )

  const latestList = latestWins()
  async function load() {
    const isLatest = latestList()
    try {
      const answer = await readAlbums()
      // An older answer that arrives late must not replace a newer list.
      if (!isLatest()) return
      list.value = answer
      loaded.value = true
      failed.value = false
    } catch (error) {
      console.error('[Gallery] Load albums error:', error)
      // The previous list stays, so albums that were loaded before can still be shown.
      if (isLatest()) failed.value = true
    }
  }

  async function readItems(page: number) {
    try {
      // `openId` must be set before pages are read, which is why `show` assigns it before
      // `restart`.
      return await readAlbumItems(openId.value!, page)
    } catch (reason) {
      console.error('[Gallery] Load album items error:', reason)
      // Thrown again because `pages` needs the failure for `error` or `moreError`.
      throw reason
    }
  }

  /** Loads more photos of the open album. Called when the user gets near the last loaded photo. */
  function loadMoreItems() {
    if (hasMore.value && !loading.value) void pages.loadMore()
  }

  /** Loads all photos of the album. Returns false if that failed. */
  const loadAllItems = singleFlight(async () => {
    while (hasMore.value) {
      await pages.loadMore()
      // Without this check, a hub that keeps failing would keep the loop running, since `hasMore`
      // stays true.
      if (moreError.value) return false
    }
    return true
  })

  function show(album: GalleryAlbum) {
    // Clears first, so that the photos of the previous album don't appear under the new one.
    pages.clear()
    openId.value = album.id
    return pages.restart()
  }

  function close() {
    openId.value = null
    pages.clear()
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
    const album = openAlbum.value
    if (!album) return false
    const isSameSession = sameSession()
    // The user may open another album while the requests run. This keeps the photos that the ids
    // refer to.
    const albumItems = items.value
    const markRemoved = (id: string) => {
      const item = albumItems.find((other) => other.id === id)
      // Only a photo that still belongs to this album is changed.
      if (item?.albumId === album.id) item.albumId = null
    }
    const isDone = await notifyOnError(
      () => removeEach(album.id, [...ids], markRemoved),
      'Failed to remove from album',
    )
    // After a sign-out, neither the lists nor a message may change for what the previous user did.
    if (!isSameSession()) return false
    if (!isDone) {
      // Some photos may have been removed before the failure, so load the album again.
      void load()
      if (openId.value === album.id) await pages.restart()
      return false
    }
    if (openId.value === album.id) hideItems(albumItems.filter(({ id }) => ids.has(id)))
    // `list` is a shallow ref, so a changed count shows only through a new array. With 8 photos
    // and 3 removed the count becomes 5. It stops at 0 in case the known count was too low.
    list.value = list.value.map((other) =>
      other.id === album.id
        ? { ...other, itemCount: Math.max(0, other.itemCount - ids.size) }
        : other,
    )
    toast.success(`${ids.size} ${ids.size === 1 ? 'item' : 'items'} removed from album`)
    return true
  }

  function hideItems(removedItems: readonly GalleryItem[]) {
    pages.remove(removedItems)
    // If the loaded photos are all gone but the hub has more, there is no last photo left to
    // scroll to, so nothing else would trigger loading.
    if (hasMore.value && items.value.length === 0) void pages.restart()
  }

  // Photos whose first page failed are loaded from the start, and a failed later page is requested
  // again. If nothing failed, the open album is reread.
  function refresh() {
    void load()
    if (error.value) void pages.restart()
    else if (moreError.value) loadMoreItems()
    else if (openId.value) pages.reread()
  }
  onHubConnect(refresh)
  refreshWhenVisible(refresh, REREAD_MS)
  onSessionEnd(() => {
    // Drops a list that is still being read, so that it can't appear after the sign-out.
    latestList.drop()
    close()
    list.value = []
  })
  void load()

  // `reactive` unwraps the refs, so users read `albums.items` without `.value`. Destructuring the
  // result would lose the updates.
  return reactive({
    list,
    ownAlbums,
    loaded,
    failed,
    openAlbum,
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

/**
 * Sends one request per photo, several at a time, and reports each success through `onRemoved`.
 * One failure doesn't stop the others unless the hub is unavailable. At the end the first error is
 * thrown, so the caller learns of a partial failure too.
 */
async function removeEach(albumId: string, ids: string[], onRemoved: (id: string) => void) {
  const isSameSession = sameSession()
  const errors: unknown[] = []
  /**
   * False once the hub has stopped responding. The remaining requests are then not sent, because
   * each of them would have to wait for its timeout.
   */
  let isHubReachable = true
  await eachLimited(ids, PARALLEL_REQUESTS, async (id) => {
    // Photos skipped here add no error of their own. If the hub is unreachable, the error that
    // showed it is already in the list; if the session ended, the function returns quietly.
    if (!isHubReachable || !isSameSession()) return
    try {
      await removeFromAlbum(albumId, id)
      onRemoved(id)
    } catch (reason) {
      // Once false, it stays false, even if a request that was already under way fails for another
      // reason.
      isHubReachable &&= !isHubUnavailable(reason)
      errors.push(reason)
    }
  })
  if (errors.length > 0 && isSameSession()) throw errors[0]
}

export type Albums = ReturnType<typeof useAlbums>
