/*
 * Keeps the list of hubs to which the user has signed in, in the phone's preferences, the desktop
 * app or the browser's storage. Each change loads the whole list, alters it and writes it back.
 * Entries are completed while loading, so callers get all required fields even from sparse desktop
 * entries. Failures don't reach the callers: an unreadable list is empty, and a failed write is
 * only logged.
 */
import { desktopBridge, isNativeApp, nativePreferences, type SavedHubEntry } from '../shells'
import { readStored, writeStored } from '../storage'

/** A hub to which the user has signed in before. */
export interface SavedConnection {
  /** `{ip}:{port}`. Entries from the desktop app may have other ids. */
  id: string
  name: string
  ip: string
  port: number
  hubId?: string
  isCloud: boolean
  /**
   * An ISO time, which decides the order in `getSavedConnections`.
   */
  lastConnected: string
}

const KEY = 'yavo_saved_connections'
const LIMIT = 20

/** Returns the saved hubs, the last used one first. */
export async function getSavedConnections(): Promise<SavedConnection[]> {
  const list = await loadSavedConnections()
  return list.sort((a, b) => connectedAt(b) - connectedAt(a))
}

export async function saveConnection(entry: Omit<SavedConnection, 'lastConnected'>): Promise<void> {
  const list = await loadSavedConnections()
  const savedEntry = { ...entry, lastConnected: new Date().toISOString() }
  const index = list.findIndex(({ id }) => id === entry.id)
  // Replacing by id avoids duplicates. A new hub goes to the front, so the limit cuts off the end:
  // the 21st hub pushes out the first one saved.
  if (index >= 0) list[index] = savedEntry
  else list.unshift(savedEntry)
  await persistSavedConnections(list.slice(0, LIMIT))
}

export async function removeSavedConnection(id: string): Promise<void> {
  const list = await loadSavedConnections()
  await persistSavedConnections(list.filter((entry) => entry.id !== id))
}

/**
 * Returns the saved hubs in the order in which they are stored. If they can't be read, the list is
 * empty.
 */
export async function loadSavedConnections(): Promise<SavedConnection[]> {
  try {
    const storedList = await readList()
    return Array.isArray(storedList) ? storedList.filter(Boolean).map(fillEntry) : []
  } catch {
    return []
  }
}

export async function persistSavedConnections(list: SavedConnection[]): Promise<void> {
  try {
    const text = JSON.stringify(list)
    // The order phone, desktop, browser must match `readList`, or a saved list would not be found
    // again.
    const native = isNativeApp() ? nativePreferences() : null
    const desktop = desktopBridge()
    if (native) await native.set({ key: KEY, value: text })
    else if (desktop?.saveHub) await desktop.saveAllHubs?.(list)
    else if (!writeStored(KEY, text)) throw new Error('The storage is full or locked')
  } catch (error) {
    console.error('[SavedConnections] Failed to persist connections:', error)
  }
}

async function readList(): Promise<unknown> {
  const native = isNativeApp() ? nativePreferences() : null
  if (native) return JSON.parse((await native.get({ key: KEY })).value ?? '[]')
  const desktop = desktopBridge()
  if (desktop?.getSavedHubs) return desktop.getSavedHubs()
  return JSON.parse(readStored(KEY) ?? '[]')
}

const fillEntry = (entry: SavedHubEntry): SavedConnection => ({
  ...entry,
  id: entry.id ?? `${entry.ip}:${entry.port}`,
  name: entry.name ?? '',
  ip: entry.ip ?? '',
  port: Number(entry.port) || 0,
  isCloud: Boolean(entry.isCloud),
  lastConnected: entry.lastConnected ?? new Date().toISOString(),
})

/**
 * An unreadable time gives `NaN`, which would break the sorting. As 0, it puts the entry last.
 */
const connectedAt = ({ lastConnected }: SavedConnection) => Date.parse(lastConnected) || 0
