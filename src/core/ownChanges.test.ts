/*
 * Checks how a form's changes are laid over the record that the hub holds now, and what happens if
 * the hub can't be asked for that record. The merge cases pass the hub's record, the record as the
 * form began and the form as it is now, in this order. Most start from the shared `before` and
 * copy it with a spread, so no case changes it for another.
 */
import { describe, expect, it, vi } from 'vitest'
import { asTold, heldNow, withOwnChanges, withOwnFields } from './ownChanges'
import { ApiError } from './transport'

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
    // `config` differs on all three sides, so it is merged field by field: `host` was changed only
    // on the hub, `port` only here, and `tls` is unknown to the form and stays. `tags` was changed
    // only on the hub, so its list is kept.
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
    // The colleague's `theirs` is lost, because lists are replaced and not merged entry by entry.
    expect(withOwnChanges(now, before, mine)).toMatchObject({ name: 'Mine', tags: ['b'] })
  })

  it('empties and removes what was emptied and removed', () => {
    const now = { ...before, icon: 'bulb' }
    const mine = { ...before, room: '', config: { port: 1 } }
    const merged = withOwnChanges(now, before, mine)
    expect(merged).toMatchObject({ room: '', icon: 'bulb' })
    // The hub's `config` still equals the one in `before`, so the form's goes out whole, without
    // `host`.
    expect(merged.config).toEqual({ port: 1 })
    // Here the roles are swapped: the form began with `bulb`, and both sides have cleared the icon
    // since.
    expect(withOwnChanges(before, { ...before, icon: 'bulb' }, before).icon).toBeNull()
  })

  it('takes another way of writing for no change', () => {
    const form = { name: 'Lamp', floor: 2, note: '', room: null, config: { host: 'a', port: 80 } }
    const told = {
      config: { port: '80', host: 'a', user: null },
      room: '',
      note: null,
      floor: '2',
      name: 'Lamp',
    } as unknown as typeof form
    // The port `'80'` equals 80, an empty text equals null, and neither the order of keys nor an
    // empty `user` counts. So the hub's record is taken as unchanged, and the result has the
    // form's own notation.
    expect(withOwnChanges(told, form, form)).toEqual(form)
    const mine = { ...form, config: { host: 'b', port: 80 } }
    expect(withOwnChanges(told, form, mine)).toMatchObject({ config: { host: 'b', port: 80 } })
    expect(withOwnFields(told, { ...form, note: null }, form)).toEqual(form)
    // What was empty in the record, and begins as an empty text in the form, may be filled by others.
    const theirs = { ...told, note: 'Theirs' }
    // The form's empty note equals the null it began with, so it isn't a change that could
    // overwrite the colleague's text.
    expect(withOwnFields(theirs, { ...form, note: null }, form).note).toBe('Theirs')
  })

  it('sends only the fields of a form, and all of them where the record is gone', () => {
    const now = { ...before, room: 'attic', updatedAt: 'now' }
    const mine = { name: 'Floor Lamp', room: 'hall' }
    // `toEqual` also proves that `updatedAt` is left out: fields that the form lacks are dropped
    // before the merge.
    expect(withOwnFields(now, before, mine)).toEqual({ name: 'Floor Lamp', room: 'attic' })
    expect(withOwnFields(undefined, before, mine)).toEqual(mine)
  })
})

describe('what the hub holds before a save', () => {
  it('is unknown where the hub refuses to tell it, and awaited where it is away', async () => {
    vi.spyOn(console, 'warn').mockImplementation(() => {})
    const failing = (status: number) => () => Promise.reject(new ApiError('No', status))
    // A 403 is an answer, so the save can go on without knowing the record. A 503 is thrown on, so
    // that the caller doesn't save blindly.
    expect(await heldNow(failing(403))).toBeUndefined()
    await expect(heldNow(failing(503))).rejects.toThrow('No')
  })

  it('leaves alone what an answer does not name', () => {
    const known = { roomName: 'Hall', areaId: 'ground' as string | null, floorNumber: 0 }
    const form = { roomName: 'Lobby', areaId: null, floorNumber: 1 }
    const answer = { id: 'hall', room_name: 'Lobby', floorNumber: 1 }
    expect(asTold(form, answer, known)).toEqual({ ...form, areaId: 'ground' })
  })
})
