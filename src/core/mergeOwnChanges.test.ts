/*
 * Checks how a user's edits are combined with the record that the hub holds just before a save.
 * The first group merges what the hub has now, what the form began with and what the user made of
 * it, plus the content of saves whose response was lost. A hub value that matches the beginning or
 * one of those saves counts as the user's own, and a different one as another user's. The second
 * group covers the step before: reading the hub's record, and turning an incomplete response into
 * form fields.
 */
import { describe, expect, it, vi } from 'vitest'
import {
  formFromResponse,
  readBeforeSave,
  mergeOwnChanges,
  mergeOwnFields,
} from './mergeOwnChanges'
import { deviceFormOf } from '@/devices/editor/deviceForm'
import { normalizeDevice, normalizeRoom } from '@/devices/model/normalizers'
import type { Room } from '@/devices/model/types'
import { ApiError } from './transport'

const before = {
  name: 'Lamp',
  room: 'hall',
  icon: null as string | null,
  tags: ['a', 'b'],
  config: { host: 'old', port: 1 } as Record<string, unknown>,
}

describe('the user’s changes, merged into the hub’s record', () => {
  it('keeps what another user has saved, also in nested records', () => {
    const now = {
      ...before,
      room: 'attic',
      tags: ['c'],
      config: { host: 'new', port: 1, tls: true },
    }
    const mine = { ...before, name: 'Floor Lamp', config: { host: 'old', port: 2 } }
    // The hub's config differs from the first one, so it is merged field by field: the user left
    // host alone, so it stays new, port goes from 1 to 2, and tls stays because the form never had
    // it.
    expect(mergeOwnChanges(now, before, mine)).toEqual({
      name: 'Floor Lamp',
      room: 'attic',
      icon: null,
      tags: ['c'],
      config: { host: 'new', port: 2, tls: true },
    })
  })

  it('uses this user’s value if both changed a field, and treats a list as one field', () => {
    const now = { ...before, name: 'Theirs', tags: ['a', 'b', 'theirs'] }
    const mine = { ...before, name: 'Mine', tags: ['b'] }
    expect(mergeOwnChanges(now, before, mine)).toMatchObject({ name: 'Mine', tags: ['b'] })
  })

  it('saves that a field was emptied or removed', () => {
    const now = { ...before, icon: 'bulb' }
    const mine = { ...before, room: '', config: { port: 1 } }
    // The hub's config still equals the first one, so the user's config replaces it as a whole,
    // and host goes without a nested merge. The icon was changed by another user only, so bulb
    // stays.
    const merged = mergeOwnChanges(now, before, mine)
    expect(merged).toMatchObject({ room: '', icon: 'bulb' })
    expect(merged.config).toEqual({ port: 1 })
    expect(mergeOwnChanges(before, { ...before, icon: 'bulb' }, before).icon).toBeNull()
  })

  it('ignores differences that only come from the way a hub stores values', () => {
    const form = { name: 'Lamp', floor: 2, note: '', room: null, config: { host: 'a', port: 80 } }
    const told = {
      config: { port: '80', host: 'a', user: null },
      room: '',
      note: null,
      floor: '2',
      name: 'Lamp',
    } as unknown as typeof form
    // In the comparison 2 equals '2', an empty field equals a missing one, and the order of keys
    // doesn't matter. So each field counts as the user's own and is written with the form's value
    // and type.
    expect(mergeOwnChanges(told, form, form)).toEqual(form)
    const mine = { ...form, config: { host: 'b', port: 80 } }
    expect(mergeOwnChanges(told, form, mine)).toMatchObject({ config: { host: 'b', port: 80 } })
    expect(mergeOwnFields(told, { ...form, note: null }, form)).toEqual(form)
    // The form shows null as an empty text. That is no change by the user, so another user's text
    // stays.
    const theirs = { ...told, note: 'Theirs' }
    expect(mergeOwnFields(theirs, { ...form, note: null }, form).note).toBe('Theirs')
  })

  it('recognises a name that the hub has stored without the space at its end', () => {
    const [lamp, tried] = [{ name: 'Lamp' }, { name: 'Floor lamp ' }]
    // The hub holds the trimmed text of a failed save, so the name goes back to Lamp. Without the
    // last argument it would pass for another user's change and stay.
    expect(mergeOwnChanges({ name: 'Floor lamp' }, lamp, lamp, [tried])).toEqual(lamp)
    expect(mergeOwnChanges(lamp, lamp, tried)).toEqual(tried)
  })

  it.each([
    {
      of: 'undoes what a lost save had changed, and keeps another user’s changes',
      now: { name: 'Tried', room: 'theirs', icon: 'theirs' },
      mine: { name: 'Lamp', room: 'hall', icon: 'mine' },
      tried: [{ name: 'Tried', room: 'hall', icon: 'mine' }],
      sent: { name: 'Lamp', room: 'theirs', icon: 'mine' },
    },
    {
      of: 'recognises the values of several lost saves, also if the hub writes them differently',
      now: { level: '7', config: { host: 'a', port: 2 } },
      mine: { level: 5, config: { host: 'a', port: 1 } },
      tried: [
        { level: 7, config: { host: 'a', port: 1 } },
        { level: 9, config: { host: 'a', port: 2 } },
      ],
      sent: { level: 5, config: { host: 'a', port: 1 } },
    },
    {
      of: 'does so for each field of a nested record, and for a list as a whole',
      now: { config: { host: 'theirs', port: 2 }, days: [1, 2], tags: ['theirs'] },
      mine: { config: { host: 'a', port: 1 }, days: [1], tags: [] },
      tried: [{ config: { host: 'a', port: 2 }, days: [1, 2], tags: [] }],
      sent: { config: { host: 'theirs', port: 1 }, days: [1], tags: ['theirs'] },
    },
    {
      of: 'recognises a new entry of a list that has got an id from the hub',
      now: {
        triggers: [
          { id: 'a', at: 1 },
          { id: 'b', at: 2, hook: 'x' },
        ],
        rules: [{ id: 'c', at: 3 }],
      },
      mine: { triggers: [{ id: 'a', at: 1 }], rules: [] },
      tried: [{ triggers: [{ id: 'a', at: 1 }, { at: 2 }], rules: [{ at: 4 }] }],
      sent: { triggers: [{ id: 'a', at: 1 }], rules: [{ id: 'c', at: 3 }] },
    },
    {
      of: 'removes a field that a lost save had added, and restores one that it had removed',
      now: { config: { added: 1, theirs: 1, none: null } },
      mine: { config: { removed: 1 } },
      tried: [{ config: { added: 1 } }],
      sent: { config: { removed: 1, theirs: 1, none: null } },
    },
  ])('$of', ({ now, mine, tried, sent }) => {
    // Only the icon differs between the beginning and the present content. For the other fields,
    // just `tried` can show that the hub's value came from a lost save: level '7' matches the 7 of
    // the first try, so it goes back to 5.
    const begun = { ...mine, ...('icon' in mine && { icon: null }) }
    // In the last case `none` stays although its null would equal a missing field: a hub field is
    // removed only if its key is present in the first record or in a failed save.
    expect(mergeOwnChanges<object>(now, begun, mine, tried)).toEqual(sent)
    expect(mergeOwnFields(now, begun, mine as object, tried)).toEqual(sent)
  })

  it('returns only the form’s fields, unchanged if the record was deleted', () => {
    const now = { ...before, room: 'attic', updatedAt: 'now' }
    const mine = { name: 'Floor Lamp', room: 'hall' }
    expect(mergeOwnFields(now, before, mine)).toEqual({ name: 'Floor Lamp', room: 'attic' })
    expect(mergeOwnFields(undefined, before, mine)).toEqual(mine)
  })
})

