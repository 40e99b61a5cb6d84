/*
 * Serves the pictures of rooms and devices: a route looks up a file, and `picture` turns it into a
 * response or a 404.
 */
import { pictureOfDevice, pictureOfRoom } from './home/pictures'
import type { Hub } from './hub'
import { HubError, type RequestContext } from './http'

export function pictures({ files, home }: Hub) {
  files.get('/pictures/rooms/:id', (call) => picture(call, pictureOfRoom(call.req.param('id'))))
  files.get('/pictures/devices/:id', (call) => picture(call, pictureOfDevice(call.req.param('id'))))
  files.get('/pictures/devices/:id/:step', (call) => {
    const { id, step } = call.req.param()
    // With 4 thumbnails, step 1 becomes 1 / 4 = 0.25. An unknown device or one without thumbnails
    // gets 1, which avoids a division by zero.
    const steps = home.devices.find((device) => device.id === id)?.statusThumbnailUrls?.length
    return picture(call, pictureOfDevice(id, steps ? Number(step) / steps : 1))
  })
}

async function picture(call: RequestContext, file: File | null) {
  if (!file) throw new HubError(404, 'There is no picture')
  return call.body(await file.arrayBuffer(), 200, {
    'Content-Type': file.type,
    'Cache-Control': 'max-age=3600',
  })
}
