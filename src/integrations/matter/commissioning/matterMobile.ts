import { registerPlugin } from '@capacitor/core'
import { isNativeApp } from '@/core/shells'

/** Both have to be "granted" before a device can be added. */
interface Permissions {
  bluetooth: string
  camera: string
}

interface CommissionRequest {
  mode: string
  qrCodePayload?: string
  threadDataset?: string
  wifiSsid?: string
  wifiPassword?: string
}

export interface MatterCommissioningPlugin {
  checkPermissions(): Promise<Permissions>
  requestPermissions(): Promise<Permissions>
  /** Opens the phone's own dialog. If the user closes it, `error` is "CANCELLED". */
  commissionDevice(
    request: CommissionRequest,
  ): Promise<{ success: boolean; deviceName?: string; error?: string }>
}

const plugin = registerPlugin<MatterCommissioningPlugin>('MatterCommissioning', {
  web: async () => new (await import('./MatterCommissioningWeb')).MatterCommissioningWeb(),
})

interface CommissionOptions {
  mode: string
  qrCodePayload?: string
  threadDataset?: string
  wifiCredentials?: { ssid: string; password: string }
  onProgress?: (stage: string, message: string) => void
}

export type CommissionResult =
  { success: true; deviceNames: string[] } | { success: false; error: string }

const failure = (error: string): CommissionResult => ({ success: false, error })

/**
 * Adds a new device to the phone's own Matter home. If that fails, it returns the error instead of
 * throwing it.
 */
async function commissionMatterDevice({
  wifiCredentials,
  onProgress,
  ...request
}: CommissionOptions): Promise<CommissionResult> {
  if (!isNativeApp()) {
    return failure('Native Matter commissioning requires the Android or iOS app.')
  }
  try {
    onProgress?.('permissions', 'Checking permissions…')
    let permissions = await plugin.checkPermissions()
    if (!isGranted(permissions)) {
      onProgress?.('permissions', 'Requesting permissions…')
      permissions = await plugin.requestPermissions()
    }
    if (!isGranted(permissions)) {
      return failure('Bluetooth and Camera permissions are required to add a Matter device.')
    }
    onProgress?.('native_dialog', 'Opening system Matter dialog…')
    const { success, deviceName, error } = await plugin.commissionDevice({
      ...request,
      wifiSsid: wifiCredentials?.ssid,
      wifiPassword: wifiCredentials?.password,
    })
    if (success) return { success, deviceNames: [deviceName || 'device'] }
    return failure(error || 'Native commissioning failed.')
  } catch (error) {
    console.error('[matter-mobile] commissioning error:', error)
    return failure((error as Error)?.message || 'Unknown error during Matter commissioning.')
  }
}

const isGranted = ({ bluetooth, camera }: Permissions) =>
  bluetooth === 'granted' && camera === 'granted'

export const matterMobile = {
  /**
   * Returns whether the app can add new Matter devices without the hub. Only the phone apps can.
   */
  supportsNativeMatter: isNativeApp,
  commissionMatterDevice,
}
