/** Text that is written to the file without quotes, such as a reference or an enumeration value. */
export class Raw {
  constructor(readonly text: string) {}
}

export type Value = Raw | string | number | null | readonly Value[]

export const NONE = null
/** Written in place of an attribute whose value follows from other attributes. */
export const DERIVED = new Raw('*')
export const enumValue = (name: string) => new Raw(`.${name}.`)
export const integer = (number: number) => new Raw(String(number))

/**
 * Writes a STEP file, the exchange format of building models. It consists of numbered records that
 * refer to each other.
 */
export class StepFile {
  private readonly lines: string[] = []
  private readonly references = new Map<string, Raw>()

  /** Adds a record, unless the file already contains an equal one. Returns the reference to it. */
  addOnce(type: string, ...values: Value[]): Raw {
    const record = `${type}(${values.map(toStepText).join()})`
    const reference = this.references.get(record) ?? this.append(record)
    this.references.set(record, reference)
    return reference
  }

  add(type: string, ...values: Value[]): Raw {
    return this.append(`${type}(${values.map(toStepText).join()})`)
  }

  private append(record: string): Raw {
    this.lines.push(`#${this.lines.length + 1}=${record};`)
    return new Raw(`#${this.lines.length}`)
  }

  text(name: string, schema: string): string {
    const file = [name, '2026-01-01T00:00:00', [''], [''], '', '', ''].map(toStepText).join()
    return [
      'ISO-10303-21;',
      'HEADER;',
      "FILE_DESCRIPTION(('ViewDefinition [ReferenceView]'),'2;1');",
      `FILE_NAME(${file});`,
      `FILE_SCHEMA(('${schema}'));`,
      'ENDSEC;',
      'DATA;',
      ...this.lines,
      'ENDSEC;',
      'END-ISO-10303-21;',
      '',
    ].join('\n')
  }
}

function toStepText(value: Value): string {
  if (value === null) return '$'
  if (value instanceof Raw) return value.text
  if (typeof value === 'string') return `'${value.replaceAll("'", "''")}'`
  if (typeof value === 'number') return toRealText(value)
  return `(${value.map(toStepText).join()})`
}

const toRealText = (number: number) => {
  const text = String(Math.round(number * 1e5) / 1e5)
  return text.includes('.') ? text : `${text}.`
}
