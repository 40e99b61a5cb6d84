/*
 * Checks that a camera widget requests a snapshot only in button mode and only if the device has
 * an endpoint. The mocked request fails, so the camera's name has to appear without a picture.
 */
import { flushPromises, mount } from '@vue/test-utils'
import { createPinia } from 'pinia'
import { expect, test, vi } from 'vitest'
import { apiClient } from '@/core/transport'
import { normalizeDevice } from '@/devices/model/normalizers'
import CameraDeviceWidget from './CameraDeviceWidget.vue'

vi.mock('@/core/transport', () => ({
  apiJson: () => Promise.resolve([]),
  apiClient: { get: vi.fn().mockRejectedValue(new Error('Offline')) },
}))

// The slash in `cam/7` must be encoded as `%2F` to stay within one path segment.
test.each([
  ['button', { protocolEndpointId: 'cam/7' }, ['/cameras/cam%2F7/snapshot']],
  ['grid', { protocolEndpointId: 'cam/7' }, []],
  ['button', null, []],
] as const)(
  'a camera in %s mode with the endpoint %o loads only the picture that it shows',
  async (mode, endpoint, paths) => {
    // The mock is shared by the rows; this drops earlier calls but keeps the rejection.
    vi.mocked(apiClient.get).mockClear()
    const device = normalizeDevice({ id: 'c', deviceName: 'Garden', endpoint })
    const camera = mount(CameraDeviceWidget, {
      props: { device, mode },
      global: { plugins: [createPinia()] },
    })
    await vi.dynamicImportSettled()
    await flushPromises()
    expect(vi.mocked(apiClient.get).mock.calls.map(([path]) => path)).toEqual(paths)
    expect(camera.text()).toContain('Garden')
    camera.unmount()
  },
)
