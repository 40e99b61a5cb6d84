import { writeFileSync } from 'node:fs'
import { expect, test as base } from '../hub'
import type { EngineBrowser } from './browser'
import { launchFirefox } from './firefox'
import { findInSight } from './sight'
import { launchWebKit } from './webkit'

export { expect }

export interface EngineOptions {
  engine: 'firefox' | 'webkit'
}

export const test = base.extend<{ user: User }, EngineOptions & { opened: EngineBrowser }>({
  engine: ['firefox', { option: true, scope: 'worker' }],
  opened: [
    async ({ engine }, use) => {
      const browser = await (engine === 'firefox' ? launchFirefox() : launchWebKit())
      await browser.resize(1280, 900)
      await use(browser)
      await browser.close()
    },
    { scope: 'worker' },
  ],
  user: async ({ opened, hub }, use, info) => {
    const user = new User(opened, hub.url)
    await use(user)
    if (info.status !== info.expectedStatus)
      writeFileSync(info.outputPath('screen.png'), await opened.screenshot())
  },
})

/**
 * Uses the page as a person does: finds elements by their text, and only those visible without
 * scrolling.
 */
export class User {
  constructor(
    readonly browser: EngineBrowser,
    private readonly home: string,
  ) {}

  open = (path: string) => this.browser.goto(this.home + path)

  /** Signs in by the form, and stays on the first page. */
  async signIn() {
    await this.open('/login')
    await this.fill('Email or username', 'anna@home.example')
    await this.fill('Enter your password', 'sunflower')
    await this.press('Sign In')
    await this.sees('Linden House')
  }

  /** Clicks a button, link or the like once it is in sight and has stopped moving. */
  async press(name: string) {
    const { x, y } = await this.placeOf(name, true)
    await this.browser.click(x, y)
  }

  /** Drags one element onto another. */
  async drag(name: string, to: string) {
    const from = await this.placeOf(name, false)
    await this.browser.drag(from, await this.placeOf(to, false))
  }

  async fill(label: string, text: string) {
    await this.press(label)
    await this.browser.type(text)
  }

  async sees(text: string) {
    await this.placeOf(text, false)
  }

  private async placeOf(name: string, pressable: boolean) {
    let place = { x: 0, y: 0 }
    await expect(async () => {
      const before = place
      const found = await this.browser.evaluate(findInSight, name, pressable)
      expect(found, `“${name}” is in sight`).not.toBeNull()
      place = found!
      expect(place, `“${name}” has stopped moving`).toEqual(before)
    }).toPass({ timeout: 60_000, intervals: [100] })
    return place
  }
}
