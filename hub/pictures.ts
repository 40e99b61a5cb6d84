import { drawRoom } from './home/drawings/rooms'
import { drawDevice } from './home/drawings/things'
import type { Hub } from './hub'
import { HubError, type Call } from './http'

export function pictures({ files, home }: Hub) {
  files.get('/pictures/rooms/:id', (call) => picture(call, drawRoom(call.req.param('id'))))
  files.get('/pictures/devices/:id', (call) => picture(call, drawDevice(call.req.param('id'), 0)))
  files.get('/pictures/devices/:id/:step', (call) => {
    const { id, step } = call.req.param()
    const steps = home.devices.find((device) => device.id === id)?.statusThumbnailUrls?.length
    return picture(call, drawDevice(id, steps ? Number(step) / steps : 1))
  })
}

function picture(call: Call, drawing: string | null) {
  if (!drawing) throw new HubError(404, 'There is no picture')
  return call.body(drawing, 200, {
    'Content-Type': 'image/svg+xml',
    'Cache-Control': 'max-age=3600',
  })
}
