import { startCloud, type RunningCloud } from '../hub/cloud/cloud'
import { pinsOfHome } from '../hub/home/security'
import { localConfig, startHub } from '../hub/server'

const port = Number(process.argv[2]) || 16161
const RINGS_AFTER_MS = 60_000
const forNetwork = process.argv.includes('--host')

// With --cloud the client works as if away from home: through a cloud account, over a relay.
let cloud: RunningCloud | undefined
const hub = await startHub({
  port,
  forNetwork,
  config: (hubPort, host) => cloud?.config(host) ?? localConfig(hubPort),
})
if (process.argv.includes('--cloud')) {
  cloud = await startCloud(hub, 0, undefined, forNetwork)
}
const [panelPin] = hub.home.panelPins.keys()
// Wall panels and televisions connect to the hub directly, so they can't be paired with --cloud.
const panels = cloud
  ? ''
  : `
  A wall panel is  ${hub.url}/pair  in a private window, with the PIN ${panelPin}
  A television is  ${hub.url}/play-pair, with the same one
`

// A visitor rings a minute after the first client has connected, so that the user has time to look
// around first.
let isRingScheduled = false
hub.hub.onConnect(() => {
  if (isRingScheduled) return
  isRingScheduled = true
  hub.hub.after(RINGS_AFTER_MS, () => hub.hub.internalEvents.emit('doorbell', 'front-door-camera'))
})

const admin = hub.home.users.find(({ role }) => role === 'admin')

console.log(`
  Your home is at  ${hub.url}
  Sign in with     ${admin?.email}  and  ${admin?.password}
  Arm it with      ${pinsOfHome().get(admin?.id ?? '')?.security}
${panels}
  A minute after you signed in, somebody rings at the front door.

  Ctrl-C ends it.
`)

for (const signal of ['SIGINT', 'SIGTERM'] as const) {
  process.once(signal, async () => {
    await cloud?.stop()
    await hub.stop()
    process.exit(0)
  })
}
