/*
 * Checks the notes shown before a restore and the two helpers that format sizes and times. The
 * fake translator returns the last part of a key, so the expected texts contain key names instead
 * of translations.
 */
import { expect, it } from 'vitest'
import { localTime, megabytes, type BackupCheck } from './backups'
import { restoreNotes } from './restoreNotes'

const t = (key: string) => key.split('.').at(-1)!
const sound: BackupCheck = { warnings: [], metadata: null, compatible: true }
const timestamp = '2026-12-23T10:00:00.000Z'

// The expected date goes through `toLocaleString` like the real one, so the test passes in any
// region and time zone.
it.each<[string, BackupCheck, string]>([
  ['none if the check has found nothing', sound, ''],
  ['warnings', { ...sound, warnings: ['A', 'B'] }, '⚠️ validationWarnings:\n• A\n• B'],
  [
    'version and date of an older backup',
    { ...sound, metadata: { version: '3.9', timestamp }, compatible: false },
    `backupInfo:\n• backupVersion: v3.9\n• backupDate: ${new Date(timestamp).toLocaleString()}` +
      '\n\n🚫 incompatibleWarning',
  ],
])('shows the notes before a restore: %s', (_, check, notes) => {
  expect(restoreNotes(t, check)).toBe(notes)
})

it('formats sizes in mebibytes, and leaves an invalid time as it is', () => {
  expect([0, 1_048_576].map(megabytes)).toEqual(['0.00 MB', '1.00 MB'])
  expect(localTime('yesterday')).toBe('yesterday')
})
