import type { Browser, Page } from '@playwright/test'

interface Message {
  id: number
  result: unknown
  method?: string
  params?: { name?: string }
}

/**
 * A page that nobody watches. A test's page has each request and each message of its socket recorded,
 * on the very thread whose work is to be measured: in a busy home that is a third of what it does.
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
    /** Runs before a page's own scripts. */
    addInitScript: ((script: (given: unknown) => void, given: unknown) =>
      send('Page.addScriptToEvaluateOnNewDocument', {
        source: `if (location.protocol !== 'about:') (${script})(${JSON.stringify(given)})`,
      })) as unknown as Page['addInitScript'],
    /** Hears when the page calls the function of this name. */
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
