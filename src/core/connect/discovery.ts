import { eachLimited } from '../async'
import { fetchHubInfo } from '../hubInfo'
import { DEFAULT_HUB_PORT, hubApiUrl, hubHost, isDesktopShell, isNativeApp } from '../runtimeConfig'
import { desktopBridge, serviceBrowser, type AnnouncedHub, type AnnouncedService } from '../shells'

export interface DiscoveredHub extends AnnouncedHub {
  /** `{ip}:{port}` */
  id: string
  name: string
  /** "manual" for an address that a person typed. */
  source: 'mdns' | 'manual'
}

const SERVICE = { type: '_zediraro._tcp.', domain: 'local.' }
const SEARCH_LIMIT_MS = 5000
const PROBE_TIMEOUT_MS = 800
const USUAL_NETS = ['192.168.1', '192.168.0', '10.0.0', '10.0.2']
const HOSTS_PER_NET = 254
/**
 * A browser opens about 256 connections at a time. Further requests would reach their timeout
 * before they are sent.
 */
const PROBES_AT_ONCE = 254

/**
 * Searches for hubs in the local network. Only the phone and desktop apps can do that: in a
 * browser, the result is empty. Never throws.
 */
export async function discoverHubs(): Promise<DiscoveredHub[]> {
  if (isNativeApp()) return searchFromPhone()
  return isDesktopShell() ? searchFromDesktop() : []
}

/** Returns the hub at an address, or null if no hub responds there. Never throws. */
export const probeHub = (ip: string, port = DEFAULT_HUB_PORT): Promise<DiscoveredHub | null> =>
  probe(ip, port)

/**
 * Listens for hubs that announce themselves by mDNS. Some hubs don't do that, and some
 * announcements get lost. So it also tries all usual addresses at the same time.
 */
async function searchFromPhone(): Promise<DiscoveredHub[]> {
  const found = new Map<string, DiscoveredHub>()
  const add = (hub: DiscoveredHub | null) => {
    if (hub && !found.has(hub.id)) found.set(hub.id, hub)
  }
  const probing = probeUsualAddresses().then((hubs) => hubs.forEach(add))
  const browser = serviceBrowser()
  try {
    if (!browser) throw new Error('The shell cannot browse for services')
    await browser.watch(SERVICE, (event) => {
      if (event?.service && event.action !== 'removed') add(parseAnnouncedHub(event.service))
    })
    await waitUpToLimit(probing)
    browser.unwatch(SERVICE).catch(() => {})
  } catch (error) {
    console.warn('[Discovery] mDNS browse failed, using the HTTP probe instead:', error)
    await probing
  }
  return [...found.values()]
}

function parseAnnouncedHub(service: AnnouncedService): DiscoveredHub | null {
  const { name, port, hostname, ipv4Addresses, txtRecord } = service
  const ip = ipv4Addresses?.[0] || hostname
  if (!ip) return null
  const { hubId, version } = txtRecord ?? {}
  return toDiscoveredHub({
    ip,
    port: port || DEFAULT_HUB_PORT,
    name: txtRecord?.name || name,
    hubId,
    version,
  })
}

async function waitUpToLimit(search: Promise<void>) {
  let timer: number | undefined
  const timeout = new Promise<void>((resolve) => {
    timer = window.setTimeout(resolve, SEARCH_LIMIT_MS)
  })
  await Promise.race([search, timeout])
  window.clearTimeout(timer)
}

async function probeUsualAddresses(): Promise<DiscoveredHub[]> {
  const ownNet = /^(\d+\.\d+\.\d+)\.\d+$/.exec(window.location.hostname)?.[1]
  const addresses = [...new Set(ownNet ? [...USUAL_NETS, ownNet] : USUAL_NETS)].flatMap((net) =>
    Array.from({ length: HOSTS_PER_NET }, (_, index) => `${net}.${index + 1}`),
  )
  const hubsByAddress = new Map<string, DiscoveredHub | null>()
  await eachLimited(addresses, PROBES_AT_ONCE, async (ip) => {
    hubsByAddress.set(ip, await probe(ip, DEFAULT_HUB_PORT, PROBE_TIMEOUT_MS))
  })
  return addresses.flatMap((ip) => hubsByAddress.get(ip) ?? [])
}

async function probe(ip: string, port: number, limitMs?: number): Promise<DiscoveredHub | null> {
  try {
    const info = await fetchHubInfo(hubApiUrl(hubHost(ip, port)), limitMs)
    return (
      info && {
        ...toDiscoveredHub({ ...info, ip, port: Number(info.port) || port }),
        id: `${ip}:${port}`,
      }
    )
  } catch {
    // `hubHost` throws if the text that the user has typed is not an address.
    return null
  }
}

async function searchFromDesktop(): Promise<DiscoveredHub[]> {
  try {
    return ((await desktopBridge()?.discoverLocalHubs?.()) ?? []).map(toDiscoveredHub)
  } catch (error) {
    console.warn('[Discovery] Desktop discovery failed:', error)
    return []
  }
}

const toDiscoveredHub = ({ ip, port, name, hubId, version }: AnnouncedHub): DiscoveredHub => ({
  id: `${ip}:${port}`,
  name: name || `ZediRaro (${ip})`,
  ip,
  // Some hubs send the port as text.
  port: Number(port),
  hubId,
  version,
  source: 'mdns',
})
