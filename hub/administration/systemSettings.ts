/*
 * Answers requests about the hub itself: its name and picture, clock, location, warning thresholds
 * and machine data. The name and the picture live on `home`, where other modules can reach them.
 * Thresholds, time and location are variables of `systemSettings` instead, so they start from
 * their defaults whenever it runs again. Changes replace these objects as a whole after the input
 * has been read, and later requests answer from the new object.
 */
import { randomUUID } from 'node:crypto'
import type { SystemInfo } from '@/settings/system/hub/useSystemInfo'
import type { HubLocation } from '@/settings/system/location/useHubLocation'
import type { TimeSettings } from '@/settings/system/time/useTimeSettings'
import type { MonitorThresholds } from '@/settings/system/useThresholds'
import { allow, bodyOf, HubError, numberIn, textOf } from '../http'
import type { Hub } from '../hub'

const GB = 1024 ** 3
const DAY = 24 * 3600
/**
 * 10,485,760 bytes. A picture of exactly this size is still accepted.
 */
const IMAGE_BYTES = 10 * 1024 ** 2

/**
 * Provides the settings of the hub itself, such as its name, picture, time zone and location, and
 * information about the machine.
 */
export function systemSettings({ api, files, home }: Hub) {
  const startedAt = Date.now()
  const settings = () => ({ name: home.name, imageUrl: home.picture?.url })

  api.get('/system/settings', (call) => call.json(settings()))
  api.post('/system/settings', async (call) => {
    allow(call)
    home.name = textOf(await bodyOf(call), 'name').trim()
    return call.json(settings())
  })
  api.post('/system/settings/image', async (call) => {
    allow(call)
    const { image } = await call.req.parseBody()
    if (!(image instanceof File)) throw new HubError(400, 'image is required')
    if (!image.type.startsWith('image/')) throw new HubError(415, 'This is not a picture')
    if (image.size > IMAGE_BYTES) throw new HubError(413, 'This picture is too large')
    // Each upload gets a new random address, so a browser can't show the previous picture from its
    // cache. The old address answers 404 from then on.
    home.picture = { url: `/pictures/hub/${randomUUID()}`, file: image }
    return call.json({ imageUrl: home.picture.url })
  })
  api.delete('/system/settings/image', (call) => {
    allow(call)
    home.picture = null
    return call.json({ success: true })
  })
  files.get('/pictures/hub/:key', async (call) => {
    const { url, file: picture } = home.picture ?? {}
    // Without a picture `url` is undefined, so this also covers a hub that never had one or whose
    // picture was deleted.
    if (!picture || !url?.endsWith(call.req.param('key'))) {
      throw new HubError(404, 'There is no picture')
    }
    // The upload accepts any `image/` type, and that includes SVG, which can contain scripts. The
    // sandbox policy keeps a browser from running them when the address is opened directly.
    return call.body(await picture.arrayBuffer(), 200, {
      'Content-Type': picture.type,
      'Content-Security-Policy': 'sandbox',
    })
  })

  api.get('/system/info', (call) => {
    allow(call, 'resident', 'installer')
    // In seconds, counted from the registration of these routes. The sample offsets are added on
    // top: one hour after the start, `uptime` is 3,600 + 276,480 = 280,080.
    const uptime = (Date.now() - startedAt) / 1000
    return call.json<SystemInfo>({
      version: home.version,
      platform: 'linux',
      hostname: 'linden-house',
      uptime: uptime + 3.2 * DAY,
      systemUptime: uptime + 41.6 * DAY,
      isDocker: true,
      hasDockerSocket: true,
      memory: { used: 2.31 * GB, total: 7.63 * GB },
      disk: { used: 37.4 * GB, total: 58.2 * GB, usedPercent: 64 },
      cpu: { usage: 12, model: 'Cortex-A76', cores: 4 },
      cpuTemperature: { main: 48 },
      network: { ip: '192.168.1.20' },
    })
  })

  let thresholds: MonitorThresholds = { diskWarningPercent: 80, diskCriticalPercent: 90 }
  api.get('/system/monitor/thresholds', (call) => {
    allow(call, 'resident', 'installer')
    return call.json(thresholds)
  })
  api.post('/system/monitor/thresholds', async (call) => {
    allow(call, 'installer')
    const body = await bodyOf(call)
    // Both numbers are read before the assignment, so an error in the second one leaves the old
    // pair in place.
    thresholds = {
      diskWarningPercent: numberIn(body, 'diskWarningPercent', 1, 100),
      diskCriticalPercent: numberIn(body, 'diskCriticalPercent', 1, 100),
    }
    return call.json(thresholds)
  })

  // Puts UTC first. The filter prevents a duplicate on runtimes whose own list already contains
  // it.
  const timezones = ['UTC', ...Intl.supportedValuesOf('timeZone').filter((name) => name !== 'UTC')]
  let time: TimeSettings = {
    automatic: true,
    timezone: 'Europe/Ljubljana',
    ntpServers: ['ntp1.example.com', 'ntp2.example.com'],
  }
  api.get('/system/timezones', (call) => call.json(timezones))
  api.get('/system/time', (call) => call.json(time))
  api.post('/system/time', async (call) => {
    allow(call, 'installer')
    const body = await bodyOf(call)
    const timezone = textOf(body, 'timezone')
    if (!timezones.includes(timezone)) throw new HubError(400, `Unknown time zone: ${timezone}`)
    const servers = body.ntpServers
    // Allows letters, digits, underscores, dots, colons and hyphens, which fits host names and IP
    // addresses but no spaces or slashes. An empty list passes.
    if (!Array.isArray(servers) || !servers.every((name) => /^[\w.:-]+$/.test(String(name)))) {
      throw new HubError(400, 'ntpServers must be host names')
    }
    // Only an explicit false turns the automatic time off; a request without the field turns it
    // on.
    time = { automatic: body.automatic !== false, timezone, ntpServers: servers as string[] }
    return call.json(time)
  })

  let location: Partial<HubLocation> = {
    automatic: true,
    city: 'Ljubljana',
    country: 'Slovenia',
    latitude: 46.0569,
    longitude: 14.5058,
    elevation: 295,
  }
  api.get('/system/hub-location', (call) => call.json(location))
  api.post('/system/hub-location', async (call) => {
    allow(call, 'installer')
    const body = await bodyOf(call)
    if (typeof body.automatic !== 'boolean') throw new HubError(400, 'automatic is required')
    // Switching to automatic keeps the last coordinates and ignores any that were sent along.
    if (body.automatic) location = { ...location, automatic: true }
    else {
      // Manual mode needs both coordinates, while a missing elevation counts as 0, not as the
      // previous value.
      location = {
        ...location,
        automatic: false,
        latitude: numberIn(body, 'latitude', -90, 90),
        longitude: numberIn(body, 'longitude', -180, 180),
        elevation: body.elevation === undefined ? 0 : numberIn(body, 'elevation', -500, 9000),
      }
    }
    return call.json(location)
  })
}
