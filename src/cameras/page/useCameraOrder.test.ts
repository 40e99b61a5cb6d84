// @vitest-environment node
import { expect, test } from 'vitest'
import { apiSend } from '@/core/transport'
import { hub, runHub, signIn } from '../../../tests/storeHub'
import { useCamerasStore } from '../useCamerasStore'
import { useCameraOrder } from './useCameraOrder'

runHub()

test('a new order leaves alone what a colleague has made secret, and nothing of a lost save', async () => {
  await signIn()
  const store = useCamerasStore()
  await store.initialize()
  await store.verifySecretPin('246810')
  const order = useCameraOrder()
  order.begin()
  const [first, second, ...others] = order.cameras!
  const stored = () =>
    hub.home.cameras
      .toSorted((one, other) => one.displayOrder! - other.displayOrder!)
      .map(({ cameraId, secret }) => [cameraId, Boolean(secret)])

  order.arrange([second!, first!, ...others])
  order.toggleSecret(second!.cameraId)
  hub.faults.lose('PUT /cameras/order')
  await order.save()
  expect(stored()[0]).toEqual([second!.cameraId, true])

  const theirs = { cameraId: first!.cameraId, displayOrder: 1, secret: true }
  await apiSend('PUT', '/cameras/order', { cameras: [theirs] })
  order.arrange([first!, second!, ...others])
  await order.save()
  expect(order.cameras).toBeNull()
  expect(stored().slice(0, 2)).toEqual([
    [first!.cameraId, true],
    [second!.cameraId, false],
  ])
})
