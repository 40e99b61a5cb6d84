import { isNativeApp, nativePreferences } from './shells'
import { readStored, writeStored } from './storage'

export type PanelPreference =
  | 'touch_panel_mode'
  | 'touch_panel_id'
  | 'touch_panel_room_id'
  | 'touch_panel_admin_pin'
  | 'touch_device_token'
  | 'touch_device_hub'
  | 'yavo_device_mode'

/**
 * Stores a panel's setting, or removes it if the value is null. The phone app has a storage of its
 * own. The value is also copied to the browser's storage, which can be read at once when the app
 * starts.
 */
export async function savePanelPreference(
  key: PanelPreference,
  value: string | null,
): Promise<void> {
  const native = isNativeApp() ? nativePreferences() : null
  if (native) await (value === null ? native.remove({ key }) : native.set({ key, value }))
  writeStored(key, value)
}

export async function loadPanelPreference(key: PanelPreference): Promise<string | null> {
  const native = isNativeApp() ? nativePreferences() : null
  return native ? (await native.get({ key })).value : readStored(key)
}
