import type { Locator, Page } from '@playwright/test'

export interface Point {
  x: number
  y: number
}

export async function middleOf(part: Locator): Promise<Point> {
  const { x, y, width, height } = (await part.boundingBox())!
  return { x: x + width / 2, y: y + height / 2 }
}

/**
 * Simulates touches on a page that was opened with `hasTouch`. `press` and `move` take the
 * positions of all fingers that are down.
 */
export async function fingerOn(page: Page) {
  const session = await page.context().newCDPSession(page)
  const send = (type: 'touchStart' | 'touchMove' | 'touchEnd', points: Point[]) =>
    session.send('Input.dispatchTouchEvent', {
      type,
      touchPoints: points.map(({ x, y }, id) => ({ x, y, id })),
    })
  const finger = {
    press: (...points: Point[]) => send('touchStart', points),
    move: (...points: Point[]) => send('touchMove', points),
    lift: () => send('touchEnd', []),
    /** Moves the pressed finger without lifting it. */
    async slide(from: Point, to: Point, steps = 10) {
      for (let step = 1; step <= steps; step++) {
        const at = (one: number, other: number) => one + ((other - one) * step) / steps
        await finger.move({ x: at(from.x, to.x), y: at(from.y, to.y) })
      }
    },
    async swipe(from: Point, right: number, down: number) {
      await finger.press(from)
      await finger.slide(from, { x: from.x + right, y: from.y + down })
      await finger.lift()
    },
  }
  return finger
}
