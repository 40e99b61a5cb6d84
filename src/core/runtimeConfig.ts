import { isDesktopShell, isNativeApp } from './shells'
import { readStored, writeStored } from './storage'

export { isDesktopShell, isNativeApp }

export type RuntimeMode = 'capacitor' | 'electron' | 'local' | 'cloud'

export interface RuntimeConfig {
  mode: RuntimeMode
  apiUrl: string
  wsUrl: string
  cloudApiUrl: string
  /** The hub that the user has chosen, see `chosenHub`. */
  hub?: string
  /** The password with which the form for a new camera begins, if the configuration has one. */
  cameraPassword?: string
}

interface Addresses {
  apiUrl: string
  wsUrl?: string
}

interface ConfigFile {
  mode?: string
  local?: Addresses
  cloud?: Addresses
  cameraPassword?: unknown
}

export const DEFAULT_HUB_PORT = 16161

const CLOUD_API = 'https://cloud.yavo.example:3002'
const CLOUD_SOCKET = 'wss://cloud.yavo.example:3002'
const CONFIG_TIMEOUT = 10_000
const HUB_IP_KEY = 'yavo_active_hub_ip'
const HUB_PORT_KEY = 'yavo_active_hub_port'

let config: RuntimeConfig | null = null
/** The addresses from the configuration, which are used until the user chooses another hub. */
let configuredUrls: Pick<RuntimeConfig, 'apiUrl' | 'wsUrl' | 'hub'>
let cloudSocket = CLOUD_SOCKET

export async function loadRuntimeConfig(): Promise<RuntimeConfig> {
  if (config) return config
  let loaded: RuntimeConfig
  try {
    const signal = AbortSignal.timeout(CONFIG_TIMEOUT)
    const response = await fetch('/config.json', { cache: 'no-cache', signal })
    const file = (await response.json()) as ConfigFile
    loaded = parseConfigFile(file)
    if (typeof file.cameraPassword === 'string') loaded.cameraPassword = file.cameraPassword
    applyStoredHub(loaded)
    console.log(`[RuntimeConfig] Mode: ${loaded.mode}`)
    console.log(`[RuntimeConfig] API URL: ${loaded.apiUrl}`)
    console.log(`[RuntimeConfig] WS URL: ${loaded.wsUrl}`)
  } catch (error) {
    console.error('[RuntimeConfig] Failed to load config, using defaults:', error)
    loaded = defaultConfig()
    applyStoredHub(loaded)
  }
  // If two callers load the configuration at the same time, both must get the same object.
  config ??= loaded
  return config
}

export function getRuntimeConfig(): RuntimeConfig {
  if (!config) throw new Error('Runtime config not loaded. Call loadRuntimeConfig() first.')
  return config
}

/**
 * Changes to another hub, for this and later runs of the app. The caller has to renew open
 * connections. Returns a function that changes back.
 */
export function setActiveHub(ip: string, port: number): () => void {
  const previousEntries = [HUB_IP_KEY, HUB_PORT_KEY].map((key) => [key, readStored(key)] as const)
  const restoreHub = setTemporaryHub(hubHost(ip, port))
  writeStored(HUB_IP_KEY, ip)
  writeStored(HUB_PORT_KEY, String(port))
  const { apiUrl, wsUrl } = getRuntimeConfig()
  console.log(`[RuntimeConfig] Active hub set → API: ${apiUrl}  WS: ${wsUrl}`)
  return () => {
    restoreHub()
    for (const [key, value] of previousEntries) writeStored(key, value)
  }
}

/**
 * Changes to another hub for this run only. `hub` is `{ip}:{port}`, or empty for the hub from the
 * configuration. Returns a function that changes back.
 */
export function setTemporaryHub(hub: string): () => void {
  const current = getRuntimeConfig()
  const previousConfig = { hub: undefined, ...current }
  if (hub) {
    setHubUrls(current, hub)
    if (current.mode === 'capacitor' || current.mode === 'cloud') {
      current.mode = isDesktopShell() ? 'electron' : 'local'
    }
  } else Object.assign(current, configuredUrls)
  return () => Object.assign(current, previousConfig)
}

/**
 * Returns the address of the hub that serves this page. Null if the page wasn't served by a hub, or
 * if the app uses another hub.
 */
export function hubServingPage(): { ip: string; port: number } | null {
  const { hostname, port, protocol } = window.location
  if (isNativeApp() || !isLocalMode() || !config?.apiUrl.startsWith('/') || !hostname) return null
  return { ip: hostname, port: Number(port) || (protocol === 'https:' ? 443 : 80) }
}

/**
 * Changes to cloud mode for the rest of this run: hubs are then reached through the cloud service.
 * Returns a function that changes back.
 */
export function enterCloudMode(): () => void {
  const current = getRuntimeConfig()
  const previousConfig = { ...current }
  Object.assign(current, { mode: 'cloud', apiUrl: current.cloudApiUrl, wsUrl: cloudSocket })
  return () => Object.assign(current, previousConfig)
}

/**
 * Returns `{ip}:{port}` of the hub that the user has chosen. Empty if the app uses the hub from the
 * configuration.
 */
