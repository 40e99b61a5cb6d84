/*
 * Plays hub messages into a fresh store and checks whether the hub's value or the panel's own wins
 * for volume, brightness and screensaver. The steps build on each other, since the store compares
 * each message with the one before.
 */
import { createPinia, setActivePinia } from 'pinia'
import { expect, test } from 'vitest'
import { nextTick } from 'vue'
import { dispatchHubEvent } from '@/core/hubEvents'
import { useTouchPanelStore } from '@/core/useTouchPanelStore'
import { useThisPanelStore } from './useThisPanelStore'

test('a setting that was changed on the panel is kept until the hub sends a new value, or the panel is paired again', async () => {
  setActivePinia(createPinia())
  const identity = useTouchPanelStore()
  identity.$patch({ isPanelMode: true, deviceToken: 'first', panelId: 'hall' })
  const thisPanel = useThisPanelStore()
  const register = (volume: number, config = {}) =>
    dispatchHubEvent('touch:registered', { panel: { id: 'hall', name: 'Hall', volume, config } })
  const settings = () => {
    const { brightnessActive, screensaverTimeout } = thisPanel.settings
    return [thisPanel.volume, brightnessActive, screensaverTimeout]
  }

  register(70, { screensaverTimeout: 120 })
  expect(settings()).toEqual([70, 80, 120])
  thisPanel.setVolume(10)
  // These edits leave the remembered hub values alone, so the same 70 and 120 sent again count as
  // unchanged. The 0 must survive as a real setting, not be replaced by the default.
  thisPanel.panelConfig = { ...thisPanel.panelConfig, brightnessActive: 20, screensaverTimeout: 0 }
  register(70, { screensaverTimeout: 120, themeMode: 'light' })
  expect(settings()).toEqual([10, 20, 0])
  expect(thisPanel.settings.themeMode).toBe('light')
  dispatchHubEvent('touch:config:updated', { volume: 70, config: { screensaverTimeout: 120 } })
  expect(settings()).toEqual([10, 20, 0])

  // The hub's brightness was undefined until now, so 60 is new and replaces 20.
  dispatchHubEvent('touch:config:updated', { config: { brightnessActive: 60 } })
  register(40, { brightnessActive: 60, screensaverTimeout: 120 })
  expect(settings()).toEqual([40, 60, 0])

  identity.$patch({ deviceToken: 'second' })
  // The watcher that forgets the old panel's values runs in Vue's next flush.
  await nextTick()
  register(40)
  expect(settings()).toEqual([40, 80, 60])
})
