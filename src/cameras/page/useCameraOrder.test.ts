// @vitest-environment node
import { expect, test } from 'vitest'
import { apiSend } from '@/core/transport'
import { hub, runHub, signIn } from '../../../tests/storeHub'
import { useCamerasStore } from '../useCamerasStore'
import { useCameraOrder } from './useCameraOrder'

runHub()

test('saving the order keeps what another user has changed, even after a save without a response', async () => {
  await signIn()
  const store = useCamerasStore()
  await store.initialize()
  // Without the PIN, `toggleSecret` would ignore a locked camera.
  await store.verifySecretPin('246810')
  const order = useCameraOrder()
  order.startEditing()
  const [first, second, ...others] = order.cameras!
  const stored = () =>
    hub.home.cameras
      .toSorted((one, other) => one.displayOrder! - other.displayOrder!)
      .map(({ cameraId, secret }) => [cameraId, Boolean(secret)])

  order.setOrder([second!, first!, ...others])
  order.toggleSecret(second!.cameraId)
  // The hub stores the list and only its response gets lost, so `stored` shows the change although
  // the save failed. Editing goes on, and the list is kept among the sent ones.
  hub.faults.lose('PUT /cameras/order')
  await order.save()
  expect(stored()[0]).toEqual([second!.cameraId, true])

  const theirs = { cameraId: first!.cameraId, displayOrder: 1, secret: true }
  await apiSend('PUT', '/cameras/order', { cameras: [theirs] })
  // These objects date from before the toggle, so `second` isn't secret in this list. Only the
  // list sent earlier tells the merge that the hub's mark on `second` was the user's own and can
  // go, while the mark on `first` is somebody else's and stays.
  order.setOrder([first!, second!, ...others])
  await order.save()
  expect(order.cameras).toBeNull()
  expect(stored().slice(0, 2)).toEqual([
    [first!.cameraId, true],
    [second!.cameraId, false],
  ])
})

test('finishing sends a changed order, but nothing if nothing was changed', async () => {
  await signIn()
  const store = useCamerasStore()
  await store.initialize()
  const order = useCameraOrder()
  const sent = () => hub.journal.of('PUT /cameras/order').length
  order.startEditing()
  await order.finishEditing()
  expect([order.cameras, sent()]).toEqual([null, 0])

  order.startEditing()
  // No PIN was entered here, so a camera that is already secret could be locked.
  const { cameraId } = order.cameras!.find(({ secret }) => !secret)!
  order.toggleSecret(cameraId)
  hub.faults.fail('PUT /cameras/order', 503, { error: 'The hub is busy' })
  await order.finishEditing()
  expect(order.cameras).not.toBeNull()
  // `isChanged` stays true after the failure, so finishing again sends the list once more.
  await order.finishEditing()
  expect(order.cameras).toBeNull()
  expect(hub.home.cameras.find((camera) => camera.cameraId === cameraId)!.secret).toBe(true)
})
