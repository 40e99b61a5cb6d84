import { findOnPath, installPackages } from './programs.mjs'

/**
 * The headless shell comes first, because it is made for automation and has no user interface to
 * start.
 */
const browserNames = [
  'chromium-headless-shell',
  'chromium',
  'chromium-browser',
  'google-chrome',
  'google-chrome-stable',
]

/**
 * Returns the path of the browser for tests, pictures and measurements: `CHROMIUM_PATH`, or a
 * browser on the PATH.
 */
export const findChromium = () => process.env.CHROMIUM_PATH ?? findOnPath(browserNames)

/**
 * Returns the options with which tests, pictures and measurements start the browser. The browser
 * can only reach this machine. Otherwise the phone app would search the whole network for hubs.
 * `.local` names with four hyphens stay allowed, because Chromium hides its own address behind such
 * a name in calls.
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

/**
 * Returns the path of Chromium. If Chromium is missing, this installs it on a Debian system with
 * root rights, and otherwise ends the program.
 */
export function ensureChromium() {
  const existingPath = findChromium()
  if (existingPath) return existingPath
  installPackages('Chromium', ['chromium-headless-shell'])
  const installed = findChromium()
  if (!installed) {
    console.error('The browser tests need Chromium: install it, or name one with CHROMIUM_PATH.')
    process.exit(1)
  }
  return installed
}
