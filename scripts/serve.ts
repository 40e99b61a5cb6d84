import { startHub } from '../hub/server'

const port = Number(process.argv[2]) || 16161

const hub = await startHub({ port })
const admin = hub.home.users.find(({ role }) => role === 'admin')

console.log(`
  Your home is at  ${hub.url}
  Sign in with     ${admin?.email}  and  ${admin?.password}

  Ctrl-C ends it.
`)

for (const signal of ['SIGINT', 'SIGTERM'] as const) {
  process.once(signal, () => void hub.stop().then(() => process.exit(0)))
}
