/*
 * Tests the list of saved hubs in each of its three places: `localStorage`, the phone's
 * `Preferences` and the desktop bridge. The tests compare what is stored with what is returned,
 * because the stored order and the sorted order can differ. Stubs and storage are cleared after
 * each test.
 */
import { afterEach, expect, test, vi } from 'vitest'
import {
  getSavedConnections,
  removeSavedConnection,
  saveConnection,
  type SavedConnection,
} from './savedConnections'

const KEY = 'yavo_saved_connections'

afterEach(() => {
  vi.unstubAllGlobals()
  vi.useRealTimers()
  localStorage.clear()
})

const hub = (number: number, name = 'Home') => {
  const ip = `192.168.1.${number}`
  return { id: `${ip}:16161`, name, ip, port: 16161, isCloud: false }
}
const idsIn = (text: string | null) =>
  (JSON.parse(text ?? '[]') as SavedConnection[]).map(({ id }) => id)

test('the last twenty hubs are saved, the newest first', async () => {
  vi.useFakeTimers()
  for (let number = 1; number <= 21; number++) {
    await saveConnection(hub(number))
    // Each hub gets its own time, because the list is sorted by it.
    vi.advanceTimersByTime(1000)
  }
  const kept = idsIn(localStorage.getItem(KEY))
  expect([kept.length, kept[0], kept.at(-1)]).toEqual([20, hub(21).id, hub(2).id])

  // A known hub is replaced where it stands, here at the end. Only `getSavedConnections` moves it
  // to the front, by its new time.
  await saveConnection(hub(2, 'Renamed'))
  expect(idsIn(localStorage.getItem(KEY))).toEqual(kept)
  expect((await getSavedConnections())[0]).toMatchObject({ id: hub(2).id, name: 'Renamed' })

  await removeSavedConnection(hub(2).id)
  expect((await getSavedConnections()).map(({ id }) => id)).not.toContain(hub(2).id)
})

test('an unreadable list counts as empty, and can be saved again', async () => {
  // The first text isn't valid JSON, the second isn't an array, and the third has an empty entry
  // that is filtered out.
  for (const text of ['{half', '{}', '[null]']) {
    localStorage.setItem(KEY, text)
    expect(await getSavedConnections()).toEqual([])
  }
  await saveConnection(hub(1))
  expect(await getSavedConnections()).toHaveLength(1)
})

test('the phone and desktop apps store the list in their own storage', async () => {
  const kept = new Map<string, string>()
  vi.stubGlobal('Capacitor', {
    isNativePlatform: () => true,
    Plugins: {
      Preferences: {
        get: ({ key }: { key: string }) => Promise.resolve({ value: kept.get(key) ?? null }),
        set: ({ key, value }: { key: string; value: string }) =>
          Promise.resolve(void kept.set(key, value)),
      },
    },
  })
  await saveConnection(hub(1))
  expect(idsIn(kept.get(KEY)!)).toEqual([hub(1).id])
  // The phone's storage takes precedence, so its stub must go before the desktop bridge can be
  // used.
  vi.unstubAllGlobals()

  const saveAllHubs = vi.fn()
  const entry = { name: 'Cabin', ip: '10.0.0.7', port: 80 }
  vi.stubGlobal('electronAPI', {
    getSavedHubs: () => Promise.resolve([entry]),
    saveHub: () => {},
    saveAllHubs,
  })
  expect(await getSavedConnections()).toMatchObject([
    { ...entry, id: '10.0.0.7:80', isCloud: false },
  ])
  await saveConnection(hub(1))
  expect(saveAllHubs.mock.lastCall![0]).toMatchObject([hub(1), entry])
  // Neither app may leave a copy in the browser's storage.
  expect(localStorage.getItem(KEY)).toBeNull()
})
