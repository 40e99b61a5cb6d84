import { loadSavedConnections } from '@/core/connect/savedConnections'
import { hubServingPage } from '@/core/runtimeConfig'
import { hubPictureUrl } from '@/shell/pictures'

/** Host names and addresses that are only valid on one device or in one network. */
const LOCAL_HOST =
  /^(localhost|.+\.local|(127|10)(\.\d+){3}|192\.168(\.\d+){2}|172\.(1[6-9]|2\d|3[01])(\.\d+){2}|\[(::1|f[cd].*|fe[89ab].*)\])$/

/**
 * Returns the address from which this device can load a picture of a note. The stored address may
 * only work where the picture was inserted, such as `http://192.168.1.5/…` at home. So if its host
 * is local, a saved hub or the hub that serves this page, it is replaced by the address under which
 * this device reaches the hub. Pictures of other websites keep their address.
 */
export async function notePictureUrl(address: string | null): Promise<string | null> {
  const url = hubPictureUrl(address)
  if (!url?.startsWith('http')) return url
  const { hostname, pathname, search } = new URL(url)
  const isHome =
    LOCAL_HOST.test(hostname) || hostname === hubServingPage()?.ip || (await isSavedHub(hostname))
  return isHome ? hubPictureUrl(pathname + search) : url
}

const isSavedHub = async (hostname: string) =>
  (await loadSavedConnections()).some(({ ip }) => ip.toLowerCase() === hostname)
