import { ref } from 'vue'
import { hubErrorText } from '@/core/transport'
import { useStatusLine } from '@/ui/useStatusLine'
import { testCamera, type CameraForm } from './cameraForm'

/** Lets the hub test whether it can connect to a camera with the form's settings. */
export function useCameraTest(integrationId: () => string, form: () => CameraForm) {
  const testing = ref(false)
  const testStatus = useStatusLine()

  async function test() {
    if (testing.value) return
    testing.value = true
    testStatus.show('Testing connection...', 'neutral', Infinity)
    try {
      await testCamera(integrationId(), form())
      testStatus.show('Connection successful! Camera is compatible.', 'good', Infinity)
    } catch (error) {
      const reason = hubErrorText(error) ?? 'Connection failed. Check credentials and network.'
      testStatus.show(reason, 'bad', Infinity)
    } finally {
      testing.value = false
    }
  }

  return { testing, testStatus, test }
}
