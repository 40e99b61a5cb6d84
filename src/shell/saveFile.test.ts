/*
 * Runs `saveFile` as the phone app would, against a fake file system that keeps the written bytes
 * in memory. The tests compare those bytes and the toasts with what a user should end up with.
 */
import { createPinia, setActivePinia } from 'pinia'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { createAppI18n } from '@/locales'
import { saveFile } from './saveFile'
import { useToastStore } from './useToastStore'

type Written = { path: string; directory: string; data: string }

/** A fake of the phone app's file system. */
const stored = new Map<string, Buffer>()
/**
 * Decodes each part by itself before joining, as the parts are encoded separately. Without
 * `before`, the file is overwritten.
 */
const put = ({ path, directory, data }: Written, before: Buffer = Buffer.alloc(0)) =>
  void stored.set(`${directory}/${path}`, Buffer.concat([before, Buffer.from(data, 'base64')]))
const Filesystem = {
  writeFile: vi.fn(async (file: Written) => put(file)),
  appendFile: vi.fn(async (file: Written) => put(file, stored.get(`DOCUMENTS/${file.path}`))),
  deleteFile: vi.fn(async ({ path }: Written) => void stored.delete(`DOCUMENTS/${path}`)),
}
const inPhoneApp = (Plugins: object) =>
  vi.stubGlobal('Capacitor', { isNativePlatform: () => true, Plugins })
const told = () => useToastStore().toasts.map(({ message }) => message)

beforeEach(() => {
  setActivePinia(createPinia())
  createAppI18n()
  stored.clear()
  // Keeps the expected failures out of the test output.
  vi.spyOn(console, 'error').mockReturnValue()
})
afterEach(() => vi.unstubAllGlobals())

test('the phone app saves a complete file and shows its place, or deletes it after a failure', async () => {
  inPhoneApp({ Filesystem })
  // At 3 MiB per part, 7 MiB needs one write and two appends of 3 and 1 MiB.
  const bytes = Buffer.alloc(7 * 1024 ** 2, 'Yavo keeps the home. ')
  await saveFile(new Blob([bytes]), '../hall/door 10:30.yavo_backup')
  // The leading dots become one underscore, and each slash and the colon become one too.
  const name = '__hall_door 10_30.yavo_backup'
  expect([...stored.keys()]).toEqual([`DOCUMENTS/${name}`])
  expect(stored.get(`DOCUMENTS/${name}`)!.equals(bytes)).toBe(true)
  expect(told()).toEqual([`Saved on this device: Documents/${name}`])

  // The first part is already stored when this append fails.
  Filesystem.appendFile.mockRejectedValueOnce(new Error('No space left'))
  await saveFile(new Blob([bytes]), 'half')
  expect(stored.has('DOCUMENTS/half')).toBe(false)
  expect(told().at(-1)).toBe('Download failed: No space left')
})

test("a phone app that can't write files shows an error", async () => {
  inPhoneApp({})
  await saveFile(new Blob(['a']), 'a.csv')
  expect(told()).toEqual([expect.stringMatching("Download failed: This app can't save files")])
})
