/*
 * Drives WebKit through the HTTP commands of its WebDriver and offers them as an `EngineBrowser`.
 * The start has a fixed order: the virtual screen comes first, because its number goes into the
 * driver's environment, and a session can be opened only once the driver answers. The returned
 * operations then send their requests below the path of that one session, until `close` ends it
 * and stops both processes.
 */
import { spawn } from 'node:child_process'
import { createServer, type AddressInfo } from 'node:net'
import { setTimeout as wait } from 'node:timers/promises'
import { findWebKit } from '../../scripts/engines.mjs'
import { DEAD_PROXY, NOT_BY_PROXY, type EngineBrowser } from './browser'

const proxy = `http://${DEAD_PROXY.host}:${DEAD_PROXY.port}`

/** Starts WebKit on a virtual screen of its own, because it can't run without a window. */
export async function launchWebKit(): Promise<EngineBrowser> {
  // With `-displayfd 1`, Xvfb picks a free display number itself and writes it to its standard
  // output, so that stream alone is piped. An output such as `99` becomes the display `:99`.
  const screen = spawn('Xvfb', ['-displayfd', '1', '-screen', '0', '1920x1200x24'], {
    stdio: ['ignore', 'pipe', 'ignore'],
  })
  const display = await new Promise((resolve) => screen.stdout.once('data', resolve))
  const port = await freePort()
  const driver = spawn('WebKitWebDriver', [`--port=${port}`], {
    stdio: 'ignore',
    env: {
      ...process.env,
      DISPLAY: `:${String(display).trim()}`,
      http_proxy: proxy,
      https_proxy: proxy,
      no_proxy: NOT_BY_PROXY,
      LIBGL_ALWAYS_SOFTWARE: '1',
      // Its sandbox doesn't start for root.
      ...(process.getuid?.() === 0 && { WEBKIT_DISABLE_SANDBOX_THIS_IS_DANGEROUS: '1' }),
    },
  })

  // WebDriver wraps each result in `value`. If a command fails, `value` holds an object whose
  // `message` becomes the text of the thrown error.
  async function send<Value>(method: string, path: string, body?: object): Promise<Value> {
    const response = await fetch(`http://127.0.0.1:${port}${path}`, {
      method,
      body: body && JSON.stringify(body),
    })
    const { value } = (await response.json()) as { value: Value & { message?: string } }
    if (!response.ok) throw new Error(value.message)
    return value
  }

  // `fetch` rejects as long as nothing listens on the port. The null from `catch` then keeps the
  // loop going, with 50 ms between attempts.
  while (!(await send('GET', '/status').catch(() => null))) await wait(50)
  const { sessionId } = await send<{ sessionId: string }>('POST', '/session', {
    capabilities: {
      alwaysMatch: {
        browserName: 'MiniBrowser',
        'webkitgtk:browserOptions': { binary: findWebKit(), args: ['--automation'] },
      },
    },
  })
  const session = `/session/${sessionId}`
  // The function is sent as its source text and runs in the page, so it can't use variables from
  // around it. Whatever it needs must be passed in `args`, which travel as JSON.
  const evaluate: EngineBrowser['evaluate'] = (run, ...args) =>
    send('POST', `${session}/execute/sync`, { script: `return (${run})(...arguments)`, args })
  /**
   * The driver remembers the state of each input device by its `id`, such as the position of the
   * mouse.
   */
  const act = (type: string, id: string, actions: object[]) =>
    send<void>('POST', `${session}/actions`, { actions: [{ type, id, actions }] })

  const setWindow = (width: number, height: number) =>
    send<void>('POST', `${session}/window/rect`, { x: 0, y: 0, width, height })

  return {
    goto: (url) => send('POST', `${session}/url`, { url }),
    evaluate,
    click: (x, y) =>
      act('pointer', 'mouse', [
        { type: 'pointerMove', x: Math.round(x), y: Math.round(y) },
        { type: 'pointerDown', button: 0 },
        { type: 'pointerUp', button: 0 },
      ]),
    drag: (from, to) =>
      act('pointer', 'mouse', [
        { type: 'pointerMove', x: Math.round(from.x), y: Math.round(from.y) },
        { type: 'pointerDown', button: 0 },
        { type: 'pointerMove', duration: 300, x: Math.round(to.x), y: Math.round(to.y) },
        { type: 'pointerUp', button: 0 },
      ]),
    // Spreading the text splits it by code points, so an emoji stays one key instead of two
    // halves.
    type: (text) =>
      act(
        'key',
        'keyboard',
        [...text].flatMap((value) => [
          { type: 'keyDown', value },
          { type: 'keyUp', value },
        ]),
      ),
    async resize(width, height) {
      await setWindow(width, height)
      // The window has a bar of its own above the page.
      const bar = height - (await evaluate(() => innerHeight))
      // If a height of 800 is asked for and the page reports 763, the bar takes 37, and the window
      // is set to 837.
      if (bar > 0) await setWindow(width, height + bar)
    },
    screenshot: async () =>
      Buffer.from(await send<string>('GET', `${session}/screenshot`), 'base64'),
    async close() {
      // An error here must not keep the two processes from being stopped.
      await send('DELETE', session).catch(() => {})
      driver.kill()
      screen.kill()
    },
  }
}

/**
 * Listening on port 0 makes the system assign a free port. The probe has to be closed before the
 * port is returned, or the driver couldn't listen on it.
 */
async function freePort() {
  const probe = createServer()
  await new Promise<void>((resolve) => probe.listen(0, '127.0.0.1', resolve))
  const { port } = probe.address() as AddressInfo
  await new Promise((resolve) => probe.close(resolve))
  return port
}
