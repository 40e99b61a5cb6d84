import { isRecord } from '@/core/parseRecords'
import { DEFAULT_HUB_PORT } from '@/core/runtimeConfig'

export interface PairingCode {
  token: string
  /** The hub's address, if the code contains it. */
  hub?: { ip: string; port: number }
}

/** Reads a pairing code. It is either a plain token, or JSON with a token and the hub's address. */
export function readPairingCode(text: string): PairingCode {
  try {
    const code: unknown = JSON.parse(text)
    if (isRecord(code) && typeof code.token === 'string' && code.token) {
      const hub = parseHubAddress(String(code.hub))
      if (hub) return { token: code.token, hub }
    }
  } catch {
    // This isn't JSON with a valid address, so the whole text is the token.
  }
  return { token: text }
}

/**
 * Reads the host and port from a hub's address. Returns null if the address also contains a login,
 * path or query: a hub's address has none, and the QR code may come from a stranger.
 */
function parseHubAddress(address: string): PairingCode['hub'] | null {
  const { protocol, hostname, port, origin, href } = new URL(address)
  if (!/^https?:$/.test(protocol) || href !== `${origin}/`) return null
  return { ip: hostname, port: Number(port) || DEFAULT_HUB_PORT }
}
