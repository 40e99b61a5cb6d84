import { spawnSync } from 'node:child_process'
import { existsSync } from 'node:fs'
import { delimiter, join } from 'node:path'

/** Returns the path of the first of these programs that is on the PATH. */
export function findOnPath(names) {
  const folders = (process.env.PATH ?? '').split(delimiter)
  return folders.flatMap((folder) => names.map((name) => join(folder, name))).find(existsSync)
}

/** How long to wait while the system updates itself, as fresh machines do after their first start. */
const LOCK_TIMEOUT_MS = 5 * 60_000

/** Installs Debian packages. Without root rights, or on another system, it does nothing. */
export function installPackages(title, packages) {
  if (process.getuid?.() !== 0 || !existsSync('/usr/bin/apt-get')) return
  console.log(`Installing ${title} for the browser tests …`)
  const giveUpAt = Date.now() + LOCK_TIMEOUT_MS
  for (const args of [['update'], ['install', '-y', '--no-install-recommends', ...packages]]) {
    let errors = runAptGet(args)
    while (errors.includes('Could not get lock') && Date.now() < giveUpAt) {
      spawnSync('sleep', ['5'])
      errors = runAptGet(args)
    }
    process.stderr.write(errors)
  }
}

/** Runs `apt-get`, and returns its errors in English. */
function runAptGet(args) {
  const env = { ...process.env, DEBIAN_FRONTEND: 'noninteractive', LC_ALL: 'C' }
  const options = { env, stdio: ['ignore', 'ignore', 'pipe'], encoding: 'utf8' }
  return spawnSync('apt-get', ['-qq', ...args], options).stderr ?? ''
}
