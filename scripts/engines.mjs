import { existsSync, readdirSync } from 'node:fs'
import { join } from 'node:path'
import { findOnPath, installPackages } from './programs.mjs'

/** Returns the path of Firefox: `FIREFOX_PATH`, or a Firefox on the PATH. */
export const findFirefox = () => process.env.FIREFOX_PATH ?? findOnPath(['firefox-esr', 'firefox'])

/**
 * Returns the path of `MiniBrowser`, the small browser that comes with WebKitGTK. It is in the
 * folder of the library, not on the PATH. The environment variable `WEBKIT_PATH` can name a
 * different path.
 */
export function findWebKit() {
  if (process.env.WEBKIT_PATH) return process.env.WEBKIT_PATH
  const folders = ['/usr/lib', '/usr/libexec', `/usr/lib/${debianArchitecture()}`]
  return folders
    .filter(existsSync)
    .flatMap((folder) => readdirSync(folder).map((name) => join(folder, name, 'MiniBrowser')))
    .find((path) => /webkit2?gtk-[\d.]+\/MiniBrowser$/.test(path) && existsSync(path))
}

const debianArchitecture = () =>
  process.arch === 'arm64' ? 'aarch64-linux-gnu' : 'x86_64-linux-gnu'

/** Installs Firefox and WebKit if they are missing, and ends the program if that isn't possible. */
export function ensureEngines() {
  const hasAll = () =>
    findFirefox() && findWebKit() && findOnPath(['WebKitWebDriver']) && findOnPath(['Xvfb'])
  if (!hasAll()) installPackages('Firefox and WebKit', ['firefox-esr', 'webkit2gtk-driver', 'xvfb'])
  if (hasAll()) return
  console.error(
    'The tests in other browsers need Firefox, WebKitGTK with its WebDriver, and Xvfb: on Debian the packages firefox-esr, webkit2gtk-driver and xvfb.',
  )
  process.exit(1)
}
