/*
 * Mounts the overlay with a replaced microphone stream and checks its text as the voice state
 * changes. Clicks, calls and reconnects act through the same modules the overlay uses, so pending
 * promises are flushed before the text is read.
 */
import { flushPromises, mount } from '@vue/test-utils'
import { createPinia, setActivePinia } from 'pinia'
import { expect, test, vi } from 'vitest'
import { defineComponent } from 'vue'
import { startTalk } from '@/calls/talks'
import { setHubLink } from '@/core/hubEvents'
import PanelVoiceOverlay from './PanelVoiceOverlay.vue'
import { usePanelVoiceStore } from './usePanelVoiceStore'
import { stopPanelVoiceStream } from './voiceStream'

// No real microphone is opened. A null result is also what the real function gives when it was
// stopped early.
vi.mock('./voiceStream', () => ({
  startPanelVoiceStream: vi.fn(async () => null),
  stopPanelVoiceStream: vi.fn(async () => {}),
}))

/**
 * Renders the dialog's content in place, where the wrapper can find it. It has no single root
 * element to carry attributes, hence inheritAttrs.
 */
const UiDialog = defineComponent(
  (_props, { slots }) =>
    () =>
      slots.default?.(),
  {
    inheritAttrs: false,
  },
)
const mountOverlay = () => mount(PanelVoiceOverlay, { global: { stubs: { UiDialog } } })

test('the assistant’s microphone is turned off when a call begins, and after a reconnect', async () => {
  setActivePinia(createPinia())
  const overlay = mountOverlay()
  await overlay.get('button').trigger('click')
  expect(overlay.text()).toContain('Tap to stop')

  const hangUp = startTalk(() => {})
  await flushPromises()
  expect(overlay.text()).toContain('Tap to speak')
  expect(stopPanelVoiceStream).toHaveBeenCalledOnce()
  hangUp()

  // Listening has to start again, because the call has already ended it.
  await overlay.get('button').trigger('click')
  setHubLink('socket', true)
  await flushPromises()
  expect(overlay.text()).toContain('Tap to speak')
})

test.each([
  ['idle', false],
  ['listening', false],
  ['processing', true],
  ['speaking', true],
] as const)(
  'when the overlay opens in the state "%s", the last question is shown: %s',
  (state, isShown) => {
    setActivePinia(createPinia())
    // The state is set before mounting, so this covers the first render, not a later change.
    Object.assign(usePanelVoiceStore(), { voiceState: state, voiceTranscript: 'How warm is it?' })
    expect(mountOverlay().text().includes('How warm is it?')).toBe(isShown)
  },
)
