import { expect, test } from 'vitest'
import { csvOf } from './csv'

test('a spreadsheet reads every cell as it stands, and runs none', () => {
  expect(
    csvOf([
      ['Time', 'a "quoted", one'],
      [undefined, 'two\nlines'],
    ]),
  ).toBe('"Time","a ""quoted"", one"\n"","two\nlines"')
  for (const text of ['=1+1', '+1', '@SUM(A1)', '\t=1', '-1+cmd', '-2 °C'])
    expect(csvOf([[text]])).toBe(`"'${text}"`)
  for (const text of ['-', '-21.5', '0', 'a=b']) expect(csvOf([[text]])).toBe(`"${text}"`)
})
