import { useToast } from '@/shell/useToast'
import { confirmDialog } from '@/ui/confirmDialog'
import { userIdOf } from './cloud/relayFrames'
import { useWebrtcStore } from './cloud/useWebrtcStore'
import { isRecord } from './hubList'
import { chosenHub, isCloudMode } from './runtimeConfig'
import { onSessionEnd } from './session'
import { readStored, readStoredJson, storedKeys, writeStored } from './storage'
import { useAuthStore } from './useAuthStore'

/*
 * What people have written and the hub doesn't have yet. This device keeps it, for its author and that
 * home alone, until the hub has it or its author signs out.
 */

const PLACE = 'yavo_unsaved/'
/** Characters in all: what signs people in has to find room as well. */
const ROOM = 2_000_000

/** Written, and nowhere but on the open page. */
const unkept = new Set<string>()

const path = (...names: string[]) => names.map((name) => `${encodeURIComponent(name)}/`).join('')
const cloudAccount = () => PLACE + path('cloud', userIdOf(useAuthStore().cloudAccessToken ?? ''))

/**
 * Where the things of whoever is signed in may be kept; what is written now goes to the first place.
 * That is the home's own once it is known which one this is: its hub can get another address.
 */
function places(): string[] {
  const { user, hubId } = useAuthStore()
  if (!user) return []
  if (isCloudMode()) return [cloudAccount() + path(useWebrtcStore().hubId ?? '', user.id)]
  const names = hubId ? [hubId, chosenHub()] : [chosenHub()]
  return names.map((name) => PLACE + path('hub', name, user.id))
}

/** Null while nobody is known. */
export const unsavedPlace = (): string | null => places()[0] ?? null

export const hasUnsaved = () => storedKeys(PLACE).length > 0

/** What is kept for whoever is signed in, by its keys. */
export const unsavedHere = () =>
  places().flatMap((place) => storedKeys(place).map((key) => [key, readStored(key)] as const))

const lengthOf = (value: unknown): number =>
  typeof value === 'string'
    ? value.length
    : Object.values(value ?? {}).reduce<number>((sum, part) => sum + lengthOf(part), 0)

/** Answers whether it outlasts this page. If not, what was kept of it before stays. */
export function keepUnsaved(key: string, record: object): boolean {
  // Photos take long to write out, and this is tried at each key.
  const text = lengthOf(record) > ROOM ? null : JSON.stringify(record)
  const others = storedKeys(PLACE).filter((other) => other !== key)
  const taken = others.reduce((sum, other) => sum + (readStored(other)?.length ?? 0), 0)
  const isKept = text !== null && taken + text.length <= ROOM && writeStored(key, text)
  if (isKept) unkept.delete(key)
  else unkept.add(key)
  return isKept
}

/** Answers whether it is there. In this order other tabs never take it for given up. */
export function moveUnsaved(from: string, to: string): boolean {
  const text = readStored(from)
  return text !== null && writeStored(to, text) && writeStored(from, null)
}

export function dropUnsaved(key: string) {
  unkept.delete(key)
  writeStored(key, null)
}

/*
 * What is still being typed goes by a name of its own, such as that of a list or a person. Phones close
 * pages that nobody looks at.
 */

/** Another name of the home may have been in use when it was kept. */
const keysOf = (name: string) =>
  places()
    .flatMap(storedKeys)
    .filter((key) => key.endsWith(`/${encodeURIComponent(name)}`))

/** Null when nothing is left of it. */
export function keepTyped(name: string, record: object | null) {
  const place = unsavedPlace()
  keysOf(name).forEach(dropUnsaved)
  if (!place) return
  const key = place + encodeURIComponent(name)
  if (record) keepUnsaved(key, record)
  // What this device couldn't keep has no entry.
  else dropUnsaved(key)
}

export function readTyped(name: string): Record<string, unknown> {
  const [key] = keysOf(name)
  return key ? readStoredJson<Record<string, unknown>>(key, isRecord, {}) : {}
}

/** The names under which something is kept for the signed-in user. */
export const typedNames = () =>
  unsavedHere().map(([key]) => decodeURIComponent(key.slice(key.lastIndexOf('/') + 1)))

/** A person signs out of a hub, or of the cloud account with all the homes behind it. */
type SignIn = 'hub' | 'cloud'

const endingWith = (signIns: SignIn[]) =>
  signIns
    .flatMap((signIn) => (signIn === 'cloud' ? cloudAccount() : places()))
    .flatMap((place) => [
      ...storedKeys(place),
      ...[...unkept].filter((key) => key.startsWith(place)),
    ])

/** Asks whoever would lose something by signing out. */
export async function maySignOut(...signIns: SignIn[]): Promise<boolean> {
  if (endingWith(signIns).length === 0) return true
  return confirmDialog({
    title: 'Sign out without saving?',
    message: "Some of what you wrote hasn't been saved yet and will be lost if you sign out.",
    confirmLabel: 'Sign out',
    danger: true,
  })
}

/** Right before the sign-out. */
export const forgetUnsaved = (...signIns: SignIn[]) => endingWith(signIns).forEach(dropUnsaved)

onSessionEnd(() => {
  if (unkept.size > 0)
    useToast().error("What you wrote is lost because this device couldn't store it")
  unkept.clear()
})
