import type { ApiOptions } from './transport'

/** The token with which a request authenticates. */
export interface Credential {
  token: string
  /**
   * Called when the hub has refused the token. Returns a new token to repeat the request with, or
   * null if there is none. Throws if the refusal didn't come from the home's own hub, because then
   * the home can't be reached.
   */
  onRefused: () => Promise<string | null>
}

interface TransportHooks {
  /**
   * Returns undefined if this device is not a panel, and null if it is a panel that has lost its
   * token.
   */
  panelCredential?: () => Credential | null | undefined
  userCredential?: () => Credential | null
  relay?: {
    whenOpen: () => Promise<boolean>
    fetch: (url: string, options: ApiOptions) => Promise<Response>
  }
}

/**
 * The functions of the stores that `transport.ts` uses. It can't import the stores, because the
 * stores import `transport.ts`. So each store sets its functions here when its module is loaded.
 */
export const transportHooks: TransportHooks = {}
