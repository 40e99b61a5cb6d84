/*
 * The interfaces that the phone app and the desktop app add to the page. Both are separate
 * programs. Only the members that are used here are declared.
 */

export interface NativeBridge {
  isNativePlatform?: () => boolean
  Plugins?: Partial<NativePlugins>
}

/** The phone app's plugins. Older versions of the app lack some of them. */
interface NativePlugins {
  Preferences: NativePreferences
  ZeroConf: ServiceBrowser
  ScreenBrightness: { setBrightness: (options: { brightness: number }) => Promise<unknown> }
  TextToSpeech: {
    speak: (options: {
      text: string
      lang: string
      rate: number
      pitch: number
      volume: number
    }) => Promise<unknown>
    stop: () => Promise<unknown>
  }
  Filesystem: {
    downloadFile: (options: CacheFile & { url: string }) => Promise<unknown>
    getUri: (options: CacheFile) => Promise<{ uri: string }>
    /** `writeFile` and `appendFile` take the content as base64. */
    writeFile: (options: SharedFile & { data: string; recursive: boolean }) => Promise<unknown>
    appendFile: (options: SharedFile & { data: string }) => Promise<unknown>
    deleteFile: (options: SharedFile) => Promise<unknown>
  }
  FileOpener: {
    open: (options: {
      filePath: string
      contentType: string
      openWithDefault: boolean
    }) => Promise<unknown>
  }
  Sensors: SensorPlugin
}

interface CacheFile {
  path: string
  directory: 'CACHE'
}

/** A file that people find with their phone's own file manager. */
interface SharedFile {
  path: string
  directory: 'DOCUMENTS'
}

export type SensorKind = 'AMBIENT_LIGHT' | 'PROXIMITY' | 'TEMPERATURE' | 'RELATIVE_HUMIDITY'

export interface SensorPlugin {
  getAvailableSensors: () => Promise<{ sensors: string[] }>
  init: (options: { type: SensorKind; delay: 'NORMAL' }) => Promise<unknown>
  addListener: (
    type: SensorKind,
    listener: (reading: { values: number[] }) => void,
  ) => Promise<{ remove: () => Promise<unknown> }>
  start: (options: { type: SensorKind }) => Promise<unknown>
  stop: (options: { type: SensorKind }) => Promise<unknown>
}

/** The phone app's own storage. It stays when the phone clears the storage of web pages. */
export interface NativePreferences {
  get: (options: { key: string }) => Promise<{ value: string | null }>
  set: (options: { key: string; value: string }) => Promise<void>
  remove: (options: { key: string }) => Promise<void>
}

/** Finds services that announce themselves in the local network (mDNS). */
export interface ServiceBrowser {
  watch: (
    request: ServiceType,
    listener: (event: { action: string; service?: AnnouncedService } | null) => void,
  ) => Promise<unknown>
  unwatch: (request: ServiceType) => Promise<unknown>
}

export interface ServiceType {
  type: string
  domain: string
}

export interface AnnouncedService {
  name?: string
  port?: number
  hostname?: string
  ipv4Addresses?: string[]
  txtRecord?: Record<string, string>
}

/** A hub as it describes itself, or as the desktop shell found it. */
export interface AnnouncedHub {
  ip: string
  port: number
  name?: string
  hubId?: string
  version?: string
}

export interface SavedHubEntry {
  id?: string
  name?: string
  ip?: string
  port?: number
  hubId?: string
  isCloud?: boolean
  lastConnected?: string
}

export interface DesktopBridge {
  getSavedHubs?: () => Promise<SavedHubEntry[]>
  saveAllHubs?: (hubs: SavedHubEntry[]) => Promise<unknown>
  saveHub?: (hub: SavedHubEntry) => Promise<unknown>
  discoverLocalHubs?: () => Promise<AnnouncedHub[]>
  onOAuthCallback?: (handler: (url: string) => void) => void
}

declare global {
  interface Window {
    Capacitor?: NativeBridge
    electronAPI?: DesktopBridge
  }
}

export function isNativeApp(): boolean {
  try {
    return window.Capacitor?.isNativePlatform?.() === true
  } catch {
    return false
  }
}

/** Returns a plugin of the phone app. Null in a browser, and in an older app that lacks it. */
export const nativePlugin = <K extends keyof NativePlugins>(name: K): NativePlugins[K] | null =>
  (isNativeApp() && window.Capacitor?.Plugins?.[name]) || null

export const nativePreferences = (): NativePreferences | null =>
  window.Capacitor?.Plugins?.Preferences ?? null

export const serviceBrowser = (): ServiceBrowser | null =>
  window.Capacitor?.Plugins?.ZeroConf ?? null

export function desktopBridge(): DesktopBridge | null {
  return window.electronAPI ?? null
}

export function isDesktopShell(): boolean {
  return desktopBridge() !== null
}

/**
 * Returns the `accept` attribute of a file field for endings such as `.ifc`. It is empty in the
 * phone app: Android converts endings to MIME types, and crashes if an ending has none. So check
 * the chosen file with `hasEnding`.
 */
export const acceptEndings = (endings: string) => (isNativeApp() ? '' : endings)

/**
 * True if a file has one of these endings. Always true in browsers, where `accept` filters the
 * files: a user who has turned that filter off has chosen another file on purpose.
 */
export const hasEnding = ({ name }: File, endings: string) =>
  !isNativeApp() || endings.split(',').some((ending) => name.toLowerCase().endsWith(ending))
