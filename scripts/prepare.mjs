import { spawnSync } from 'node:child_process'
import { existsSync, readdirSync, statSync } from 'node:fs'
import { join } from 'node:path'
import { fileURLToPath } from 'node:url'

export const root = fileURLToPath(new URL('..', import.meta.url))

/**
 * Installs the packages if there are none yet, or if the lock file is newer than the installed
 * packages.
 */
export function ensureInstalled() {
  const installed = lastModified('node_modules/.package-lock.json')
  if (installed >= lastModified('package-lock.json')) return
  console.log('Installing packages …')
  run('npm ci --no-audit --no-fund --loglevel=error')
}

/** Builds the client if there is no build yet, or if a source file is newer than the build. */
export function ensureBuilt() {
  const sources = ['src', 'public', 'index.html', 'vite.config.ts', 'package-lock.json']
  if (lastModified('dist/index.html') >= Math.max(...sources.map(lastModified))) return
  console.log('Building the client …')
  run('npx vite build --logLevel warn')
}

/** Runs a command in a shell, because Windows can start `npm` and `npx` only there. */
function run(command) {
  const { status } = spawnSync(command, { cwd: root, shell: true, stdio: 'inherit' })
  if (status !== 0) process.exit(status ?? 1)
}

/**
 * Returns when a file, or the newest file in a folder, was last changed. Returns 0 if it doesn't
 * exist.
 */
function lastModified(path) {
  const full = join(root, path)
  if (!existsSync(full)) return 0
  const stats = statSync(full)
  if (!stats.isDirectory()) return stats.mtimeMs
  return Math.max(stats.mtimeMs, ...readdirSync(full).map((name) => lastModified(join(path, name))))
}
