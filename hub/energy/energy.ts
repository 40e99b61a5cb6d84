/*
 * Answers the calls under `/energy` and, if activity is simulated, reports the power flow at
 * regular intervals. Request bodies pass through the readers in `./fields` before anything is
 * stored, and the records live in `home`, which the handlers change in place. One price function
 * feeds the price lists, the costs in the balance and the suggestions, so they all follow the same
 * provider. `flowAt` combines the balance of the moment with the totals of today, both for the
 * route and for the event.
 */
import { randomUUID } from 'node:crypto'
import type { UserRole } from '@/core/user'
import type { EnergySource, LiveSource, PowerFlow } from '@/services/energy/types'
import type { Hub } from '../hub'
import { allow, bodyOf, find, HubError, type RequestContext } from '../http'
import { createBalance, dateText, daysOfMonth, daysUntil, midnightOf, rounded } from './balance'
import { bracketsIn, configIn, scheduleIn, sourceIn } from './fields'
import { marketPrice, pricesOf, tariffPrice } from './prices'
import { suggestionsFor } from './suggestions'

const REPORT_MS = 4000

/** Power flow, energy summaries, prices, tariffs and schedules. */
export function energy({ api, home, emit, every, simulateActivity }: Hub) {
  // These are references to the home's own object and lists. Change them in place with
  // `Object.assign`, `push` or `splice`, because assigning a new list would cut the link to
  // `home`.
  const {
    energyConfig: config,
    energySources: sources,
    energyTariffs: tariffs,
    energySchedules: schedules,
  } = home

  // Reads `config` and `tariffs` at each call, so a new provider counts at once. Only the first
  // tariff sets the manual price, and without one the price is 0.
  const priceAt = (time: number) =>
    config.priceProvider === 'MANUAL'
      ? tariffPrice(tariffs[0]?.brackets ?? [], time)
      : marketPrice(time)
  const pricesOn = (day: number) => pricesOf(day, config.currency, priceAt)
  const reportPrices = () => emit('energy:price-update', pricesOn(midnightOf(Date.now())))
  const balance = createBalance(home, priceAt)

  api.get('/energy/config', (call) => {
    const { priceApiKey, ...rest } = config
    // The API key is secret, so only users who may change it can see it.
    const mayChange = ['admin', 'installer'].includes(call.get('user')?.role ?? '')
    return call.json(mayChange ? config : rest)
  })
  api.put('/energy/config', async (call) => {
    allow(call, 'installer')
    // `configIn` checks the whole body before `Object.assign` starts, so a wrong field leaves the
    // old settings untouched.
    Object.assign(config, configIn(await bodyOf(call)))
    reportPrices()
    return call.json(config)
  })

  api.get('/energy/sources', (call) => call.json(sources.map(withDevice)))
  api.post('/energy/sources', async (call) => {
    allow(call, 'installer')
    // `sourceIn` returns no `id`, so a client can't replace the random one by sending its own.
    const source = { id: randomUUID(), ...sourceIn(await bodyOf(call), home) }
    sources.push(source)
    return call.json(withDevice(source), 201)
  })
  api.put('/energy/sources/:id', async (call) => {
    allow(call, 'installer')
    const source = find(sources, call.req.param('id'), 'Source')
    return call.json(withDevice(Object.assign(source, sourceIn(await bodyOf(call), home))))
  })
  addDeleteRoute('sources', sources, 'Source', 'installer')

  api.get('/energy/overview', (call) => call.json(flowAt(Date.now())))
  api.get('/energy/summary', (call) => {
    const end = requestedDay(call)
    const day = (midnight: number) =>
      balance.summary(dateText(midnight), [midnight], config.currency)
    switch (call.req.query('period')) {
      case 'day':
        return call.json(day(end))
      case 'week':
        // The seven days that end with the requested one, not a calendar week.
        return call.json(daysUntil(end, 7).map(day))
      case 'month':
        return call.json(daysUntil(end, 30).map(day))
      case 'year':
        return call.json(
          Array.from({ length: 12 }, (_, index) => {
            // Runs from the oldest month to the newest. If `end` is in January 2026, index 0 goes
            // back 11 months to February 2025, and index 11 gives January itself.
            const days = daysOfMonth(end, 11 - index)
            // Cuts a date such as 2025-02-01 to 2025-02. `days[0]` exists because every month has
            // days, and `summary` leaves out those in the future.
            return balance.summary(dateText(days[0]!).slice(0, 7), days, config.currency)
          }),
        )
      default:
        throw new HubError(400, 'period must be day, week, month or year')
    }
  })
  api.get('/energy/prices', (call) => call.json(pricesOn(requestedDay(call))))

  api.get('/energy/tariffs', (call) => call.json(tariffs))
  // A PUT without an id adds a tariff at the end of the list, while the route with an id replaces
  // the brackets of an existing one.
  api.put('/energy/tariffs/', async (call) => {
    allow(call, 'installer')
    const tariff = { id: randomUUID(), brackets: bracketsIn(await bodyOf(call)) }
    tariffs.push(tariff)
    reportPrices()
    return call.json(tariff, 201)
  })
  api.put('/energy/tariffs/:id', async (call) => {
    allow(call, 'installer')
    const tariff = find(tariffs, call.req.param('id'), 'Tariff')
    tariff.brackets = bracketsIn(await bodyOf(call))
    reportPrices()
    return call.json(tariff)
  })
  addDeleteRoute('tariffs', tariffs, 'Tariff', 'installer')

  api.get('/energy/schedules', (call) => call.json(schedules.map(withDevice)))
  api.post('/energy/schedules', async (call) => {
    allow(call, 'installer', 'resident')
    const schedule = { id: randomUUID(), ...scheduleIn(await bodyOf(call), home) }
    schedules.push(schedule)
    return call.json(withDevice(schedule), 201)
  })
  api.put('/energy/schedules/:id', async (call) => {
    allow(call, 'installer', 'resident')
    const schedule = find(schedules, call.req.param('id'), 'Schedule')
    return call.json(withDevice(Object.assign(schedule, scheduleIn(await bodyOf(call), home))))
  })
  addDeleteRoute('schedules', schedules, 'Schedule', 'installer', 'resident')

  api.get('/energy/optimization', (call) =>
    call.json(config.geminiEnabled ? suggestionsFor(pricesOn(midnightOf(Date.now()))) : []),
  )

  if (simulateActivity) {
    // Kept between the runs so that the first report after midnight notices the new day and sends
    // its prices once.
    let day = midnightOf(Date.now())
    every(REPORT_MS, () => {
      const now = Date.now()
      emit('energy:update', flowAt(now))
      if (midnightOf(now) !== day) reportPrices()
      day = midnightOf(now)
    })
  }

  function flowAt(now: number): PowerFlow {
    const { solar, home: homeWatts, battery, grid } = balance.now(now)
    const today = balance.today(now)
    // These types take their figures from the balance, not from a device. The watts of GRID are
    // negative while power is sold, but its energy counts only what was bought, and that of
    // BATTERY only what was discharged.
    const measured: Record<string, [watts: number, kwh: number]> = {
      SOLAR: [solar, today.solarKwh],
      GRID: [grid, today.boughtKwh],
      BATTERY: [battery, today.dischargedKwh],
    }
    const toLiveSource = (source: EnergySource): LiveSource => {
      // Other types need both a device and a power value. Without them the pair is empty, and both
      // figures become null, which differs from a measured 0.
      const { sourceType, deviceId, powerValue } = source
      const [watts, kwh] =
        measured[sourceType] ??
        (deviceId && powerValue
          ? [balance.loadOf(deviceId, now), balance.kwhToday(deviceId, now)]
          : [])
      return {
        ...withDevice(source),
        currentPowerW: watts === undefined ? null : Math.round(watts),
        todayEnergyKwh: kwh === undefined ? null : rounded(kwh),
      }
    }
    return {
      solarPowerW: solar,
      gridPowerW: grid,
      batteryPowerW: battery,
      homePowerW: homeWatts,
      sources: sources.filter(({ enabled }) => enabled).map(toLiveSource),
    }
  }

  // Adds the device's name and icon to a copy for the response, so they are never stored and
  // always current. A record without a known device is returned as it is.
  function withDevice<T extends { deviceId: string | null }>(record: T) {
    const device = home.devices.find(({ id }) => id === record.deviceId)
    if (!device) return record
    return { ...record, device: { deviceName: device.deviceName, icon: device.icon ?? null } }
  }

  function addDeleteRoute(
    name: string,
    list: { id: string }[],
    kind: string,
    ...roles: UserRole[]
  ) {
    api.delete(`/energy/${name}/:id`, (call) => {
      allow(call, ...roles)
      // Removes the record from the list itself, which other handlers share.
      list.splice(list.indexOf(find(list, call.req.param('id'), kind)), 1)
      return call.json({ success: true })
    })
  }
}

/** Returns the midnight of the requested `date`, or of today. */
function requestedDay(call: RequestContext): number {
  const date = call.req.query('date')
  if (!date) return midnightOf(Date.now())
  // The time without a zone makes this local midnight. A bare `2026-01-31` would be read as
  // midnight in UTC, which is 01:00 in a zone one hour ahead.
  const midnight = new Date(`${date}T00:00`).getTime()
  if (Number.isNaN(midnight)) throw new HubError(400, 'date must be like 2026-01-31')
  return midnight
}
