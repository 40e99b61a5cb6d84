import { apiBaseUrl, hubFileUrl } from '@/core/hubFileUrl'
import { publicServices } from '@/core/publicServices'
import { nativePlugin } from '@/core/shells'

const APK_MIME_TYPE = 'application/vnd.android.package-archive'

/**
 * Returns the address of the latest app: the one that the hub names, or else the one that was set
 * for this build.
 */
async function appPackageUrl(): Promise<string> {
  const hubUrl = apiBaseUrl()
  // Send no token, so that a panel whose pairing has ended can be updated, too.
  const answer = await fetch(`${hubUrl.href.replace(/\/$/, '')}/touch-panels/apk-update-url`)
    .then((response) => (response.ok ? response.json() : null))
    .catch(() => null)
  const updateUrl = (answer as { url?: unknown } | null)?.url || publicServices.panelApp
  const address = hubFileUrl(updateUrl)
  if (!address) throw new Error('No address for updates is set')
  // Only accept an app from the home's own hub or over HTTPS. Otherwise an attacker in the network
  // could replace the app during the download.
  if (address.protocol !== 'https:' && address.origin !== hubUrl.origin) {
    throw new Error("The address for updates isn't secure")
  }
  return address.href
}

/** Downloads the latest app and opens it. The system's installer checks its signature. */
export async function installAppUpdate(
  path: string,
  { onDownload, onInstall }: { onDownload: () => void; onInstall: () => void },
) {
  const filesystem = nativePlugin('Filesystem')
  const fileOpener = nativePlugin('FileOpener')
  if (!filesystem || !fileOpener) throw new Error('This app cannot install updates')
  const url = await appPackageUrl()
  onDownload()
  const file = { path, directory: 'CACHE' } as const
  await filesystem.downloadFile({ ...file, url })
  const { uri } = await filesystem.getUri(file)
  onInstall()
  await fileOpener.open({ filePath: uri, contentType: APK_MIME_TYPE, openWithDefault: true })
}
