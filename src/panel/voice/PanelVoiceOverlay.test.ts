import { flushPromises, mount } from '@vue/test-utils'
import { createPinia, setActivePinia } from 'pinia'
import { expect, test, vi } from 'vitest'
import { defineComponent } from 'vue'
import { takeFloor } from '@/calls/floor'
import { setHubLink } from '@/core/hubEvents'
import PanelVoiceOverlay from './PanelVoiceOverlay.vue'
import { stopPanelVoiceStream } from './voiceStream'

vi.mock('./voiceStream', () => ({
  startPanelVoiceStream: vi.fn(async () => null),
  stopPanelVoiceStream: vi.fn(async () => {}),
}))

test('the assistant hears neither what is said in a call, nor a room once its hub is back', async () => {
  setActivePinia(createPinia())
  const UiDialog = defineComponent(
    (_props, { slots }) =>
      () =>
        slots.default?.(),
    {
      inheritAttrs: false,
    },
  )
  const overlay = mount(PanelVoiceOverlay, { global: { stubs: { UiDialog } } })
  await overlay.get('button').trigger('click')
  expect(overlay.text()).toContain('Tap to stop')

  const hangUp = takeFloor(() => {})
  await flushPromises()
  expect(overlay.text()).toContain('Tap to speak')
  expect(stopPanelVoiceStream).toHaveBeenCalledOnce()
  hangUp()

  await overlay.get('button').trigger('click')
  setHubLink('socket', true)
  await flushPromises()
  expect(overlay.text()).toContain('Tap to speak')
})
