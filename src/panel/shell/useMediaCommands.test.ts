/*
 * Checks with a fake audio player that a call mutes the hub's media and that the sound returns
 * afterwards.
 */
import { createPinia, setActivePinia } from 'pinia'
import { afterEach, expect, test, vi } from 'vitest'
import { effectScope, nextTick } from 'vue'
import { startTalk } from '@/calls/talks'
import { useThisPanelStore } from '../useThisPanelStore'
import { useMediaCommands } from './useMediaCommands'

const scope = effectScope()
afterEach(() => {
  scope.stop()
  vi.unstubAllGlobals()
})

test('media that the hub plays on a panel are muted during a call', async () => {
  const player = Object.assign(document.createElement('audio'), { pause() {}, load() {} })
  vi.stubGlobal(
    'Audio',
    class {
      /**
       * A constructor that returns an object makes `new Audio()` yield that object, so the test
       * can inspect the very element that the code under test uses.
       */
      constructor() {
        return player
      }
    },
  )
  setActivePinia(createPinia())
  const thisPanel = useThisPanelStore()
  scope.run(useMediaCommands)
  const endTalk = startTalk(() => {})
  await nextTick()
  // Only the player is muted. The panel's own setting stays false during the call.
  expect([player.muted, thisPanel.muted]).toEqual([true, false])
  endTalk()
  await nextTick()
  expect([player.muted, player.volume]).toEqual([false, 0.7])
})
