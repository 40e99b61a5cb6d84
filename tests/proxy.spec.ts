import { createServer, request as sendRequest } from 'node:http'
import type { AddressInfo } from 'node:net'
import { expect, signIn, test as base, waitForSocket } from './hub'

interface WebServer {
  url: string
  /** The year of the client's build. */
  buildYear: number
}

/**
 * A hub behind a web server with the usual default settings: it passes no WebSockets, and doesn't
 * say how long browsers may cache a file. They then cache old files for many days.
 */
const test = base.extend<{ webServer: WebServer }>({
  webServer: async ({ hub }, use) => {
    const server = createServer((request, response) => {
      const { url = '/', method, headers } = request
      delete headers.upgrade
      const forwarded = sendRequest(hub.url + url, { method, headers }, (answer) => {
        delete answer.headers['cache-control']
        const modified = new Date(Date.UTC(webServer.buildYear, 5)).toUTCString()
        response.writeHead(answer.statusCode!, { ...answer.headers, 'last-modified': modified })
        answer.pipe(response)
      })
      forwarded.on('error', () => response.destroy())
      request.pipe(forwarded)
    })
    await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve))
    const { port } = server.address() as AddressInfo
    const webServer = { url: `http://localhost:${port}`, buildYear: 2020 }
    await use(webServer)
    server.closeAllConnections()
    server.close()
  },
  baseURL: ({ webServer }, use) => use(webServer.url),
})

test('live events arrive without WebSockets, also after a reconnect', async ({ page, hub }) => {
  await signIn(page, hub)
  await page.goto('/devices')
  const lamp = page.getByRole('button', { name: 'Worktop Lights', pressed: true })
  await expect(lamp).toBeVisible()
  await waitForSocket(hub)
  hub.home.setValue('worktop', 'on_off', false)
  await expect(lamp).toBeHidden()

  hub.faults.refuseSockets = true
  hub.dropSockets()
  await expect.poll(() => hub.hub.io.sockets.sockets.size).toBe(0)
  hub.faults.refuseSockets = false
  await waitForSocket(hub)
  hub.home.setValue('worktop', 'on_off', true)
  await expect(lamp).toBeVisible()
})

test('the browser starts an old build from its cache only once after an update', async ({
  page,
  hub,
  webServer,
}) => {
  /** Opens the page, waits until it has updated the browser's cache, and returns its year. */
  const openPage = async () => {
    const url = `${webServer.url}/notes`
    const updated = page.waitForEvent(
      'requestfinished',
      (request) => request.url() === url && request.resourceType() === 'fetch',
    )
    await page.goto(url)
    await updated
    return page.evaluate(() => new Date(document.lastModified).getFullYear())
  }
  await signIn(page, hub)
  expect(await openPage()).toBe(2020)
  webServer.buildYear = 2021
  expect(await openPage()).toBe(2020)
  expect(await openPage()).toBe(2021)
})
