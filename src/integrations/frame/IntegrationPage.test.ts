/*
 * Mounts the integration page with a replaced `fetch` and checks which source decides the
 * connection state when events and responses overlap. Each response waits until the test releases
 * it, which fixes the order of arrival.
 */
import { flushPromises, mount } from '@vue/test-utils'
import { afterEach, expect, test, vi } from 'vitest'
import { dispatchHubEvent } from '@/core/hubEvents'
import { loadRuntimeConfig } from '@/core/runtimeConfig'
import IntegrationPage from './IntegrationPage.vue'
import { notifyIntegrationChanged, type IntegrationRecord } from './integrations'

afterEach(() => vi.unstubAllGlobals())

test('an event overwrites what an older response says about the connection, unless it lacks this state', async () => {
  for (const level of ['log', 'warn'] as const) vi.spyOn(console, level).mockReturnValue()
  await loadRuntimeConfig()
  // Holds one function per request, in order: index 0 answers the first load, index 1 the reload.
  const answers: (() => void)[] = []
  const knx = { id: 7, integrationName: 'Wires', enabled: true, connected: true }
  const request = () =>
    new Promise<Response>((resolve) => answers.push(() => resolve(Response.json(knx))))
  vi.stubGlobal('fetch', request)
  const page = mount(IntegrationPage, {
    props: { id: '7', texts: { back: 'Back', loading: '', failed: '' } },
    slots: {
      // `JSON.stringify` would put a string id in quotes, so the text "7 Wires" also proves that
      // the id stayed a number.
      default: ({ integration }: { integration: IntegrationRecord }) =>
        `${JSON.stringify(integration.id)} ${integration.integrationName}: ${integration.connected ? 'connected' : 'away'}`,
    },
    global: {
      mocks: { $t: (key: string) => key },
      stubs: { PageHeader: true, TypePicture: true, UiIconButton: true, UiSpinner: true },
    },
  })
  const tell = (connected?: boolean) =>
    dispatchHubEvent('integration:updated', { ...knx, connected })

  tell(false)
  // Without a state of its own, this event must not undo the `false` before it.
  tell()
  answers[0]!()
  await flushPromises()
  expect(page.text()).toContain('7 Wires: away')

  // This request starts after the events, so its `connected: true` counts again.
  notifyIntegrationChanged('7')
  answers[1]!()
  await flushPromises()
  expect(page.text()).toContain('Wires: connected')
  tell()
  await flushPromises()
  expect(page.text()).toContain('Wires: connected')
  page.unmount()
})
