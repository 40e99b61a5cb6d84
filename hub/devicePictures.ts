import type { SentDevice } from './home/home'
import type { Hub } from './hub'
import { allow, find, HubError, uploadedPicture, type RequestContext } from './http'

/**
 * The pictures that users upload for a device: one of the device itself, and some for its states.
 */
export function devicePictures({ api, files, home, emit }: Hub) {
  const sent = new Map<string, File>()
  let count = 0

  async function keep(call: RequestContext): Promise<string> {
    const id = String(++count)
    sent.set(id, await uploadedPicture(call))
    return `/api/pictures/sent/${id}`
  }

  function configured(call: RequestContext): SentDevice {
    allow(call, 'installer')
    return find(home.devices, call.req.param('id') ?? '', 'Device')
  }

  type Pictures = Pick<SentDevice, 'thumbnailUrl' | 'statusThumbnailUrls'>
  function change(device: SentDevice, changes: Partial<Pictures>) {
    Object.assign(device, changes, { updatedAt: new Date().toISOString() })
    emit('device:updated', { id: device.id, ...changes })
    return changes
  }

  api.post('/devices/:id/thumbnail', async (call) => {
    const device = configured(call)
    return call.json(change(device, { thumbnailUrl: await keep(call) }))
  })
  api.delete('/devices/:id/thumbnail', (call) =>
    call.json(change(configured(call), { thumbnailUrl: null })),
  )

  // A deleted picture leaves an empty entry in the list, and the next upload takes its place.
  api.post('/devices/:id/status-thumbnail', async (call) => {
    const device = configured(call)
    const url = await keep(call)
    const urls = device.statusThumbnailUrls ?? []
    const free = urls.indexOf('')
    return call.json(
      change(device, { statusThumbnailUrls: free < 0 ? [...urls, url] : urls.with(free, url) }),
    )
  })
  api.delete('/devices/:id/status-thumbnail/:index', (call) => {
    const device = configured(call)
    const urls = device.statusThumbnailUrls ?? []
    const index = Number(call.req.param('index'))
    if (!urls[index]) throw new HubError(404, 'There is no such picture')
    const left = urls.with(index, '')
    return call.json(
      change(device, { statusThumbnailUrls: left.slice(0, left.findLastIndex(Boolean) + 1) }),
    )
  })

  files.get('/pictures/sent/:id', async (call) => {
    const picture = sent.get(call.req.param('id'))
    if (!picture) throw new HubError(404, 'There is no picture')
    return call.body(await picture.arrayBuffer(), 200, {
      'Content-Type': picture.type,
      'Cache-Control': 'max-age=3600',
    })
  })
}
