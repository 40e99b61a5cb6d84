import { apiAddress, hubAddress } from '@/core/hubAddress'
import { publicServices } from '@/core/publicServices'
import { nativePlugin } from '@/core/shells'

const PACKAGE = 'application/vnd.android.package-archive'

/** Where the hub says a new app is to be had, else where this build says. */
async function packageAddress(): Promise<string> {
  const hub = apiAddress()
  // Without a credential: a panel whose pairing is over needs a new app, too.
  const answer = await fetch(`${hub.href.replace(/\/$/, '')}/touch-panels/apk-update-url`)
    .then((response) => (response.ok ? response.json() : null))
    .catch(() => null)
  const named = (answer as { url?: unknown } | null)?.url || publicServices.panelApp
  const address = hubAddress(named)
  if (!address) throw new Error('No address for updates is set')
  // What is installed must come from the home itself or over a road that nobody can meddle with.
  if (address.protocol !== 'https:' && address.origin !== hub.origin) {
    throw new Error("The address for updates isn't secure")
  }
  return address.href
}

/** Fetches a new app and hands it to the system, whose installer checks who made it. */
export async function installAppUpdate(
  path: string,
  { onDownload, onInstall }: { onDownload: () => void; onInstall: () => void },
) {
  const files = nativePlugin('Filesystem')
  const opener = nativePlugin('FileOpener')
  if (!files || !opener) throw new Error('This app cannot install updates')
  const url = await packageAddress()
  onDownload()
  const file = { path, directory: 'CACHE' } as const
  await files.downloadFile({ ...file, url })
  const { uri } = await files.getUri(file)
  onInstall()
  await opener.open({ filePath: uri, contentType: PACKAGE, openWithDefault: true })
}
