import type { Browser, Page } from '@playwright/test'

interface Message {
  id: number
  result: unknown
  method?: string
  params?: { name?: string }
}

/**
 * Opens a page that Playwright doesn't observe, for measurements. For ordinary pages, Playwright
 * records each request and each socket message on the main thread. In a busy home, this recording
 * would be a third of the measured work.
 */
export async function openBarePage(browser: Browser, width: number, height: number) {
  const browserSession = await browser.newBrowserCDPSession()
  const { browserContextId } = await browserSession.send('Target.createBrowserContext')
  const { targetId } = await browserSession.send('Target.createTarget', {
    url: 'about:blank',
    browserContextId,
  })
  const { sessionId } = await browserSession.send('Target.attachToTarget', {
    targetId,
    flatten: false,
  })

  const pendingResults = new Map<number, (result: unknown) => void>()
  const exposedFunctions = new Map<string, () => void>()
  browserSession.on('Target.receivedMessageFromTarget', ({ message }) => {
    const { id, result, method, params } = JSON.parse(message) as Message
    pendingResults.get(id)?.(result)
    pendingResults.delete(id)
    if (method === 'Runtime.bindingCalled') exposedFunctions.get(params!.name!)?.()
  })
  let messageCount = 0
  function send<T>(method: string, params: object = {}): Promise<T> {
    const id = ++messageCount
    const resultPromise = new Promise<unknown>((resolve) => pendingResults.set(id, resolve))
    const message = JSON.stringify({ id, method, params })
    void browserSession.send('Target.sendMessageToTarget', { sessionId, message })
    return resultPromise as Promise<T>
  }
  await send('Page.enable')
  await send('Runtime.enable')
  const screen = { width, height, deviceScaleFactor: 1, mobile: false }
  await send('Emulation.setDeviceMetricsOverride', screen)

  return {
    send,
    goto: (url: string) => send('Page.navigate', { url }),
    async evaluate<T>(expression: string): Promise<T> {
      const options = { expression, returnByValue: true }
      const { result } = await send<{ result: { value: T } }>('Runtime.evaluate', options)
      return result.value
    },
    /** Runs `script` before the page's own scripts. */
    addInitScript: ((script: (argument: unknown) => void, given: unknown) =>
      send('Page.addScriptToEvaluateOnNewDocument', {
        source: `if (location.protocol !== 'about:') (${script})(${JSON.stringify(given)})`,
      })) as unknown as Page['addInitScript'],
    /** Runs `call` whenever the page calls the global function `name`. */
    async exposeFunction(name: string, call: () => void) {
      exposedFunctions.set(name, call)
      await send('Runtime.addBinding', { name })
    },
    async close() {
      await browserSession.send('Target.disposeBrowserContext', { browserContextId })
      await browserSession.detach()
    },
  }
}

export type BarePage = Awaited<ReturnType<typeof openBarePage>>
