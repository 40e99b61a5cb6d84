import { spawn } from 'node:child_process'
import { createServer } from 'node:net'
import { ensureBuilt, ensureInstalled, root } from './prepare.mjs'

const port = Number(process.env.PORT) || 16161
const host = process.argv.includes('--host') ? undefined : '127.0.0.1'

if (!(await isFree(port))) {
  console.error(`Port ${port} is taken. Choose another one: PORT=${port + 1} npm start`)
  process.exit(1)
}
ensureInstalled()
ensureBuilt()

const hub = spawn(
  process.execPath,
  ['--import', 'tsx', 'scripts/serve.ts', String(port), ...process.argv.slice(2)],
  { cwd: root, stdio: 'inherit' },
)
hub.on('exit', (code) => process.exit(code ?? 0))
// The terminal sends Ctrl-C to this process and to the hub. This process ignores it and only exits
// after the hub. Otherwise the prompt would return while the hub is still stopping.
process.on('SIGINT', () => {})
process.on('SIGTERM', () => hub.kill('SIGTERM'))

function isFree(portNumber) {
  return new Promise((resolve) => {
    const probe = createServer()
    probe.once('error', () => resolve(false))
    probe.listen(portNumber, host, () => probe.close(() => resolve(true)))
  })
}
