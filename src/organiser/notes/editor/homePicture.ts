import { loadSavedConnections } from '@/core/connect/savedConnections'
import { hubPictureUrl } from '@/shell/pictures'

/** Names and addresses that lead somewhere else on every device and in every network. */
const PRIVATE =
  /^(localhost|.+\.local|(127|10)(\.\d+){3}|192\.168(\.\d+){2}|172\.(1[6-9]|2\d|3[01])(\.\d+){2}|\[(::1|f[cd].*|fe[89ab].*)\])$/

/**
 * Where a note's picture is read. Its address names the hub as the device that inserted it reached
 * it: every other device reads it from the hub that it uses itself. Pictures of websites stay there.
 */
export async function homePictureUrl(address: string | null): Promise<string | null> {
  const url = hubPictureUrl(address)
  if (!url?.startsWith('http')) return url
  const { hostname, pathname, search } = new URL(url)
  const isHome = PRIVATE.test(hostname) || (await isSavedHub(hostname))
  return isHome ? hubPictureUrl(pathname + search) : url
}

const isSavedHub = async (hostname: string) =>
  (await loadSavedConnections()).some(({ ip }) => ip.toLowerCase() === hostname)
