/*
 * Starts Firefox through Puppeteer and wraps a single page of it in the interface that the engine
 * tests share. Every call acts on that one page, so its address, size and focus carry over from
 * one call to the next.
 */
import puppeteer from 'puppeteer-core'
import { findFirefox } from '../../scripts/engines.mjs'
import { DEAD_PROXY, NOT_BY_PROXY, type EngineBrowser } from './browser'

/**
 * Hosts in the exception list are reached directly, while other HTTP and HTTPS requests go to the
 * dead proxy and fail. The fake streams need no camera or microphone, and no permission prompt
 * waits for an answer.
 */
const settings = {
  'network.proxy.type': 1,
  'network.proxy.http': DEAD_PROXY.host,
  'network.proxy.http_port': DEAD_PROXY.port,
  'network.proxy.ssl': DEAD_PROXY.host,
  'network.proxy.ssl_port': DEAD_PROXY.port,
  'network.proxy.no_proxies_on': NOT_BY_PROXY,
  // WebRTC bypasses the proxy, so without these settings Firefox would contact public STUN servers.
  'media.peerconnection.use_document_iceservers': false,
  'media.peerconnection.ice.loopback': true,
  'media.navigator.streams.fake': true,
  'media.navigator.permission.disabled': true,
}

export async function launchFirefox(): Promise<EngineBrowser> {
  const browser = await puppeteer.launch({
    browser: 'firefox',
    executablePath: findFirefox(),
    extraPrefsFirefox: settings,
  })
  const page = await browser.newPage()
  return {
    goto: async (url) => void (await page.goto(url)),
    evaluate: (run, ...args) => page.evaluate(run as (...args: unknown[]) => never, ...args),
    click: (x, y) => page.mouse.click(x, y),
    async drag(from, to) {
      await page.mouse.move(from.x, from.y)
      await page.mouse.down()
      // Moves in ten steps, so that the page gets a series of mouse moves, as from a hand, and not
      // one jump.
      await page.mouse.move(to.x, to.y, { steps: 10 })
      await page.mouse.up()
    },
    type: (text) => page.keyboard.type(text),
    async resize(width, height) {
      try {
        await page.setViewport({ width, height })
      } catch (error) {
        // Firefox 140 doesn't know the command for the orientation, which is sent right after the
        // one for the size.
        if (!String(error).includes('unknown command')) throw error
        // Runs within the page, so the size has to be passed as arguments. The wait confirms that
        // the size did change despite the error, and fails by timeout if it didn't.
        const hasSize = (x: number, y: number) => innerWidth === x && innerHeight === y
        await page.waitForFunction(hasSize, {}, width, height)
      }
    },
    screenshot: async () => Buffer.from(await page.screenshot()),
    close: () => browser.close(),
  }
}
