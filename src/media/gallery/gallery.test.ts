// @vitest-environment node
import { beforeEach, expect, test, vi } from 'vitest'
import { effectScope } from 'vue'
import { setHubLink } from '@/core/hubEvents'
import { apiSend } from '@/core/transport'
import { hubPictureUrl } from '@/shell/pictures'
import { question } from '@/ui/confirmDialog'
import type { Photo } from '../../../hub/home/photos'
import { hub, runHub, signIn } from '../../../tests/storeHub'
import { useAlbums } from './albums/useAlbums'
import { addToAlbum, removeFromAlbum } from './galleryApi'
import { groupByMonth, formatDay, toRows } from './photos/months'
import { usePhotoPages } from './photos/usePhotoPages'
import { useTimeline } from './photos/useTimeline'
import { createPhotoCache } from './photoCache'
import type { GalleryAlbum, GalleryItem } from './types'
import { saveCaption } from './viewer/itemActions'

runHub()
beforeEach(() => signIn())

/**
 * Has only the fields that grouping and day texts are tested with; the cast hides that the others
 * are absent.
 */
const photo = (id: string, takenAt: string | null, createdAt = '2024-01-05T10:00:00Z') =>
  ({ id, takenAt, createdAt }) as GalleryItem

test('photos are grouped by month, in the order of the hub', () => {
  // "b" has no date taken and "d" has an unreadable one, so both go by `createdAt`, in January.
  // "e" has neither date and ends up under "Undated".
  const months = groupByMonth([
    photo('a', '2024-03-05T10:00:00'),
    photo('b', null),
    photo('c', '2024-03-01T10:00:00'),
    photo('d', 'yesterday'),
    photo('e', null, ''),
  ])
  const monthTexts = months.map(({ label, items }) => [label, items.map(({ id }) => id).join('')])
  expect(monthTexts).toEqual([
    ['March 2024', 'ac'],
    ['January 2024', 'bd'],
    ['Undated', 'e'],
  ])
  // With one photo per row, March gives a row without photos, then one row each for "a" and "c".
  expect(toRows(months.slice(0, 1), 1).map(({ items }) => items.length)).toEqual([0, 1, 1])
  expect(formatDay(photo('a', '2024-03-05T10:00:00'))).toBe('Mar 5, 2024')
})

async function openGallery() {
  const cachePhotos = createPhotoCache()
  const scope = effectScope()
  // The scope takes the place of a component. Stopping it ends the watchers of both lists, so they
  // don't react during the next test.
  const [timeline, albums] = scope.run(
    () => [useTimeline(cachePhotos), useAlbums(cachePhotos)] as const,
  )!
  // Both start loading by themselves, so the tests may begin only when both first answers are in.
  await vi.waitFor(() => expect([timeline.loading, albums.loaded]).toEqual([false, true]))
  return { timeline, albums, close: () => scope.stop() }
}
const names = (items: readonly GalleryItem[]) => items.map((item) => item.originalFileName)

