/**
 * True if a spreadsheet would run this text as a formula. Negative numbers and a single minus are
 * harmless.
 */
const isFormula = (text: string) => /^([=+@\t\r]|-.)/.test(text) && !/^-\d+([.,]\d+)?$/.test(text)

const cell = (value: unknown) => {
  const text = String(value ?? '')
  return `"${(isFormula(text) ? `'${text}` : text).replaceAll('"', '""')}"`
}

/** Converts rows to CSV. Formulas are escaped, because the texts may come from other people. */
export const toCsv = (rows: readonly (readonly unknown[])[]): string =>
  rows.map((row) => row.map(cell).join(',')).join('\n')