describe('the hub’s record before a save', () => {
  it('is undefined if the hub refuses to return it, and throws if the hub can’t be reached', async () => {
    vi.spyOn(console, 'warn').mockImplementation(() => {})
    const failing = (status: number) => () => Promise.reject(new ApiError('No', status))
    expect(await readBeforeSave(failing(403))).toBeUndefined()
    await expect(readBeforeSave(failing(503))).rejects.toThrow('No')
  })

  it('keeps known fields that the response doesn’t contain', () => {
    const formOf = ({ roomName, areaId = null, icon }: Room) => ({ roomName, areaId, icon })
    const known = { roomName: 'Hall', areaId: 'ground', icon: 'home' }
    const told = (answer: object) => formFromResponse(answer, normalizeRoom, formOf, known)
    // `formOf` turns the missing area into null, but nothing in the response fills areaId, so
    // ground stays. In the next call area_id is sent as null and does count, because each name is
    // tried with a filler text instead of its real value.
    expect(told({ id: 'hall', name: 'Lobby' })).toEqual({ ...known, roomName: 'Lobby' })
    expect(told({ room_name: 'Lobby', area_id: null })).toEqual({
      ...known,
      roomName: 'Lobby',
      areaId: null,
    })
  })

  it('contains each field of a form that another user has changed', () => {
    const device = {
      deviceName: 'Lamp',
      shortName: 'L',
      speechFullName: 'the lamp',
      speechShortName: 'lamp',
      integrationId: 'knx',
      roomId: 'hall',
      deviceType: 'light',
      icon: 'bulb',
      enabled: false,
      config: { host: 'a' },
      settings: { dimmable: false },
      logicScript: 'on()',
    }
    expect(formFromResponse(device, normalizeDevice, deviceFormOf, deviceFormOf())).toEqual(device)

    const formOf = ({ roomName, icon, floorNumber, areaId }: Room) => ({
      roomName,
      icon,
      floorNumber,
      areaId,
    })
    // Each value differs from the one in `known`, so a field that isn't recognised as sent would
    // keep the known value and fail the test. That includes floor 0, which must replace the known
    // 1.
    const room = { roomName: 'Hall', icon: 'door', floorNumber: 0, areaId: 'ground' }
    const known = { roomName: '', icon: 'home', floorNumber: 1, areaId: undefined }
    expect(formFromResponse(room, normalizeRoom, formOf, known)).toEqual(room)
  })
})
