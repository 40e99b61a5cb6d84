import { useToast } from '@/shell/useToast'
import { confirmDialog } from '@/ui/confirmDialog'
import { userIdOfToken } from './cloud/relayFrames'
import { useWebrtcStore } from './cloud/useWebrtcStore'
import { isRecord } from './parseRecords'
import { chosenHub, isCloudMode } from './runtimeConfig'
import { onSessionEnd } from './session'
import { readStored, readStoredJson, storedKeys, writeStored } from './storage'
import { useAuthStore } from './useAuthStore'

/*
 * Keeps on this device what the user has written, until the hub has saved it. The text can be read
 * only by the same user in the same home, and is deleted when the user signs out.
 */

const KEY_PREFIX = 'yavo_unsaved/'
/**
 * The limit in characters, for all entries together. It leaves room in the browser's storage for
 * the sign-in.
 */
const MAX_LENGTH = 2_000_000

/** The keys of texts that could not be stored. These texts are lost when the page is closed. */
const unstoredKeys = new Set<string>()

const joinKey = (...names: string[]) => names.map((name) => `${encodeURIComponent(name)}/`).join('')
const cloudKeyPrefix = () =>
  KEY_PREFIX + joinKey('cloud', userIdOfToken(useAuthStore().cloudAccessToken ?? ''))

/**
 * Returns the key prefixes under which data of the signed-in user may be stored. New data gets the
 * first prefix. If the home's id is known, the first prefix contains the id and not the hub's
 * address, because the address can change.
 */
function keyPrefixes(): string[] {
  const { user, hubId } = useAuthStore()
  if (!user) return []
  if (isCloudMode()) return [cloudKeyPrefix() + joinKey(useWebrtcStore().hubId ?? '', user.id)]
  const names = hubId ? [hubId, chosenHub()] : [chosenHub()]
  return names.map((name) => KEY_PREFIX + joinKey('hub', name, user.id))
}

/** Returns the key prefix for new data, or null while no user is signed in. */
export const unsavedKeyPrefix = (): string | null => keyPrefixes()[0] ?? null

export const hasUnsaved = () => storedKeys(KEY_PREFIX).length > 0

/** Returns the stored entries of the signed-in user, as pairs of key and text. */
export const unsavedEntries = () =>
  keyPrefixes().flatMap((prefix) =>
    storedKeys(prefix).map((key) => [key, readStored(key)] as const),
  )

const lengthOf = (value: unknown): number =>
  typeof value === 'string'
    ? value.length
    : Object.values(value ?? {}).reduce<number>((sum, part) => sum + lengthOf(part), 0)

/**
 * Stores a record, and returns whether that worked. If not, an older version under the same key
 * stays.
 */
export function keepUnsaved(key: string, record: object): boolean {
  // Check the length first: converting photos to JSON is slow, and this runs on each key press.
  const text = lengthOf(record) > MAX_LENGTH ? null : JSON.stringify(record)
  const otherKeys = storedKeys(KEY_PREFIX).filter((other) => other !== key)
  const usedLength = otherKeys.reduce((sum, other) => sum + (readStored(other)?.length ?? 0), 0)
  const isStored = text !== null && usedLength + text.length <= MAX_LENGTH && writeStored(key, text)
  if (isStored) unstoredKeys.delete(key)
  else unstoredKeys.add(key)
  return isStored
}

/**
 * Moves an entry to another key, and returns whether it exists there now. The new entry is written
 * before the old one is deleted, so that other tabs always find one of them.
 */
export function moveUnsaved(from: string, to: string): boolean {
  const text = readStored(from)
  return text !== null && writeStored(to, text) && writeStored(from, null)
}

export function deleteUnsaved(key: string) {
  unstoredKeys.delete(key)
  writeStored(key, null)
}

/*
 * Drafts: what the user is still typing, stored under a name such as `chat-12`. Phones close pages
 * in the background, and a text that isn't stored would be lost.
 */

/**
 * Returns the keys under which a draft is stored. It may have an older prefix than new drafts,
 * because the home's id was not known when it was written.
 */
const draftKeys = (name: string) =>
  keyPrefixes()
    .flatMap(storedKeys)
    .filter((key) => key.endsWith(`/${encodeURIComponent(name)}`))

/** Stores a draft. Null deletes it. */
export function saveDraft(name: string, record: object | null) {
  const prefix = unsavedKeyPrefix()
  draftKeys(name).forEach(deleteUnsaved)
  if (!prefix) return
  const key = prefix + encodeURIComponent(name)
  if (record) keepUnsaved(key, record)
  // If the draft could not be stored, its key is only in `unstoredKeys`, where `draftKeys` doesn't
  // look. So delete the key here.
  else deleteUnsaved(key)
}

export function readDraft(name: string): Record<string, unknown> {
  const [key] = draftKeys(name)
  return key ? readStoredJson<Record<string, unknown>>(key, isRecord, {}) : {}
}

/** The names of all drafts of the signed-in user. */
export const draftNames = () =>
  unsavedEntries().map(([key]) => decodeURIComponent(key.slice(key.lastIndexOf('/') + 1)))

/** Where the user is signed in: at a hub, or at the cloud account with all its homes. */
type SignIn = 'hub' | 'cloud'

const unsavedKeysOf = (signIns: SignIn[]) =>
  signIns
    .flatMap((signIn) => (signIn === 'cloud' ? cloudKeyPrefix() : keyPrefixes()))
    .flatMap((prefix) => [
      ...storedKeys(prefix),
      ...[...unstoredKeys].filter((key) => key.startsWith(prefix)),
    ])

/** Returns whether to sign out. If unsaved texts would be lost, it asks the user first. */
export async function confirmSignOut(...signIns: SignIn[]): Promise<boolean> {
  if (unsavedKeysOf(signIns).length === 0) return true
  return confirmDialog({
    title: 'Sign out without saving?',
    message: "Some of what you wrote hasn't been saved yet and will be lost if you sign out.",
    confirmLabel: 'Sign out',
    danger: true,
  })
}

/** Deletes all unsaved texts of the user. Call it right before signing out. */
export const deleteAllUnsaved = (...signIns: SignIn[]) =>
  unsavedKeysOf(signIns).forEach(deleteUnsaved)

onSessionEnd(() => {
  if (unstoredKeys.size > 0)
    useToast().error("What you wrote is lost because this device couldn't store it")
  unstoredKeys.clear()
})
