/*
 * Mounts the button with an intercom store whose `callDevice` is replaced, then changes the
 * store's devices and calls and looks at what is rendered after each change.
 */
import { flushPromises, mount } from '@vue/test-utils'
import { createPinia, setActivePinia } from 'pinia'
import { expect, test, vi } from 'vitest'
import { useIntercomStore } from '@/calls/doorphone/useIntercomStore'
import { useToastStore } from '@/shell/useToastStore'
import DoorphoneButton from './DoorphoneButton.vue'

test('the button appears only while the doorphone is online, and a failed call shows a toast', async () => {
  setActivePinia(createPinia())
  const intercom = useIntercomStore()
  // A call that resolves to null counts as failed, which must lead to the one toast below.
  const call = vi.spyOn(intercom, 'callDevice').mockResolvedValue(null)
  const button = mount(DoorphoneButton, {
    props: { cameraId: 'gate' },
    global: { mocks: { $t: (key: string) => key } },
  })
  intercom.sipDevices = [{ id: 'gate', cameraName: 'Gate', liveStatus: { online: false } }]
  await flushPromises()
  expect(button.find('button').exists()).toBe(false)

  intercom.sipDevices = [{ id: 'gate', cameraName: 'Gate', liveStatus: { online: true } }]
  await flushPromises()
  await button.get('button').trigger('click')
  expect(call).toHaveBeenCalledWith('gate')
  expect(useToastStore().toasts).toHaveLength(1)

  // The call belongs to another camera, `yard`, and still disables the button for `gate`.
  intercom.calls = [{ id: '1', cameraId: 'yard' }] as typeof intercom.calls
  await flushPromises()
  expect(button.get('button').attributes('disabled')).toBeDefined()
})
