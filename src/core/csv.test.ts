/*
 * Checks the quoting of cells and which texts get an apostrophe as formulas.
 */
import { expect, test } from 'vitest'
import { toCsv } from './csv'

test('a spreadsheet shows every cell unchanged, and runs none as a formula', () => {
  expect(
    toCsv([
      ['Time', 'a "quoted", one'],
      [undefined, 'two\nlines'],
    ]),
  ).toBe('"Time","a ""quoted"", one"\n"","two\nlines"')
  // `-2 °C` is escaped, too, because it isn't purely a number.
  for (const text of ['=1+1', '+1', '@SUM(A1)', '\t=1', '-1+cmd', '-2 °C'])
    expect(toCsv([[text]])).toBe(`"'${text}"`)
  for (const text of ['-', '-21.5', '0', 'a=b']) expect(toCsv([[text]])).toBe(`"${text}"`)
})
