import { flushPromises, mount } from '@vue/test-utils'
import { afterEach, expect, test, vi } from 'vitest'
import { dispatchHubEvent } from '@/core/hubEvents'
import { loadRuntimeConfig } from '@/core/runtimeConfig'
import IntegrationPage from './IntegrationPage.vue'
import { notifyIntegrationChanged, type IntegrationRecord } from './integrations'

afterEach(() => vi.unstubAllGlobals())

test("an event about the connection isn't overwritten by an older response", async () => {
  for (const level of ['log', 'warn'] as const) vi.spyOn(console, level).mockReturnValue()
  await loadRuntimeConfig()
  const answers: (() => void)[] = []
  const knx = { id: 'knx', integrationName: 'Wires', enabled: true, connected: true }
  const request = () =>
    new Promise<Response>((resolve) => answers.push(() => resolve(Response.json(knx))))
  vi.stubGlobal('fetch', request)
  const page = mount(IntegrationPage, {
    props: { id: 'knx', texts: { back: 'Back', loading: '', failed: '' } },
    slots: {
      default: ({ integration }: { integration: IntegrationRecord }) =>
        `${integration.integrationName}: ${integration.connected ? 'connected' : 'away'}`,
    },
    global: {
      mocks: { $t: (key: string) => key },
      stubs: { PageHeader: true, TypePicture: true, UiIconButton: true, UiSpinner: true },
    },
  })
  const tell = (connected: boolean) =>
    dispatchHubEvent('integration:updated', { ...knx, connected })

  tell(false)
  answers[0]!()
  await flushPromises()
  expect(page.text()).toContain('Wires: away')

  notifyIntegrationChanged('knx')
  answers[1]!()
  await flushPromises()
  expect(page.text()).toContain('Wires: connected')
  page.unmount()
})
