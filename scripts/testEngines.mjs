/*
 * Runs the Playwright tests configured in `tests/engines`, with any extra command-line arguments,
 * once packages and browsers are installed.
 */
import { spawnSync } from 'node:child_process'
import { ensureEngines } from './engines.mjs'
import { ensureInstalled, root } from './prepare.mjs'

ensureInstalled()
ensureEngines()
const args = ['playwright', 'test', '--config', 'tests/engines', ...process.argv.slice(2)]
const { status } = spawnSync('npx', args, { cwd: root, stdio: 'inherit' })
process.exit(status ?? 1)
