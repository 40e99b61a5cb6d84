import { findOnPath, installPackages } from './programs.mjs'

/** The one made for this work comes first: it does without a window's own machinery. */
const names = [
  'chromium-headless-shell',
  'chromium',
  'chromium-browser',
  'google-chrome',
  'google-chrome-stable',
]

/** The browser that tests, pictures and measurements use: `CHROMIUM_PATH`, or one on the PATH. */
export const findChromium = () => process.env.CHROMIUM_PATH ?? findOnPath(names)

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

/** Installs Chromium if it is missing and this is a Debian system with root rights. */
export function ensureChromium() {
  const found = findChromium()
  if (found) return found
  installPackages('Chromium', ['chromium-headless-shell'])
  const installed = findChromium()
  if (!installed) {
    console.error('The browser tests need Chromium: install it, or name one with CHROMIUM_PATH.')
    process.exit(1)
  }
  return installed
}
