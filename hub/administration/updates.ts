/*
 * Simulates software updates: nothing is downloaded, only versions, dates and states change.
 * Installing and rolling back both go through `switchToVersion`, which swaps the version on `home`
 * and restarts the hub. The container images are a list held by `updates`, which pulling and
 * restarting modify in place.
 */
import type { ContainerImage } from '@/settings/updates/useImages'
import { allow, bodyOf, find, HubError, textOf } from '../http'
import type { Hub } from '../hub'
import { addAuditEntry } from './audit'

const LATEST = '4.3.0'
const PULL_MS = 900
const DAY = 24 * 3600_000

/** Simulates updates of the hub's software, and of the Docker images that run beside it. */
export function updates({ api, home, restart }: Hub) {
  let previousVersion = '4.1.2'
  const images = [
    containerImage('Yavo Hub', 'yavo/hub:4', 'yavo-hub', '612 MB', 12),
    containerImage('PostgreSQL', 'postgres:16', 'yavo-db', '431 MB', 80),
    containerImage('MinIO', 'minio/minio:latest', 'yavo-files', '175 MB', 80),
    containerImage('Streams', 'yavo/streams:1', 'yavo-streams', '88 MB', 31, 'stopped'),
    { ...containerImage('Voice', 'yavo/voice:2', '', '', 0, 'missing'), pulled: false },
  ]
  /** Images that are already the newest version, so that pulling them changes nothing. */
  const upToDate = new Set(['postgres:16'])

  api.get('/system/updates/check', (call) => {
    allow(call, 'resident', 'installer')
    const { version } = home
    return call.json({
      currentVersion: version,
      latestVersion: LATEST,
      available: version !== LATEST,
    })
  })
  api.post('/system/updates/install', (call) => {
    allow(call)
    if (home.version === LATEST) throw new HubError(409, 'The newest version is installed already')
    // Also logged before the switch, as the restart is started from within `switchToVersion`.
    addAuditEntry(home, call, 'update_installed', `Updated the hub to ${LATEST}`)
    switchToVersion(LATEST)
    return call.json({ success: true })
  })
  api.post('/system/updates/rollback', (call) => {
    allow(call)
    // Must come before the switch, which overwrites `previousVersion` with the version being left.
    // Afterwards the entry would name the wrong one.
    addAuditEntry(home, call, 'update_rolled_back', `Took the hub back to ${previousVersion}`)
    switchToVersion(previousVersion)
    return call.json({ success: true })
  })
  function switchToVersion(version: string) {
    // Remembers the version being left, so a second rollback undoes the first: from 4.3.0 back to
    // the older version, then to 4.3.0 again.
    previousVersion = home.version
    home.version = version
    restart()
  }

  api.get('/system/images', (call) => {
    allow(call)
    return call.json(images)
  })
  api.post('/system/images/pull', async (call) => {
    allow(call)
    const name = textOf(await bodyOf(call), 'image')
    const image = find(
      images.map((item) => Object.assign(item, { id: item.image })),
      name,
      'Image',
    )
    await new Promise((resolve) => setTimeout(resolve, PULL_MS))
    // Read after the wait and recorded at once. Of two simultaneous pulls of the same image, the
    // first reports an update and the second doesn't.
    const updated = !upToDate.has(name)
    upToDate.add(name)
    if (updated) Object.assign(image, { pulled: true, created: new Date().toISOString() })
    return call.json({ updated })
  })
  api.post('/system/images/restart', async (call) => {
    allow(call)
    const container = textOf(await bodyOf(call), 'container')
    const image = images.find((item) => item.container === container)
    if (!image) throw new HubError(404, 'Container not found')
    image.containerStatus = 'running'
    // The hub runs in this container itself, so here the restart is carried out, while for others
    // only the state changes.
    if (container === 'yavo-hub') restart()
    return call.json({ success: true })
  })
}

/**
 * The short id is the start of the image name in hexadecimal, two digits per character:
 * `postgres:16` gives `706f73746772`. An image without a container gets no short id, and 0 days
 * means no creation date.
 */
const containerImage = (
  serviceLabel: string,
  image: string,
  container: string,
  size: string,
  days: number,
  containerStatus = 'running',
): ContainerImage => ({
  image,
  serviceLabel,
  container,
  containerStatus,
  shortId: container && Buffer.from(image).toString('hex').slice(0, 12),
  size,
  created: days ? new Date(Date.now() - days * DAY).toISOString() : undefined,
  pulled: true,
})
