import { WebPlugin } from '@capacitor/core'
import type { MatterCommissioningPlugin } from './matterMobile'

/** Replaces the phone's plugin when the app runs in a browser. */
export class MatterCommissioningWeb extends WebPlugin implements MatterCommissioningPlugin {
  async commissionDevice() {
    return {
      success: false,
      error:
        'Native Matter commissioning not available on web. Use the manual entry method in the commissioning modal.',
    }
  }

  async checkPermissions() {
    return { bluetooth: 'granted', camera: 'granted' }
  }

  requestPermissions = this.checkPermissions
}