test('loading and refreshing pages misses no photo and shows none twice, even if some were deleted or added', async () => {
  const { timeline, close } = await openGallery()
  expect([timeline.items.length, timeline.hasMore]).toEqual([100, true])
  // The timeline keeps 97 photos, and on the hub the later ones move up by three. A plain request
  // for the second page would skip the three that moved onto the first.
  const removedPhotos = hub.home.photos.splice(2, 3)
  for (const { item } of removedPhotos) {
    timeline.remove([timeline.items.find(({ id }) => id === item.id)!])
  }
  await timeline.loadMore()
  // Anna sees her own photos and the shared ones, so the hub's other photos don't count.
  const annasPhotos = hub.home.photos.filter(({ item }) => item.shared || item.userId === 'anna')
  expect(names(timeline.items)).toEqual(
    annasPhotos.slice(0, 200).map(({ item }) => item.originalFileName),
  )

  hub.faults.fail('GET /gallery', 503, { error: 'Busy' })
  await timeline.loadMore()
  // A failed later page is reported in `moreError`. `error` stays empty, and the 200 photos
  // remain.
  expect([timeline.moreError, timeline.error, timeline.items.length]).toEqual(['Busy', '', 200])

  // New photos appear among those of the same day, and the photos that were loaded before stay in
  // the list.
  const [oldPhoto, ...newPhotos] = removedPhotos
  hub.home.photos.splice(150, 0, oldPhoto!)
  hub.home.photos.splice(2, 0, ...newPhotos)
  await timeline.reload()
  // The 200 loaded photos and the 3 that are back on the hub. The set in the next line proves that
  // none is there twice.
  expect(timeline.items).toHaveLength(203)
  expect(new Set(timeline.items).size).toBe(203)

  // Another user has deleted a photo of a later page, and added more photos than fit on one page.
  const deletedItem = timeline.items[150]!
  const last = timeline.items.at(-1)
  const remainingPhotos = hub.home.photos.filter(({ item: { id } }) => id !== deletedItem.id)
  // 120 new photos fill more than one page of 100, so rereading only the first page wouldn't reach
  // the photos that are already known.
  const added = remainingPhotos.slice(0, 120).map((copied, index) => ({
    ...copied,
    item: { ...copied.item, id: `new-${index}`, shared: true },
  }))
  // Replaces the contents but keeps the array itself.
  hub.home.photos.splice(0, Infinity, ...added, ...remainingPhotos)
  timeline.reread()
  // 203 photos, minus the deleted one, plus 120 new ones, make 322.
  await vi.waitFor(() => expect(timeline.items).toHaveLength(322))
  expect(timeline.items).not.toContain(deletedItem)
  expect(timeline.items.at(-1)).toBe(last)
  await timeline.loadMore()
  // 322 photos end within the fourth page, so loading more fills it up to 400.
  expect(timeline.items).toHaveLength(400)
  close()
})

test('filters apply at once, and the hub is asked only for the chosen media type', async () => {
  const { timeline, close } = await openGallery()
  timeline.ownerFilter = 'shared'
  timeline.mediaFilter = 'video'
  await vi.waitFor(() => expect(names(timeline.visibleItems)).toEqual(['Hedgehog.webm']))
  // The path ends with the media type: the owner filter is not part of the request.
  await vi.waitFor(() =>
    expect(hub.journal.of('GET /gallery').at(-1)!.path).toMatch(
      /page=1&limit=100&mediaType=video$/,
    ),
  )
  timeline.ownerFilter = 'mine'
  timeline.mediaFilter = 'all'
  await vi.waitFor(() => expect(timeline.visibleItems.length).toBeGreaterThan(20))
  expect(timeline.visibleItems.every(({ userId }) => userId === 'anna')).toBe(true)
  // The photos of other users are still loaded and only hidden, which is why switching the owner
  // needs no request.
  expect(timeline.items.length).toBeGreaterThan(timeline.visibleItems.length)
  close()
})

test('a changed photo is updated in every list', async () => {
  const { timeline, albums, close } = await openGallery()
  await albums.show(albums.ownAlbums.find(({ itemCount }) => itemCount > 1)!)
  const [item] = albums.items
  // The album's photo may lie on a later page of the timeline, so pages are loaded until it is
  // there.
  while (!timeline.items.some(({ id }) => id === item!.id)) await timeline.loadMore()
  // The caption is saved through the album's item, yet the timeline must show it as well: both
  // lists get their photos from the same cache.
  await saveCaption(item!, 'So quiet')
  expect(timeline.items.find(({ id }) => id === item!.id)?.caption).toBe('So quiet')
  hub.faults.fail(`PUT /gallery/${item!.id}`, 500)
  expect(await saveCaption(item!, 'Loud')).toBe(false)
  // After the refused request, the caption is the last one that the hub accepted.
  expect(item!.caption).toBe('So quiet')
  close()
})

