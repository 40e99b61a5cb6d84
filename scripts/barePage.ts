import type { Browser, Page } from '@playwright/test'

interface Message {
  id: number
  result: unknown
  method?: string
  params?: { name?: string }
}

/**
 * Opens a page that Playwright doesn't observe, for measurements. In a page of Playwright's own,
 * each request and each socket message is recorded on the main thread. In a busy home that would be
 * a third of the measured work.
 */
export async function openBarePage(browser: Browser, width: number, height: number) {
  const tool = await browser.newBrowserCDPSession()
  const { browserContextId } = await tool.send('Target.createBrowserContext')
  const { targetId } = await tool.send('Target.createTarget', {
    url: 'about:blank',
    browserContextId,
  })
  const { sessionId } = await tool.send('Target.attachToTarget', { targetId, flatten: false })

  const answers = new Map<number, (result: unknown) => void>()
  const calls = new Map<string, () => void>()
  tool.on('Target.receivedMessageFromTarget', ({ message }) => {
    const { id, result, method, params } = JSON.parse(message) as Message
    answers.get(id)?.(result)
    answers.delete(id)
    if (method === 'Runtime.bindingCalled') calls.get(params!.name!)?.()
  })
  let sent = 0
  function send<T>(method: string, params: object = {}): Promise<T> {
    const id = ++sent
    const answer = new Promise<unknown>((resolve) => answers.set(id, resolve))
    const message = JSON.stringify({ id, method, params })
    void tool.send('Target.sendMessageToTarget', { sessionId, message })
    return answer as Promise<T>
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
    addInitScript: ((script: (given: unknown) => void, given: unknown) =>
      send('Page.addScriptToEvaluateOnNewDocument', {
        source: `if (location.protocol !== 'about:') (${script})(${JSON.stringify(given)})`,
      })) as unknown as Page['addInitScript'],
    /** Runs `call` whenever the page calls the global function `name`. */
    async exposeFunction(name: string, call: () => void) {
      calls.set(name, call)
      await send('Runtime.addBinding', { name })
    },
    async close() {
      await tool.send('Target.disposeBrowserContext', { browserContextId })
      await tool.detach()
    },
  }
}

export type BarePage = Awaited<ReturnType<typeof openBarePage>>
