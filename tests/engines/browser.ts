export interface Place {
  x: number
  y: number
}

/** The browser functions that the tests use, the same for each engine. */
export interface EngineBrowser {
  goto(url: string): Promise<void>
  /** Runs a function in the page. It can't use anything from outside itself but its arguments. */
  evaluate<Args extends unknown[], Result>(
    run: (...args: Args) => Result,
    ...args: Args
  ): Promise<Awaited<Result>>
  click(x: number, y: number): Promise<void>
  /** Holds the mouse down from one place to another. */
  drag(from: Place, to: Place): Promise<void>
  /** Types into the element that has the focus. */
  type(text: string): Promise<void>
  /** Sets the size of the page, not that of the window around it. */
  resize(width: number, height: number): Promise<void>
  screenshot(): Promise<Buffer>
  close(): Promise<void>
}

/**
 * Nothing listens at this address, so a browser that uses it as its proxy can reach only this
 * machine.
 */
export const DEAD_PROXY = { host: '127.0.0.1', port: 9 }
export const NOT_BY_PROXY = 'localhost,127.0.0.1'
