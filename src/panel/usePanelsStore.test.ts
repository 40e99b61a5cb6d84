// @vitest-environment node
import { expect, test, vi } from 'vitest'
import { setHubLink } from '@/core/hubEvents'
import { hub, runHub, signIn } from '../../tests/storeHub'
import { usePanelsStore } from './usePanelsStore'

runHub()

test('changes made while the list is loading aren’t undone by its older response', async () => {
  await signIn()
  const store = usePanelsStore()
  await store.loadPanels()
  const [renamedId, deletedId] = store.panels.map(({ id }) => id)
  // Status 200 makes this a successful answer, with the list as it was read before the changes
  // below.
  hub.faults.fail('GET /touch-panels', 200, store.panels)
  // Hold the response before loading, because `loadPanels` sends its request at once.
  const respond = hub.faults.hold('GET /touch-panels')
  const pendingLoad = store.loadPanels()
  await store.updatePanel(renamedId!, { name: 'Beside the door' })
  await store.deletePanel(deletedId!)
  hub.hub.emit('touch:panel:status', { panelId: renamedId, status: 'SLEEPING' })
  const panel = () => store.panels.find(({ id }) => id === renamedId)
  // Wait for the event to arrive while the response is still held. Otherwise the test wouldn't
  // cover a status that is newer than the response.
  await vi.waitFor(() => expect(panel()?.status).toBe('SLEEPING'))

  respond()
  await pendingLoad
  expect(panel()).toMatchObject({ name: 'Beside the door', status: 'SLEEPING' })
  expect(store.panels.some(({ id }) => id === deletedId)).toBe(false)

  hub.faults.fail('GET /touch-panels', 500, { error: 'Disk full' })
  // `loadPanels` awaits the request itself as well, so the caller gets the error that the store
  // also keeps in `error`.
  await expect(store.loadPanels()).rejects.toThrow('Disk full')
  // A failed load leaves the list as it was.
  expect(store.panels).toContain(panel())
  expect(store.error).toBe('Disk full')
  // When the connection is back, the list is loaded again, and the error disappears.
  setHubLink('socket', true)
  await vi.waitFor(() => expect(store.error).toBeNull())
})
