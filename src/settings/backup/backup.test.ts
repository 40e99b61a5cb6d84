import { expect, it } from 'vitest'
import { localTime, megabytes, type BackupCheck } from './backups'
import { restoreNotes } from './restoreQuestion'

const t = (key: string) => key.split('.').at(-1)!
const sound: BackupCheck = { warnings: [], metadata: null, compatible: true }
const timestamp = '2026-12-23T10:00:00.000Z'

it.each<[string, BackupCheck, string]>([
  ['a check without a remark', sound, ''],
  ['warnings', { ...sound, warnings: ['A', 'B'] }, '⚠️ validationWarnings:\n• A\n• B'],
  [
    'an older backup',
    { ...sound, metadata: { version: '3.9', timestamp }, compatible: false },
    `backupInfo:\n• backupVersion: v3.9\n• backupDate: ${new Date(timestamp).toLocaleString()}` +
      '\n\n🚫 incompatibleWarning',
  ],
])('says before a restore what is known of %s', (_, check, notes) => {
  expect(restoreNotes(t, check)).toBe(notes)
})

it('writes sizes in mebibytes, and a time that is none as it came', () => {
  expect([0, 1_048_576].map(megabytes)).toEqual(['0.00 MB', '1.00 MB'])
  expect(localTime('yesterday')).toBe('yesterday')
})
