// @vitest-environment node
import { expect, it, vi } from 'vitest'
import { setHubLink } from '@/core/hubEvents'
import { question } from '@/ui/confirmDialog'
import { hub, runHub, signIn } from '../../../tests/storeHub'
import { useSoftware } from './useSoftware'

runHub()

/**
 * Waits for the dialog whose title contains the text before confirming it, so that an earlier
 * dialog isn't answered by mistake.
 */
async function answer(text: string) {
  await vi.waitFor(() => expect(question.value?.title).toContain(text))
  question.value!.answer(true)
}

it('shows the new version after the restart, even if the device reconnects before it, too', async () => {
  await signIn()
  const software = useSoftware()
  await vi.waitFor(() => expect(software.version?.available).toBe(true))
  // The hub starts the update, but only restarts much later.
  hub.faults.fail('POST /system/updates/install', 200, {})
  // Not awaited, because the dialogs that it opens are answered below.
  void software.install()
  await answer('Install update?')
  await answer('Update started')

  setHubLink('socket', true)
  // The second check is the one after the first reconnection. It must happen while the hub still
  // has the old version, so the version is changed only afterwards.
  await vi.waitFor(() => expect(hub.journal.of('GET /system/updates/check')).toHaveLength(2))
  hub.home.version = '4.3.0'
  setHubLink('socket', true)
  await vi.waitFor(() => expect(software.version?.available).toBe(false))
  expect(software.installing).toBe(false)
})

it('no longer offers an update that another user has installed meanwhile', async () => {
  await signIn()
  hub.home.version = '4.2.0'
  const software = useSoftware()
  await vi.waitFor(() => expect(software.version?.available).toBe(true))
  // The version changes after the update was offered, so the offer is out of date when the
  // installation begins.
  hub.home.version = '4.3.0'
  void software.install()
  await answer('Install update?')
  await answer('The newest version is installed already')
  await vi.waitFor(() => expect(software.version?.available).toBe(false))
})
