import { spawnSync } from 'node:child_process'
import { existsSync } from 'node:fs'
import { delimiter, join } from 'node:path'

/** The one made for this work comes first: it does without a window's own machinery. */
const names = [
  'chromium-headless-shell',
  'chromium',
  'chromium-browser',
  'google-chrome',
  'google-chrome-stable',
]

/** The browser that tests, pictures and measurements use: `CHROMIUM_PATH`, or one on the PATH. */
export function findChromium() {
  if (process.env.CHROMIUM_PATH) return process.env.CHROMIUM_PATH
  const folders = (process.env.PATH ?? '').split(delimiter)
  return folders.flatMap((folder) => names.map((name) => join(folder, name))).find(existsSync)
}

/**
 * How tests, pictures and measurements start it. It reaches this machine only: a phone's shell would
 * search the whole network for hubs. The names with hyphens are what it calls itself in a call.
 */
export const launchOptions = (...args) => ({
  executablePath: findChromium(),
  args: [
    '--host-resolver-rules=MAP * ~NOTFOUND, EXCLUDE localhost, EXCLUDE 127.0.0.1, EXCLUDE *-*-*-*-*.local',
    '--use-fake-device-for-media-stream',
    '--use-fake-ui-for-media-stream',
    ...args,
  ],
})

/** Installs chromium where that is ours to do: as root on Debian and its relatives. */
export function ensureChromium() {
  const found = findChromium()
  if (found) return found
  if (process.getuid?.() === 0 && existsSync('/usr/bin/apt-get')) {
    console.log('Installing Chromium for the browser tests …')
    const env = { ...process.env, DEBIAN_FRONTEND: 'noninteractive' }
    for (const args of [
      ['update'],
      ['install', '-y', '--no-install-recommends', 'chromium-headless-shell'],
    ]) {
      spawnSync('apt-get', ['-qq', ...args], { env, stdio: ['ignore', 'ignore', 'inherit'] })
    }
  }
  const installed = findChromium()
  if (!installed) {
    console.error('The browser tests need Chromium: install it, or name one with CHROMIUM_PATH.')
    process.exit(1)
  }
  return installed
}
