import type { ApiOptions } from './transport'

/** What a request shows the hub. */
export interface Credential {
  token: string
  /**
   * Hears that the hub refused it. Answers the token to ask once more with, where there is one. Raises
   * that the home can't be reached, where it wasn't the home that refused.
   */
  refused: () => Promise<string | null>
}

interface HandedIn {
  /** Undefined while this device serves a person; null for a panel that has lost its token. */
  panel?: () => Credential | null | undefined
  person?: () => Credential | null
  relay?: {
    whenOpen: () => Promise<boolean>
    fetch: (url: string, options: ApiOptions) => Promise<Response>
  }
}

/**
 * What requests need of some stores. Their own modules hand it in, since every store stands on the
 * transport, which knows none of them.
 */
export const handedIn: HandedIn = {}
