/*
 * Mounts the single-camera card and the camera list card on a fresh Pinia store and checks which
 * cameras they show. The transport module is mocked, so the camera list comes from a fixed answer
 * and picture requests are only recorded. Two things are compared: the camera tiles in the card
 * and the paths that were requested. Unlocking happens through the store that both cards read.
 */
import { flushPromises, mount } from '@vue/test-utils'
import { createPinia, setActivePinia } from 'pinia'
import { beforeEach, expect, test, vi } from 'vitest'
import type { Component } from 'vue'
import CameraWidget from '@/cameras/CameraWidget.vue'
import type { Camera } from '@/cameras/types'
import { useCamerasStore } from '@/cameras/useCamerasStore'
import { apiClient, apiJson } from '@/core/transport'
import type { WidgetConfig } from '../../types'
import CameraCard from './CameraCard.vue'
import CameraListCard from './CameraListCard.vue'

vi.mock('@/core/transport', () => ({ apiJson: vi.fn(), apiClient: { get: vi.fn() } }))

/**
 * The name is the id in upper case, so `gate` becomes `GATE`, while `17` stays `17`.
 */
const camera = (cameraId: string, more: Partial<Camera> = {}): Camera => ({
  cameraId,
  cameraName: cameraId.toUpperCase(),
  connected: true,
  ...more,
})
const requestedPictures = () => vi.mocked(apiClient.get).mock.calls.map(([path]) => path)

beforeEach(() => {
  setActivePinia(createPinia())
  URL.createObjectURL = () => 'blob:picture'
  URL.revokeObjectURL = () => {}
  // The reset also drops the calls recorded by the previous test, which `requestedPictures` would
  // otherwise still return.
  vi.mocked(apiClient.get)
    .mockReset()
    .mockImplementation(async () => ({ data: new Blob(['x'], { type: 'image/png' }) }))
  vi.mocked(apiJson).mockResolvedValue([
    camera('gate'),
    camera('shed', { connected: false }),
    camera('crib', { secret: true }),
    camera('17'),
  ])
})

async function show(card: Component, config: WidgetConfig) {
  const wrapper = mount(card, { props: { widget: {}, config } })
  await flushPromises()
  return wrapper
}
const shownCameraIds = (card: Awaited<ReturnType<typeof show>>) =>
  card.findAllComponents(CameraWidget).map((tile) => tile.props('cameraId'))

// The number 17 must find the camera whose id is the string `17`.
test.each([
  ['gate', 'GATE', ['/cameras/gate/snapshot']],
  ['shed', 'SHED', []],
  [17, '17', ['/cameras/17/snapshot']],
])(
  'the card for camera %j requests a picture only if the camera is connected',
  async (id, name, expectedPaths) => {
    const card = await show(CameraCard, { deviceId: id })
    expect(card.getComponent(CameraWidget).props('cameraName')).toBe(name)
    expect(requestedPictures()).toEqual(expectedPaths)
  },
)

test('a secret camera is hidden until the PIN is entered', async () => {
  const one = await show(CameraCard, { id: 'crib' })
  const list = await show(CameraListCard, {})
  expect(one.text()).toContain('Camera not found')
  expect(shownCameraIds(list)).toEqual(['gate', 'shed', '17'])
  expect(requestedPictures()).not.toContain('/cameras/crib/snapshot')

  // Both cards are already mounted, so this also checks that they react to the store without being
  // mounted again.
  useCamerasStore().secretUnlocked = true
  await flushPromises()
  expect(shownCameraIds(one)).toEqual(['crib'])
  expect(shownCameraIds(list)).toContain('crib')
  expect(requestedPictures()).toContain('/cameras/crib/snapshot')
})

test('chosen cameras are shown in their order, up to the limit', async () => {
  // The unknown id `gone` doesn't use up a place: the limit of 2 leaves `shed` and `gate`, and
  // cuts off `17`.
  const config = { cameraIds: ['shed', 'gone', 'gate', '17'], maxCameras: 2 }
  expect(shownCameraIds(await show(CameraListCard, config))).toEqual(['shed', 'gate'])
  expect((await show(CameraListCard, { cameraIds: ['gone'] })).text()).toContain('No cameras found')
})