export const chosenHub = () => config?.hub ?? ''

export const isLocalMode = () => config?.mode === 'local' || config?.mode === 'electron'
export const isCloudMode = () => config?.mode === 'cloud'

/** True if the page was configured for a hub, but has changed to cloud mode since. */
export const hasEnteredCloudMode = () =>
  isCloudMode() && configuredUrls.apiUrl !== config?.cloudApiUrl

export function isLocalHostname(host = pageHost()): boolean {
  return (
    host === 'localhost' ||
    host === '127.0.0.1' ||
    host.endsWith('.local') ||
    /^(192\.168\.|10\.|172\.(1[6-9]|2\d|3[01])\.)/.test(host)
  )
}

/**
 * True if the phone app serves as a wall panel: the page's address says so, or the device was
 * paired earlier.
 */
export function isPanelDevice(): boolean {
  if (!isNativeApp()) return false
  const query = new URLSearchParams(window.location.search)
  if (query.get('mode') === 'panel' || query.get('panel') === '1') return true
  return Boolean(readStored('touch_device_token'))
}

/** Returns the base address for pictures and other files of the hub. */
export function getHubBaseUrl(): string {
  const { apiUrl, wsUrl } = getRuntimeConfig()
  if (!isLocalMode() || !apiUrl.startsWith('/')) return apiUrl
  const port = /:(\d+)/.exec(wsUrl)?.[1] ?? DEFAULT_HUB_PORT
  return `http://${pageHost() || 'localhost'}:${port}`
}

const pageHost = () => window.location.hostname

function parseConfigFile(file: ConfigFile): RuntimeConfig {
  const mode = chooseMode(file.mode)
  cloudSocket = file.cloud?.wsUrl ?? CLOUD_SOCKET
  if (mode === 'capacitor') {
    return { mode, apiUrl: '', wsUrl: '', cloudApiUrl: file.cloud?.apiUrl ?? CLOUD_API }
  }
  const cloud = requireAddresses(file.cloud)
  if (mode === 'cloud') {
    return { mode, apiUrl: cloud.apiUrl, wsUrl: cloud.wsUrl ?? '', cloudApiUrl: cloud.apiUrl }
  }
  const local = requireAddresses(file.local)
  if (typeof local.wsUrl !== 'string') throw new Error('config.json has no local.wsUrl')
  return {
    mode,
    apiUrl: local.apiUrl,
    wsUrl: local.wsUrl.replace('localhost', pageHost() || 'localhost'),
    cloudApiUrl: cloud.apiUrl,
  }
}

function requireAddresses(urls: Addresses | undefined): Addresses {
  if (typeof urls?.apiUrl !== 'string') {
    throw new Error('config.json lacks the addresses that its mode needs')
  }
  return urls
}

function defaultConfig(): RuntimeConfig {
  const mode = chooseMode('auto')
  const cloudApiUrl = CLOUD_API
  if (mode === 'capacitor') return { mode, apiUrl: '', wsUrl: '', cloudApiUrl }
  if (mode === 'cloud') return { mode, apiUrl: CLOUD_API, wsUrl: CLOUD_SOCKET, cloudApiUrl }
  const wsUrl = `ws://${pageHost() || 'localhost'}:${DEFAULT_HUB_PORT}`
  return { mode, apiUrl: '/api', wsUrl, cloudApiUrl }
}

function chooseMode(fileMode: string | undefined): RuntimeMode {
  if (isNativeApp()) return 'capacitor'
  if (isDesktopShell()) return 'electron'
  if (fileMode === 'auto') return isLocalHostname() ? 'local' : 'cloud'
  return fileMode === 'local' ? 'local' : 'cloud'
}

function applyStoredHub(target: RuntimeConfig) {
  configuredUrls = { apiUrl: target.apiUrl, wsUrl: target.wsUrl, hub: undefined }
  if (target.mode === 'cloud') return
  const ip = readStored(HUB_IP_KEY)
  const port = Number(readStored(HUB_PORT_KEY) ?? Number.NaN)
  if (!ip || !Number.isFinite(port) || port <= 0) return
  try {
    setHubUrls(target, hubHost(ip, port))
  } catch {
    // The stored address is invalid, so the app uses the hub from the configuration.
  }
}

function setHubUrls(target: RuntimeConfig, hub: string) {
  target.hub = hub
  target.apiUrl = hubApiUrl(hub)
  target.wsUrl = `ws://${hub}`
}

export const hubApiUrl = (hub: string) => `http://${hub}/api`

/**
 * Returns `{ip}:{port}`. Throws if `ip` isn't a host name or IP address. This matters because the
 * user may have typed `ip`, or any device in the network may have announced it. A text such as
 * `other.example/?` would send tokens to another server.
 */
export function hubHost(ip: string, port: number): string {
  if (
    !/^([\w.-]+|\[[\da-f:.]+\])$/i.test(ip) ||
    !Number.isInteger(port) ||
    port < 1 ||
    port > 65535
  ) {
    throw new Error(`Not a hub address: ${ip}:${port}`)
  }
  return `${ip}:${port}`
}
