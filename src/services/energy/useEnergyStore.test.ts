// @vitest-environment node
import { beforeEach, expect, it, vi } from 'vitest'
import { apiSend } from '@/core/transport'
import { useAuthStore } from '@/core/useAuthStore'
import { hub, runHub, signIn } from '../../../tests/storeHub'
import { useConfigForm, useTariffForm } from './settings/forms'
import type { PowerFlow } from './types'
import { useEnergyStore } from './useEnergyStore'

// Called once at the top level, whereas the sign-in below is repeated for each test, because the
// first test ends with a logout.
runHub()
beforeEach(() => signIn())

it('replaces its data by that of an event, and ignores older responses', async () => {
  const energy = useEnergyStore()
  // The event's flow has an empty source list and the hub's own overview doesn't, so a comparison
  // with `flow` can't succeed by accident.
  const flow = { solarPowerW: 1, gridPowerW: 2, batteryPowerW: 3, homePowerW: 4, sources: [] }
  await energy.loadOverview()
  expect(energy.powerFlow!.sources).not.toEqual([])

  // Holds the response back so that the event, which is emitted after the request, arrives first.
  // When `late` has settled, the event's data must still be there.
  hub.faults.delay('GET /energy/overview', 300)
  const late = energy.loadOverview()
  hub.hub.emit('energy:update', flow)
  await vi.waitFor(() => expect(energy.powerFlow).toEqual(flow))
  await late
  expect(energy.powerFlow).toEqual(flow)
  // A response whose data is ignored must still end the loading state.
  expect(energy.loadingOverview).toBe(false)

  // `parseFlow` throws for a text, so the flow stays as it was. Nothing visible changes then,
  // which is why a price event follows: once its price has arrived, the invalid event has been
  // handled too.
  hub.hub.emit('energy:update', 'nonsense')
  hub.hub.emit('energy:price-update', [{ timestamp: '2026-06-01T10:00:00Z', pricePerKwh: 0.5 }])
  await vi.waitFor(() => expect(energy.prices).toHaveLength(1))
  expect(energy.powerFlow).toEqual(flow)

  // The logout puts back the initial values, which are null for the flow and an empty list for the
  // prices.
  useAuthStore().logout()
  expect([energy.powerFlow, energy.prices]).toEqual([null, []])
})

it('converts numbers that arrive as strings, but keeps an empty string', async () => {
  const energy = useEnergyStore()
  // With status 200, the hub gives a successful answer that has this body.
  hub.faults.fail('GET /energy/tariffs', 200, [
    {
      id: 't',
      brackets: [
        { startTime: '00:00', endTime: '06:00', pricePerKwh: '0.12' },
        { startTime: '06:00', endTime: '24:00', pricePerKwh: '' },
      ],
    },
  ])
  await energy.loadTariffs()
  // The text '0.12' becomes 0.12, but '' must not become 0, because a missing price would then
  // look like free energy.
  expect(energy.tariffs[0]!.brackets.map(({ pricePerKwh }) => pricePerKwh)).toEqual([0.12, ''])

  hub.hub.emit('energy:price-update', [{ timestamp: '2026-06-01T10:00:00Z', pricePerKwh: '0.5' }])
  await vi.waitFor(() => expect(energy.prices[0]?.pricePerKwh).toBe(0.5))
  // Numbers are converted on both levels, in the totals and in each source.
  hub.hub.emit('energy:update', {
    solarPowerW: '2300.5',
    sources: [{ id: 1, currentPowerW: '40' }],
  })
  await vi.waitFor(() => expect(energy.powerFlow?.solarPowerW).toBe(2300.5))
  expect(energy.powerFlow!.sources[0]!.currentPowerW).toBe(40)

  // The hub hasn't measured anything yet today.
  hub.faults.fail('GET /energy/summary?period=day', 200, {})
  await energy.loadTodaySummary()
  // An empty record is a valid answer. Only the two texts get defaults, and the comparison would
  // fail if the missing amounts were filled with 0.
  expect(energy.todaySummary).toEqual({ date: '', currency: '' })
})

it('shows the period that was requested last', async () => {
  const energy = useEnergyStore()
  // The year is requested first but answered last. Its late answer must replace neither the period
  // nor the seven summaries of the week.
  hub.faults.delay('GET /energy/summary?period=year', 300)
  await Promise.all([energy.loadPeriodSummaries('year'), energy.loadPeriodSummaries('week')])
  expect(energy.summaryPeriod).toBe('week')
  expect(energy.periodSummaries).toHaveLength(7)
})

