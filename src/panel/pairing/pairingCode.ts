import { isRecord } from '@/core/hubList'
import { DEFAULT_HUB_PORT } from '@/core/runtimeConfig'

export interface PairingCode {
  token: string
  /** Where the code leads, when it names a hub. */
  hub?: { ip: string; port: number }
}

/** A pairing code is a bare token, or names the hub as well. */
export function readPairingCode(text: string): PairingCode {
  try {
    const code: unknown = JSON.parse(text)
    if (isRecord(code) && typeof code.token === 'string' && code.token) {
      const hub = hubAt(String(code.hub))
      if (hub) return { token: code.token, hub }
    }
  } catch {
    // It is the token itself.
  }
  return { token: text }
}

/** Only what names a host and nothing else: anybody can print a code. */
function hubAt(address: string): PairingCode['hub'] | null {
  const { protocol, hostname, port, origin, href } = new URL(address)
  if (!/^https?:$/.test(protocol) || href !== `${origin}/`) return null
  return { ip: hostname, port: Number(port) || DEFAULT_HUB_PORT }
}
