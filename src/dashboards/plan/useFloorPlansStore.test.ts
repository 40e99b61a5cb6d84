// @vitest-environment node
import { beforeEach, expect, test } from 'vitest'
import { hub, runHub, signIn } from '../../../tests/storeHub'
import { useFloorPlansStore } from './useFloorPlansStore'

runHub()
beforeEach(() => signIn())

test('a deleted floor plan is no longer shown, but one that was uploaded during the request is', async () => {
  const store = useFloorPlansStore()
  await store.load('floor-plan')
  expect(store.plans.get('floor-plan')).toBeTruthy()
  hub.faults.fail('GET /dashboards/floor-plan/floor-plans', 200, [], 2)
  await store.load('floor-plan')
  expect(store.plans.get('floor-plan')).toBeNull()

  // `load` runs up to its first `await` at once, so it has noted null as the known plan before the
  // next line sets one. The empty answer then finds a different value in the map and leaves it
  // alone.
  const loaded = store.load('floor-plan')
  store.plans.set('floor-plan', { name: 'New' })
  await loaded
  expect(store.plans.get('floor-plan')).toEqual({ name: 'New' })
})