it('changes its lists only after the hub has confirmed the change', async () => {
  const energy = useEnergyStore()
  await energy.loadSources()
  const count = energy.energyLoads.length
  const body = {
    name: 'Sauna',
    category: 'LOAD' as const,
    sourceType: 'APPLIANCE',
    color: '#ff0000',
    powerValueId: 'dryer.active_power',
    energyValueId: null,
    deviceId: 'dryer',
    capacityKwh: null,
    enabled: true,
  }
  const { id } = await energy.createSource(body)
  expect(energy.energyLoads).toHaveLength(count + 1)
  // All categories are filtered from one list, so the new category moves the source out of the
  // loads, from `count + 1` back to `count`.
  await energy.updateSource(id, { ...body, category: 'SOURCE' })
  expect(energy.energyLoads).toHaveLength(count)
  // The body has only a `powerValueId`. The `powerValue` object shows that the store keeps the
  // record from the hub's answer, not the body it has sent.
  expect(energy.energySources.at(-1)).toMatchObject({ powerValue: { id: 'dryer.active_power' } })

  // Only the first deletion fails, so the source has to stay in the list until the second one
  // succeeds.
  hub.faults.fail('DELETE /energy/sources/' + id, 500)
  await expect(energy.deleteSource(id)).rejects.toThrow('Failure')
  expect(energy.sources.some((source) => source.id === id)).toBe(true)
  await energy.deleteSource(id)
  expect(energy.sources.some((source) => source.id === id)).toBe(false)
})

it('loads the schedules again if the response to a deletion was lost or an error', async () => {
  const energy = useEnergyStore()
  await energy.loadSchedules()
  const [first, second, ...others] = energy.schedules.map(({ id }) => id)
  // The hub carries out this deletion although the caller gets a 504. The error doesn't tell
  // whether the schedule still exists, so only a new list can show it.
  hub.faults.lose(`DELETE /energy/schedules/${first}`)
  await expect(energy.deleteSchedule(first!)).rejects.toThrow('504')
  await vi.waitFor(() => expect(energy.schedules.map(({ id }) => id)).toEqual([second, ...others]))

  // Deletes the schedule without the store, as another user would. The store still lists it, and
  // has to drop it after its own deletion gets a "not found".
  await apiSend('DELETE', `/energy/schedules/${second}`)
  await expect(energy.deleteSchedule(second!)).rejects.toThrow('not found')
  await vi.waitFor(() => expect(energy.schedules.map(({ id }) => id)).toEqual(others))

  // While the hub restarts, the list can't be loaded. The store has to load it after the reconnect.
  const [third, ...rest] = others
  hub.faults.lose(`DELETE /energy/schedules/${third}`)
  hub.faults.fail('GET /energy/schedules', 503)
  await expect(energy.deleteSchedule(third!)).rejects.toThrow('504')
  // Waits for the failed reload before the connection is cut, otherwise the reload could run after
  // the reconnect and succeed without a second attempt.
  await vi.waitFor(() => expect(hub.journal.of('GET /energy/schedules').at(-1)?.status).toBe(503))
  hub.hub.io.disconnectSockets(true)
  // The reconnect can take longer than the default timeout of `waitFor`, so this one is 10
  // seconds.
  await vi.waitFor(() => expect(energy.schedules.map(({ id }) => id)).toEqual(rest), 10_000)
})

// Each row has the request that reads the record, the request that saves it, the form, and a text
// from the stored record that the saved body must contain.
it.each([
  ['GET /energy/config', 'PUT /energy/config', useConfigForm, 'linden-house-market-key'],
  ['GET /energy/tariffs', 'PUT /energy/tariffs/day-and-night', useTariffForm, '0.219'],
])(
  'can’t save a form whose record could not be loaded: %s',
  async (read, save, useForm, storedText) => {
    const energy = useEnergyStore()
    // The store already holds both records when the read fails. The form must not take this as a
    // reason to allow saving.
    await Promise.all([energy.loadConfig(), energy.loadTariffs()])
    hub.faults.fail(read, 500)
    const form = useForm()
    await vi.waitFor(() => expect(form.loadError).toBe('Failure'))
    expect(await form.submit()).toBe(false)
    // Both answers have the status 200, so only a check of their content can reject them.
    for (const nonsense of ['<!doctype html>', '"a text"']) {
      hub.faults.fail(read, 200, nonsense)
      await form.reload()
      expect(await form.submit()).toBe(false)
    }
    // None of the three attempts, one after an error and two after nonsense, may have sent a save
    // request.
    expect(hub.journal.of(save)).toEqual([])

    // The read works again now. The stored text in the body shows that the form was filled from
    // the hub's record and not with defaults.
    await form.reload()
    expect(await form.submit()).toBe(true)
    expect(JSON.stringify(hub.journal.of(save)[0]!.body)).toContain(storedText)
  },
)

