/*
 * Each case renders a list of three rows and presses the delete button in the first one through
 * `guardNextRow`. Then the list changes in some way. Blocking the list shows as a call of the
 * mocked `animate`, so the number of calls tells whether the change counted as the user's
 * deletion.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { guardNextRow } from './rowRemoval'

const animate = vi.fn()
let list: HTMLElement
let rows: HTMLElement[]

beforeEach(() => {
  animate.mockReset()
  document.body.innerHTML = '<ul><li><button></button></li><li></li><li></li></ul>'
  list = document.querySelector('ul')!
  list.animate = animate
  rows = [...list.children] as HTMLElement[]
})

/**
 * Resolves after the zero timeout in `guardNextRow`, so from then on a smaller number of rows no
 * longer counts.
 */
const settle = () => new Promise((resolve) => setTimeout(resolve))
const pressBin = () => guardNextRow(list.querySelector('button')!, 'delete')

test.each<[string, number, () => Promise<void> | void]>([
  ['the hub confirms that the row is gone', 1, () => settle().then(() => rows[0]!.remove())],
  ['the rows are keyed by index, so the last element is removed', 1, () => rows[2]!.remove()],
  ['another user removes another row', 0, () => settle().then(() => rows[1]!.remove())],
  ['the row moves down', 0, () => settle().then(() => list.append(rows[0]!))],
  [
    'the user cancels the deletion, and the row disappears for another reason',
    0,
    async () => {
      await settle()
      rows[0]!.click()
      rows[0]!.remove()
    },
  ],
])('a list ignores clicks only after the user has deleted a row: %s', async (_, times, change) => {
  pressBin()
  await change()
  await settle()
  expect(animate).toHaveBeenCalledTimes(times)
})
