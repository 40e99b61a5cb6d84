/*
 * Takes uploaded pictures, keeps them in memory and serves them under numbered addresses. A device
 * stores only these addresses, and `updateDevice` writes them and tells the clients. Uploads check
 * the role and the device before the picture is read, so a refused call stores nothing.
 */
import type { SentDevice } from './home/home'
import type { Hub } from './hub'
import { allow, find, HubError, uploadedPicture, type RequestContext } from './http'

/**
 * The pictures that users upload for a device: one of the device itself, and some for its states.
 */
export function devicePictures({ api, files, home, emit }: Hub) {
  const uploadedPictures = new Map<string, File>()
  // Numbers are not reused while the hub runs, so an address keeps standing for the same picture.
  // The caching of the served files relies on this.
  let count = 0

  async function storePicture(call: RequestContext): Promise<string> {
    // Taken before the upload is awaited, so two uploads at the same time get different numbers.
    const id = String(++count)
    uploadedPictures.set(id, await uploadedPicture(call))
    return `/api/pictures/sent/${id}`
  }

  function deviceOf(call: RequestContext): SentDevice {
    allow(call, 'installer')
    return find(home.devices, call.req.param('id') ?? '', 'Device')
  }

  type Pictures = Pick<SentDevice, 'thumbnailUrl' | 'statusThumbnailUrls'>
  function updateDevice(device: SentDevice, changes: Partial<Pictures>) {
    Object.assign(device, changes, { updatedAt: new Date().toISOString() })
    // Sends just the id and the changed fields, not the whole device.
    emit('device:updated', { id: device.id, ...changes })
    return changes
  }

  api.post('/devices/:id/thumbnail', async (call) => {
    const device = deviceOf(call)
    return call.json(updateDevice(device, { thumbnailUrl: await storePicture(call) }))
  })
  api.delete('/devices/:id/thumbnail', (call) =>
    call.json(updateDevice(deviceOf(call), { thumbnailUrl: null })),
  )

  // A deleted picture leaves an empty entry in the list, and the next upload takes its place.
  api.post('/devices/:id/status-thumbnail', async (call) => {
    const device = deviceOf(call)
    const url = await storePicture(call)
    const urls = device.statusThumbnailUrls ?? []
    // With `['a', '', 'c']` the free index is 1, and a new picture `d` gives `['a', 'd', 'c']`.
    // Without a gap it goes to the end.
    const freeIndex = urls.indexOf('')
    return call.json(
      updateDevice(device, {
        statusThumbnailUrls: freeIndex < 0 ? [...urls, url] : urls.with(freeIndex, url),
      }),
    )
  })
  api.delete('/devices/:id/status-thumbnail/:index', (call) => {
    const device = deviceOf(call)
    const urls = device.statusThumbnailUrls ?? []
    const index = Number(call.req.param('index'))
    // Refuses an index outside the list, one that is no number, and an entry that is already
    // empty.
    if (!urls[index]) throw new HubError(404, 'There is no such picture')
    // Emptied instead of removed, so that later pictures keep their index.
    const remainingUrls = urls.with(index, '')
    // Empty entries at the end are cut off: deleting index 2 of `['a', '', 'c']` leaves `['a']`.
    // When no picture remains, `findLastIndex` gives -1 and the list becomes empty.
    return call.json(
      updateDevice(device, {
        statusThumbnailUrls: remainingUrls.slice(0, remainingUrls.findLastIndex(Boolean) + 1),
      }),
    )
  })

  files.get('/pictures/sent/:id', async (call) => {
    const picture = uploadedPictures.get(call.req.param('id'))
    if (!picture) throw new HubError(404, 'There is no picture')
    return call.body(await picture.arrayBuffer(), 200, {
      'Content-Type': picture.type,
      'Cache-Control': 'max-age=3600',
    })
  })
}
