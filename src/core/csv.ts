/** What a spreadsheet would run as a formula. A number, or a minus alone, is none. */
const isFormula = (text: string) => /^([=+@\t\r]|-.)/.test(text) && !/^-\d+([.,]\d+)?$/.test(text)

const cell = (value: unknown) => {
  const text = String(value ?? '')
  return `"${(isFormula(text) ? `'${text}` : text).replaceAll('"', '""')}"`
}

/** Rows for a spreadsheet, in which nothing that somebody else wrote is carried out. */
export const csvOf = (rows: readonly (readonly unknown[])[]): string =>
  rows.map((row) => row.map(cell).join(',')).join('\n')
