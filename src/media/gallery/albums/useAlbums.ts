import { computed, reactive, ref, shallowRef } from 'vue'
import { eachLimited, latestWins } from '@/core/async'
import { onHubConnect } from '@/core/hubEvents'
import { onSessionEnd } from '@/core/session'
import { useAuthStore } from '@/core/useAuthStore'
import { useToast } from '@/shell/useToast'
import { confirmDialog } from '@/ui/confirmDialog'
import { attempted } from '../attempted'
import { deleteAlbum, readAlbumItems, readAlbums, removeFromAlbum } from '../galleryApi'
import type { AdoptItems } from '../sharedItems'
import type { GalleryAlbum, GalleryItem } from '../types'

const AT_ONCE = 6

/** The albums that somebody may see, and what is in the one that is open. */
export function useAlbums(adopt: AdoptItems) {
  const auth = useAuthStore()
  const toast = useToast()
  const list = shallowRef<GalleryAlbum[]>([])
  const loaded = ref(false)
  const failed = ref(false)
  const openId = ref<string | null>(null)
  const items = shallowRef<GalleryItem[]>([])
  const itemsState = ref<'loading' | 'loaded' | 'failed'>('loading')

  const isMine = ({ userId }: GalleryAlbum) => userId === auth.user?.id
  const own = computed(() => list.value.filter(isMine))
  const open = computed(() => list.value.find(({ id }) => id === openId.value) ?? null)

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

  const latestItems = latestWins()
  async function loadItems(albumId: string) {
    const isLatest = latestItems()
    itemsState.value = 'loading'
    try {
      const answer = adopt(await readAlbumItems(albumId))
      if (!isLatest()) return
      items.value = answer
      itemsState.value = 'loaded'
    } catch (error) {
      console.error('[Gallery] Load album items error:', error)
      if (isLatest()) itemsState.value = 'failed'
    }
  }

  function show(album: GalleryAlbum) {
    items.value = []
    openId.value = album.id
    return loadItems(album.id)
  }

  function close() {
    latestItems.drop()
    openId.value = null
    items.value = []
  }

  async function remove(album: GalleryAlbum) {
    const title = `Delete album "${album.name}"? Photos will not be deleted.`
    if (!(await confirmDialog({ title, confirmLabel: 'Delete', danger: true }))) return
    if (!(await attempted(() => deleteAlbum(album.id), 'Failed to delete album'))) return
    close()
    await load()
  }

  /** Answers whether all of them are out. */
  async function takeOut(ids: ReadonlySet<string>): Promise<boolean> {
    const album = open.value
    if (!album) return false
    const inAlbum = items.value
    const isOut = (id: string) => {
      const item = inAlbum.find((other) => other.id === id)
      if (item?.albumId === album.id) item.albumId = null
    }
    const done = await attempted(
      () => takeEachOut(album.id, [...ids], isOut),
      'Failed to remove from album',
    )
    if (!done) {
      // Some of them may be out all the same.
      void load()
      if (openId.value === album.id) void loadItems(album.id)
      return false
    }
    if (openId.value === album.id) items.value = items.value.filter(({ id }) => !ids.has(id))
    list.value = list.value.map((other) =>
      other.id === album.id
        ? { ...other, itemCount: Math.max(0, other.itemCount - ids.size) }
        : other,
    )
    toast.success(`${ids.size} ${ids.size === 1 ? 'item' : 'items'} removed from album`)
    return true
  }

  /** A photo that is gone altogether. */
  function forget(item: GalleryItem) {
    items.value = items.value.filter((other) => other !== item)
  }

  onHubConnect(() => {
    if (failed.value) void load()
    if (openId.value && itemsState.value === 'failed') void loadItems(openId.value)
  })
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
    isMine,
    load,
    loadItems,
    show,
    close,
    remove,
    takeOut,
    forget,
  })
}

async function takeEachOut(albumId: string, ids: string[], isOut: (id: string) => void) {
  const refusals: unknown[] = []
  await eachLimited(ids, AT_ONCE, (id) =>
    removeFromAlbum(albumId, id).then(
      () => isOut(id),
      (reason) => void refusals.push(reason),
    ),
  )
  if (refusals.length > 0) throw refusals[0]
}

export type Albums = ReturnType<typeof useAlbums>