it('creates a configuration and a tariff if the hub has none', async () => {
  // Unlike the nonsense in the test above, null is a valid answer, which means that there is no
  // configuration yet.
  hub.faults.fail('GET /energy/config', 200, 'null', 2)
  hub.faults.fail('GET /energy/tariffs', 200, [], 2)
  hub.faults.fail('PUT /energy/config', 200, {})
  hub.faults.fail('PUT /energy/tariffs/', 201, { id: 'first', brackets: [] })
  const [config, tariff] = [useConfigForm(), useTariffForm()]
  await vi.waitFor(() => expect([config.loaded, tariff.loaded]).toEqual([true, true]))
  await config.submit()
  expect(hub.journal.of('PUT /energy/config')[0]!.body).toEqual({
    enabled: false,
    currency: '€',
    priceProvider: 'MANUAL',
    priceApiKey: '',
    priceApiUrl: '',
    optimizationMode: 'BALANCED',
    geminiEnabled: false,
    locationLatitude: null,
    locationLongitude: null,
  })
  // An empty price is null in the form, but is sent as an empty string.
  tariff.record.brackets.push({ startTime: '00:00', endTime: '06:00', pricePerKwh: null })
  await tariff.submit()
  const brackets = [{ startTime: '00:00', endTime: '06:00', pricePerKwh: '' }]
  expect(hub.journal.of('PUT /energy/tariffs/')[0]!.body).toEqual({ brackets })
  // The list was empty, so the new tariff appears under the id that the hub has chosen.
  expect(useEnergyStore().tariffs.map(({ id }) => id)).toEqual(['first'])
})

it('saves the tariff that it shows, even if the hub lists the tariffs in another order', async () => {
  // Adds a second tariff, so that there is an order to reverse.
  await apiSend('PUT', '/energy/tariffs/', { brackets: [] })
  const form = useTariffForm()
  await vi.waitFor(() => expect(form.loaded).toBe(true))
  // The form already shows `day-and-night`. In the reversed list the new, empty tariff comes
  // first, so a form that simply took the first one again would save to the wrong id.
  hub.faults.fail('GET /energy/tariffs', 200, useEnergyStore().tariffs.toReversed())
  expect(await form.submit()).toBe(true)
  expect(hub.journal.of('PUT /energy/tariffs/day-and-night')[0]!.body).toMatchObject({
    brackets: [{ startTime: '06:00' }, { startTime: '22:00' }],
  })
})

it('merges the tariff brackets that two users have added and deleted', async () => {
  const [theirs, mine] = [useTariffForm(), useTariffForm()]
  // Both forms load before either is changed, so they start from the same brackets, 06:00 and
  // 22:00.
  for (const form of [theirs, mine]) await form.reload()
  theirs.record.brackets.splice(0, 1, { startTime: '08:00', endTime: '22:00', pricePerKwh: 0.3 })
  mine.record.brackets.push({ startTime: '02:00', endTime: '04:00', pricePerKwh: 0.1 })
  // The first save leaves 08:00 and 22:00. The second form still contains 06:00 and lacks 08:00,
  // but its save must only add 02:00, without undoing the other user's changes.
  for (const form of [theirs, mine]) expect(await form.submit()).toBe(true)
  const { brackets } = useEnergyStore().tariffs[0]!
  expect(brackets.map(({ startTime }) => startTime)).toEqual(['08:00', '22:00', '02:00'])
})

it('gets plausible data from the demonstration hub: power adds up, and summer has more sun than winter', async () => {
  const energy = useEnergyStore()
  await energy.loadOverview()
  const { solarPowerW, gridPowerW, batteryPowerW, homePowerW } = energy.powerFlow as PowerFlow
  // What the sun and the grid supply equals what the home uses plus what the battery takes, so a
  // positive `batteryPowerW` means charging. For example, 3000 + 0 = 2000 + 1000.
  expect(solarPowerW + gridPowerW).toBe(homePowerW + batteryPowerW)
  // A fixed date makes the result independent of the day on which the test runs.
  await energy.loadPeriodSummaries('year', '2025-12-31')
  const solarIn = (month: string) =>
    energy.periodSummaries.find(({ date }) => date === `2025-${month}`)!.solarGeneratedKwh
  expect(solarIn('06')).toBeGreaterThan(3 * solarIn('01'))
})
