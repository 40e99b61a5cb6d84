import { isRecord } from '@/core/hubList'
import { readStoredJson } from '@/core/storage'
import { dropUnsaved, keepUnsaved, unsavedHere, unsavedPlace } from '@/core/unsaved'

/** What is being entered into a list. */
export interface Entry {
  name: string
  /** Entered while the hub still adds the one before, or refused with it. */
  waiting: string[]
}

/*
 * In a shop there is often no reception, and phones close pages that nobody looks at: what the hub
 * doesn't have yet is kept on the device.
 */

const nameOf = (listId: string) => `list-${encodeURIComponent(listId)}`

export function readEntry(listId: string): Entry {
  const [key] = unsavedHere().find(([place]) => place.endsWith(`/${nameOf(listId)}`)) ?? []
  if (!key) return { name: '', waiting: [] }
  const { name, waiting } = readStoredJson<Record<string, unknown>>(key, isRecord, {})
  // It is kept anew, also where the home has got another name since.
  dropUnsaved(key)
  return {
    name: typeof name === 'string' ? name : '',
    waiting: Array.isArray(waiting) ? waiting.map(String) : [],
  }
}

export function keepEntry(listId: string, { name, waiting }: Entry) {
  const place = unsavedPlace()
  if (!place) return
  const key = place + nameOf(listId)
  if (name.trim() || waiting.length > 0) keepUnsaved(key, { name, waiting })
  else dropUnsaved(key)
}
