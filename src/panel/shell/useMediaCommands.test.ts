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
  const sound = Object.assign(document.createElement('audio'), { pause() {}, load() {} })
  vi.stubGlobal(
    'Audio',
    class {
      constructor() {
        return sound
      }
    },
  )
  setActivePinia(createPinia())
  const self = useThisPanelStore()
  scope.run(useMediaCommands)
  const leaveFloor = startTalk(() => {})
  await nextTick()
  expect([sound.muted, self.muted]).toEqual([true, false])
  leaveFloor()
  await nextTick()
  expect([sound.muted, sound.volume]).toEqual([false, 0.7])
})
