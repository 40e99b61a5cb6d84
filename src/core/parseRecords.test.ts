/*
 * Checks how a response from the hub becomes a list of records: which entries are dropped, how
 * fields are converted or replaced, and when the call throws.
 */
import { describe, expect, it } from 'vitest'
import { parseRecords } from './parseRecords'

interface Lamp {
  id: string | number
  name: string
  level: number
  on: boolean
  rooms: string[]
  note: string | null
}

/**
 * There is no default for `id`, because entries without a valid one are dropped before the
 * defaults are filled in.
 */
const defaults = { name: 'Lamp', level: 0, on: false, rooms: [], note: null }

describe('a list from the hub', () => {
  it('leaves out entries that aren’t records or have no id', () => {
    // A finite number counts as an id, so 0 stays, while null and the empty text don't.
    const answer = [null, 'text', ['x'], {}, { id: null }, { id: '' }, { id: 0 }, { id: 'a' }]
    expect(parseRecords<Lamp>(answer, 'id').map(({ id }) => id)).toEqual([0, 'a'])
  })

  it('replaces fields that are missing or have the wrong type by their defaults', () => {
    // The text '40' becomes the number 40, but 'yes' isn't converted to a boolean. `colour` has no
    // default, so it passes through unchanged.
    const sent = { id: 'a', name: 5, level: '40', on: 'yes', rooms: null, colour: 'red' }
    expect(parseRecords<Lamp>([sent, { id: 'b', level: '', name: {} }], 'id', defaults)).toEqual([
      { id: 'a', name: '5', level: 40, on: false, rooms: [], note: null, colour: 'red' },
      { id: 'b', name: 'Lamp', level: 0, on: false, rooms: [], note: null },
    ])
  })

  it('gives each record its own copy of a default list', () => {
    const [one, other] = parseRecords<Lamp>([{ id: 'a' }, { id: 'b' }], 'id', defaults)
    // If both records shared the array in `defaults`, this push would show up in the other one.
    one!.rooms.push('hall')
    expect(other!.rooms).toEqual([])
  })

  it('throws if the response isn’t a list', () => {
    expect(() => parseRecords({ items: [] }, 'id' as never)).toThrow('Unexpected response')
    expect(() => parseRecords(null, null)).toThrow('Unexpected response')
  })
})
