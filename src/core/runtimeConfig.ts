import { isDesktopShell, isNativeApp } from './shells'
import { readStored, writeStored } from './storage'

export { isDesktopShell, isNativeApp }

export type RuntimeMode = 'capacitor' | 'electron' | 'local' | 'cloud'

export interface RuntimeConfig {
  mode: RuntimeMode
  apiUrl: string
  wsUrl: string
  cloudApiUrl: string
  /** See `chosenHub`. */
  hub?: string
  /** With it the form of a new camera begins; empty where nobody has set one. */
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
/** Where the configuration leads by itself. */
let ownUrls: Pick<RuntimeConfig, 'apiUrl' | 'wsUrl' | 'hub'>
let cloudSocket = CLOUD_SOCKET

export async function loadRuntimeConfig(): Promise<RuntimeConfig> {
  if (config) return config
  let loaded: RuntimeConfig
  try {
    const signal = AbortSignal.timeout(CONFIG_TIMEOUT)
    const response = await fetch('/config.json', { cache: 'no-cache', signal })
    const file = (await response.json()) as ConfigFile
    loaded = fromFile(file)
    if (typeof file.cameraPassword === 'string') loaded.cameraPassword = file.cameraPassword
    applyStoredHub(loaded)
    console.log(`[RuntimeConfig] Mode: ${loaded.mode}`)
    console.log(`[RuntimeConfig] API URL: ${loaded.apiUrl}`)
    console.log(`[RuntimeConfig] WS URL: ${loaded.wsUrl}`)
  } catch (error) {
    console.error('[RuntimeConfig] Failed to load config, using defaults:', error)
    loaded = defaults()
    applyStoredHub(loaded)
  }
  // Two early callers must end up with the same object.
  config ??= loaded
  return config
}

export function getRuntimeConfig(): RuntimeConfig {
  if (!config) throw new Error('Runtime config not loaded. Call loadRuntimeConfig() first.')
  return config
}

/**
 * Points this and later runs at another hub, and answers the way back. Open connections are the
 * caller's to renew.
 */
export function setActiveHub(ip: string, port: number): () => void {
  const stored = [HUB_IP_KEY, HUB_PORT_KEY].map((key) => [key, readStored(key)] as const)
  const goBack = visitHub(hubHost(ip, port))
  writeStored(HUB_IP_KEY, ip)
  writeStored(HUB_PORT_KEY, String(port))
  const { apiUrl, wsUrl } = getRuntimeConfig()
  console.log(`[RuntimeConfig] Active hub set → API: ${apiUrl}  WS: ${wsUrl}`)
  return () => {
    goBack()
    for (const [key, value] of stored) writeStored(key, value)
  }
}

/** The same for this run only, with a hub as `chosenHub` names it. */
export function visitHub(hub: string): () => void {
  const current = getRuntimeConfig()
  const before = { hub: undefined, ...current }
  if (hub) {
    pointAt(current, hub)
    if (current.mode === 'capacitor' || current.mode === 'cloud') {
      current.mode = isDesktopShell() ? 'electron' : 'local'
    }
  } else Object.assign(current, ownUrls)
  return () => Object.assign(current, before)
}

/** Where the hub is that serves this page. Null when the page comes from elsewhere, or leads there. */
export function hubOfPage(): { ip: string; port: number } | null {
  const { hostname, port, protocol } = window.location
  if (isNativeApp() || !isLocalMode() || !config?.apiUrl.startsWith('/') || !hostname) return null
  return { ip: hostname, port: Number(port) || (protocol === 'https:' ? 443 : 80) }
}

/** For the rest of this run hubs are reached through the cloud service. Answers the way back. */
export function enterCloudMode(): () => void {
  const current = getRuntimeConfig()
  const before = { ...current }
  Object.assign(current, { mode: 'cloud', apiUrl: current.cloudApiUrl, wsUrl: cloudSocket })
  return () => Object.assign(current, before)
}

/** `{ip}:{port}` of the hub that somebody chose; empty for the one that the configuration names. */
export const chosenHub = () => config?.hub ?? ''

export const isLocalMode = () => config?.mode === 'local' || config?.mode === 'electron'
export const isCloudMode = () => config?.mode === 'cloud'

export function isLocalHostname(host = pageHost()): boolean {
  return (
    host === 'localhost' ||
    host === '127.0.0.1' ||
    host.endsWith('.local') ||
    /^(192\.168\.|10\.|172\.(1[6-9]|2\d|3[01])\.)/.test(host)
  )
}

/** Started as a wall panel: by its address, or because it was paired earlier. */
export function isPanelDevice(): boolean {
  if (!isNativeApp()) return false
  const query = new URLSearchParams(window.location.search)
  if (query.get('mode') === 'panel' || query.get('panel') === '1') return true
  return Boolean(readStored('touch_device_token'))
}

/** Where pictures and other files that the hub serves are found. */
export function getHubBaseUrl(): string {
  const { apiUrl, wsUrl } = getRuntimeConfig()
  if (!isLocalMode() || !apiUrl.startsWith('/')) return apiUrl
  const port = /:(\d+)/.exec(wsUrl)?.[1] ?? DEFAULT_HUB_PORT
  return `http://${pageHost() || 'localhost'}:${port}`
}

const pageHost = () => window.location.hostname

function fromFile(file: ConfigFile): RuntimeConfig {
  const mode = chooseMode(file.mode)
  cloudSocket = file.cloud?.wsUrl ?? CLOUD_SOCKET
  if (mode === 'capacitor') {
    return { mode, apiUrl: '', wsUrl: '', cloudApiUrl: file.cloud?.apiUrl ?? CLOUD_API }
  }
  const cloud = section(file.cloud)
  if (mode === 'cloud') {
    return { mode, apiUrl: cloud.apiUrl, wsUrl: cloud.wsUrl ?? '', cloudApiUrl: cloud.apiUrl }
  }
  const local = section(file.local)
  if (typeof local.wsUrl !== 'string') throw new Error('config.json has no local.wsUrl')
  return {
    mode,
    apiUrl: local.apiUrl,
    wsUrl: local.wsUrl.replace('localhost', pageHost() || 'localhost'),
    cloudApiUrl: cloud.apiUrl,
  }
}

function section(urls: Addresses | undefined): Addresses {
  if (typeof urls?.apiUrl !== 'string') {
    throw new Error('config.json lacks the addresses that its mode needs')
  }
  return urls
}

function defaults(): RuntimeConfig {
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
  ownUrls = { apiUrl: target.apiUrl, wsUrl: target.wsUrl, hub: undefined }
  if (target.mode === 'cloud') return
  const ip = readStored(HUB_IP_KEY)
  const port = Number(readStored(HUB_PORT_KEY) ?? Number.NaN)
  if (!ip || !Number.isFinite(port) || port <= 0) return
  try {
    pointAt(target, hubHost(ip, port))
  } catch {
    // A damaged entry is as good as none.
  }
}

function pointAt(target: RuntimeConfig, hub: string) {
  target.hub = hub
  target.apiUrl = hubApi(hub)
  target.wsUrl = `ws://${hub}`
}

export const hubApi = (hub: string) => `http://${hub}/api`

/**
 * `{ip}:{port}` for an address. Addresses are typed, stored and announced on the network, so
 * whatever is more than a host name is refused: it could lead tokens elsewhere.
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
