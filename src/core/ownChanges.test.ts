import { describe, expect, it } from 'vitest'
import { withOwnChanges, withOwnFields } from './ownChanges'

const before = {
  name: 'Lamp',
  room: 'hall',
  icon: null as string | null,
  tags: ['a', 'b'],
  config: { host: 'old', port: 1 } as Record<string, unknown>,
}

describe('withOwnChanges', () => {
  it('keeps what a colleague saved, in records within the record, too', () => {
    const now = {
      ...before,
      room: 'attic',
      tags: ['c'],
      config: { host: 'new', port: 1, tls: true },
    }
    const mine = { ...before, name: 'Floor Lamp', config: { host: 'old', port: 2 } }
    expect(withOwnChanges(now, before, mine)).toEqual({
      name: 'Floor Lamp',
      room: 'attic',
      icon: null,
      tags: ['c'],
      config: { host: 'new', port: 2, tls: true },
    })
  })

  it('gives a field that both changed to the later one, and a list whole', () => {
    const now = { ...before, name: 'Theirs', tags: ['a', 'b', 'theirs'] }
    const mine = { ...before, name: 'Mine', tags: ['b'] }
    expect(withOwnChanges(now, before, mine)).toMatchObject({ name: 'Mine', tags: ['b'] })
  })

  it('empties and removes what was emptied and removed', () => {
    const now = { ...before, icon: 'bulb' }
    const mine = { ...before, room: '', config: { port: 1 } }
    const merged = withOwnChanges(now, before, mine)
    expect(merged).toMatchObject({ room: '', icon: 'bulb' })
    expect(merged.config).toEqual({ port: 1 })
    expect(withOwnChanges(before, { ...before, icon: 'bulb' }, before).icon).toBeNull()
  })

  it('sends only the fields of a form, and all of them where the record is gone', () => {
    const now = { ...before, room: 'attic', updatedAt: 'now' }
    const mine = { name: 'Floor Lamp', room: 'hall' }
    expect(withOwnFields(now, before, mine)).toEqual({ name: 'Floor Lamp', room: 'attic' })
    expect(withOwnFields(undefined, before, mine)).toEqual(mine)
  })
})