test('photos are removed from an album together, and after a failure the album is loaded again', async () => {
  const { albums, close } = await openGallery()
  const album = albums.ownAlbums.find(({ itemCount }) => itemCount > 5)!
  await albums.show(album)
  // Kept because `removeItems` changes `albumId` on these objects, which is checked below even for
  // photos that have left the list.
  const itemsBefore = albums.items
  const ids = itemsBefore.map(({ id }) => id)
  expect(await albums.removeItems(new Set(ids.slice(0, 3)))).toBe(true)
  // `album` still has the old count, because `removeItems` puts a new object into the list instead
  // of changing this one.
  expect(albums.openAlbum?.itemCount).toBe(album.itemCount - 3)

  // Of the next two photos, the first fails and the second succeeds, so the removal is only partly
  // done.
  hub.faults.fail(`DELETE /gallery/albums/${album.id}/items/${ids[3]}`, 503, { error: 'Busy' })
  expect(await albums.removeItems(new Set(ids.slice(3, 5)))).toBe(false)
  await vi.waitFor(() => expect(question.value?.title).toBe('Busy'))
  question.value!.answer(true)
  await vi.waitFor(() => {
    // The fourth photo is still there and the fifth is gone. Together with the first three, four
    // photos have left the album.
    expect(albums.items.map(({ id }) => id)).toEqual([ids[3], ...ids.slice(5)])
    expect(albums.openAlbum?.itemCount).toBe(album.itemCount - 4)
  })
  const removedIds = [...ids.slice(0, 3), ids[4]]
  // Only photos that the hub really removed lose their `albumId`; the failed one keeps it.
  for (const { id, albumId } of itemsBefore)
    expect(albumId).toBe(removedIds.includes(id) ? null : album.id)

  const itemsPath = `DELETE /gallery/albums/${album.id}/items`
  // Every request for the remaining photos is lost, as if the hub had stopped responding.
  for (const { id } of albums.items) hub.faults.lose(`${itemsPath}/${id}`)
  hub.journal.clear()
  const remainingIds = new Set(albums.items.map(({ id }) => id))
  // Makes sure that the limit of 12 below means something: with fewer photos, it would hold even
  // if every request were sent.
  expect(remainingIds.size).toBeGreaterThan(12)
  expect(await albums.removeItems(remainingIds)).toBe(false)
  // Up to six requests run at once, so several may be under way before the first one shows that
  // the hub is gone. The others must not be sent.
  expect(hub.journal.entries.filter(({ method }) => method === 'DELETE').length).toBeLessThan(12)
  await vi.waitFor(() => expect(question.value).toBeDefined())
  question.value!.answer(true)
  close()
})

/**
 * Fills the hub with copies of its first photo, owned by Anna, and puts them into a new album.
 * Call it before `openGallery`, so that the first list already contains the album.
 */
async function createLongAlbum(length: number) {
  const [{ item }] = hub.home.photos as [Photo]
  const ids = Array.from({ length }, (_, index) => `long-${index}`)
  hub.home.photos.push(...ids.map((id) => ({ item: { ...item, id, userId: 'anna' } })))
  const { id } = (await apiSend('POST', '/gallery/albums', { name: 'All of it' })) as GalleryAlbum
  await addToAlbum(id, ids)
  return { id, ids }
}

test('a long album is loaded page by page, and removed photos cause no gaps', async () => {
  const { id, ids } = await createLongAlbum(1200)
  const { albums, close } = await openGallery()
  await albums.show(albums.ownAlbums.find((album) => album.id === id)!)
  const loadedIds = () => albums.items.map((item) => item.id)
  // One page holds 500 photos. Until the rest is loaded, the count of 1200 comes from the album.
  expect([loadedIds(), albums.itemCount, albums.hasMore]).toEqual([ids.slice(0, 500), 1200, true])

  // Another user removes photos, so that later ones move to a page that was already loaded.
  await Promise.all(ids.slice(1, 4).map((gone) => removeFromAlbum(id, gone)))
  albums.loadMoreItems()
  // The first photo and the 999 from index 4 on make 1000, which is two full pages of the
  // shortened album. The three removed ones have left the list too.
  await vi.waitFor(() => expect(loadedIds()).toEqual([ids[0], ...ids.slice(4, 1003)]))

  hub.faults.fail('GET /gallery', 503, { error: 'Busy' })
  expect([await albums.loadAllItems(), albums.moreError]).toEqual([false, 'Busy'])
  hub.journal.clear()
  // Both calls share one run through `singleFlight`, so both get its result.
  expect(await Promise.all([albums.loadAllItems(), albums.loadAllItems()])).toEqual([true, true])
  expect(hub.journal.of('GET /gallery')).toHaveLength(2)
  // 1200 minus 3 is 1197. Now that everything is loaded, the count comes from the photos
  // themselves and no longer from the album's outdated number.
  expect([loadedIds(), albums.itemCount]).toEqual([[ids[0], ...ids.slice(4)], 1197])
  close()
})

