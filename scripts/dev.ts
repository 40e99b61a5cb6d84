import { createServer } from 'vite'
import { startHub } from '../hub/server'

// The hub runs on a port of its own, so that `npm start` can run at the same time.
const hub = await startHub({ port: Number(process.env.HUB_PORT) || 0 })
process.env.HUB_PORT = String(hub.port)
const server = await createServer({ server: { port: Number(process.env.PORT) || undefined } })
await server.listen()
server.printUrls()
const admin = hub.home.users.find(({ role }) => role === 'admin')
console.log(`  ➜  Sign in with ${admin?.email} and ${admin?.password}`)

for (const signal of ['SIGINT', 'SIGTERM'] as const) {
  process.once(signal, () => {
    void Promise.all([server.close(), hub.stop()]).then(() => process.exit(0))
  })
}