test('an older response doesn’t bring back a removed photo', async () => {
  const all = ['a', 'b', 'c', 'd'].map((id) => photo(id, null))
  // Page 1 is "a" and "b", page 2 is "c" and "d".
  const readPage = async (page: number) => ({ items: all.slice(2 * page - 2, 2 * page), pages: 2 })
  const pages = usePhotoPages(createPhotoCache(), 2, readPage)
  await pages.restart()
  // Not awaited, so that "b" is removed while the second page is still being loaded.
  const more = pages.loadMore()
  pages.remove([pages.items.value[1]!])
  await more
  expect(pages.items.value.map(({ id }) => id).join('')).toBe('acd')
})

test('albums that could not be loaded are loaded after a reconnect', async () => {
  const { albums, close } = await openGallery()
  const [album] = albums.ownAlbums
  hub.faults.fail('GET /gallery/albums', 503)
  hub.faults.fail('GET /gallery', 503)
  await Promise.all([albums.load(), albums.show(album!)])
  expect([albums.failed, albums.itemsState]).toEqual([true, 'failed'])
  // The failed load left the old list in place, so the album's own count is still available
  // although no photo was loaded.
  expect(albums.itemCount).toBe(album!.itemCount)
  // Reports a connection to the hub, which makes `useAlbums` refresh the list and restart the
  // failed photos.
  setHubLink('socket', true)
  await vi.waitFor(() => expect([albums.failed, albums.itemsState]).toEqual([false, 'loaded']))
  close()
})

test('changes by other users show after a reconnect, and the photos stay if the refresh fails', async () => {
  const { timeline, albums, close } = await openGallery()
  const album = albums.ownAlbums.find(({ itemCount }) => itemCount > 1)!
  await albums.show(album)
  const countsBefore = [timeline.items.length, albums.items.length]
  // Looks for a photo of Anna's that the album doesn't show yet.
  const added = timeline.items.find(({ userId, id }) => {
    return userId === 'anna' && !albums.items.some((item) => item.id === id)
  })!
  // Sent directly to the hub, so the open lists don't learn of it, just as if another device had
  // done it.
  await addToAlbum(album.id, [added.id])
  hub.faults.fail('GET /gallery', 503, { error: 'Busy' }, 2)
  setHubLink('socket', true)
  await vi.waitFor(() => expect([timeline.loading, albums.itemsState]).toEqual([false, 'loaded']))
  // A failed refresh in the background neither shows an error nor empties the lists.
  expect([timeline.error, timeline.items.length, albums.items.length]).toEqual([
    '',
    ...countsBefore,
  ])

  setHubLink('socket', true)
  // `toContain` compares objects by identity, so the album must show the very object that the
  // timeline has.
  await vi.waitFor(() => expect(albums.items).toContain(added))
  close()
})

test('a photo that was edited on another device is loaded again', async () => {
  const { timeline, close } = await openGallery()
  const [edited, other] = timeline.items.filter(({ mediaType }) => mediaType === 'photo')
  const addresses = () => [edited, other].map((item) => hubPictureUrl(item!.thumbnailUrl))
  const before = addresses()
  const { item } = hub.home.photos.find(({ item: { id } }) => id === edited!.id)!
  // A different file size stands for the edited picture; the id stays the same.
  item.fileSize = (item.fileSize ?? 0) + 1
  await timeline.reload()
  const renewed = addresses()
  // Only the edited photo gets a new address, so the browser fetches it again. The other one keeps
  // its address.
  expect(renewed).toEqual([expect.stringContaining(`${before[0]}?renewed=`), before[1]])
  await timeline.reload()
  // A reload without a change must not renew the address again, or the picture would be fetched
  // each time.
  expect(addresses()).toEqual(renewed)
  close()
})
