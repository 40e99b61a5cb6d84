/*
 * Tests how security data from the hub is completed and shown, how a panic alarm is sent and
 * confirmed, and how the setup forms choose devices and check contacts. The card tests mount the
 * real component with zones that went through the store's normalisation. The panic tests run
 * `raisePanicAlarm` with a fake send function and fake timers, and play the user by answering the
 * shared `question` of the confirmation dialog. That question is global, so each panic test has to
 * end with its dialog closed.
 */
import { flushPromises, mount } from '@vue/test-utils'
import { afterEach, describe, expect, it, test, vi } from 'vitest'
import { dispatchHubEvent } from '@/core/hubEvents'
import { ApiError } from '@/core/transport'
import { question } from '@/ui/confirmDialog'
import { contactError, contactOf, emptyContactForm } from './setup/contactTypes'
import { deviceChoices, searchChoices } from '../deviceChoices'
import type { SecurityZone } from './types'
import { normalizeSecurityZone } from './useSecurityStore'
import { raisePanicAlarm } from './zones/raisePanicAlarm'
import SecurityZoneCard from './zones/SecurityZoneCard.vue'

/**
 * A calm state, without an alarm or a pending change. `more` is spread last, so a test names only
 * what differs.
 */
const runtimeState = (mode: string, more = {}) => ({
  mode,
  pendingMode: null,
  alarmActive: false,
  alarmTriggeredAt: null,
  ...more,
})
/**
 * Uses the same normalisation as data from the hub, so the card gets a complete zone even if a
 * test gives only one field.
 */
const zoneOf = (more: object): SecurityZone =>
  normalizeSecurityZone({ id: 'z', zoneName: 'Home', ...more })

test('a zone from the hub gets default values, and loses unknown fields and broken records', () => {
  // A null mode gets the default just like a missing field, and the null among the sensors is
  // dropped.
  const zone = normalizeSecurityZone({
    id: 'z',
    zoneName: 'Home',
    mode: null,
    sensors: [null, { id: 's' }],
    secret: 1,
  })
  expect(zone).toMatchObject({ icon: 'shield', mode: 'DISARMED', exitDelaySeconds: 30 })
  expect(zone.sensors).toEqual([{ id: 's' }])
  expect(zone).not.toHaveProperty('secret')
})

describe('a zone’s card', () => {
  it.each([
    [
      'the mode of the runtime state',
      { runtime: runtimeState('ARMED_NIGHT') },
      'Armed Night',
      true,
    ],
    [
      'an alarm instead of a mode change',
      { runtime: runtimeState('ARMED_AWAY', { alarmActive: true, pendingMode: 'DISARMED' }) },
      'ALARM ACTIVE',
      true,
    ],
    [
      'an alarm in a disarmed zone, with the Disarm button',
      { alarmActive: true },
      'ALARM ACTIVE',
      true,
    ],
    [
      'that the zone is being armed',
      { runtime: runtimeState('DISARMED', { pendingMode: 'ARMED_STAY' }) },
      'Arming Stay…',
      true,
    ],
    [
      'that the zone is being disarmed',
      { runtime: runtimeState('ARMED_STAY', { pendingMode: 'DISARMED' }) },
      'Disarming…',
      true,
    ],
    [
      'a disarmed zone without the Disarm button',
      { runtime: runtimeState('DISARMED') },
      'Disarmed',
      false,
    ],
  ])('shows %s', (_, more, text, canDisarm) => {
    const card = mount(SecurityZoneCard, { props: { zone: zoneOf(more) } })
    expect(card.text()).toContain(text)
    // One alarm case also has a pending disarming, whose text must give way to the alarm.
    if (text === 'ALARM ACTIVE') expect(card.text()).not.toContain('Disarming…')
    // Compares the whole text, because "Disarming…" and "Disarmed" begin with "Disarm" too.
    expect(card.findAll('button').some((button) => button.text() === 'Disarm')).toBe(canDisarm)
  })

  it('shows an outdated state as unknown, but never hides an alarm', async () => {
    const card = mount(SecurityZoneCard, {
      props: { zone: zoneOf({ mode: 'ARMED_AWAY' }), stale: true },
    })
    expect(card.get('[role=status]').text()).toBe('Unknown')
    // `setProps` keeps the other props, so the zone is still stale here and in the next step.
    await card.setProps({
      zone: zoneOf({ runtime: runtimeState('DISARMED', { pendingMode: 'ARMED_AWAY' }) }),
    })
    expect(card.text()).toContain('Last known: Arming Away…')
    // The alarm takes precedence over the stale state, which would otherwise be shown as
    // "Unknown".
    await card.setProps({ zone: zoneOf({ mode: 'ARMED_AWAY', alarmActive: true }) })
    expect(card.get('[role=status]').text()).toBe('ALARM ACTIVE')
  })

  it('shows whether each sensor is armed in the current mode', () => {
    const sensor = { deviceId: 'd', device: { deviceName: 'Door' }, enabled: true, bypass: false }
    const modeConfig = { ARMED_STAY: { armed: false }, ARMED_AWAY: { armed: true, delay: 30 } }
    // `more` comes after the shared sensor fields, so each case can override them.
    const sensorLabel = (mode: string, more = {}) =>
      mount(SecurityZoneCard, {
        props: { zone: zoneOf({ mode, sensors: [{ id: 's', ...sensor, ...more }] }) },
      })
        .get('li button')
        .attributes('aria-label')
    // The cases show the precedence: a bypass counts before a disabled sensor, and that before the
    // mode's settings. Without settings for the mode, the label is "Armed", even if the zone is
    // disarmed.
    expect([
      sensorLabel('DISARMED'),
      sensorLabel('ARMED_AWAY', { modeConfig }),
      sensorLabel('ARMED_STAY', { modeConfig }),
      sensorLabel('ARMED_STAY', { modeConfig, enabled: false }),
      sensorLabel('ARMED_STAY', { modeConfig, enabled: false, bypass: true }),
    ]).toEqual([
      'Door — Armed',
      'Door — 30s delay',
      'Door — Not armed in this mode',
      'Door — Disabled',
      'Door — Bypassed',
    ])
  })
})

describe('a panic alarm', () => {
  afterEach(async () => {
    // `confirmDialog` waits for a short pause before it opens the next dialog. Let this pause end
    // before the fake timers are removed, otherwise the next test's dialog would never open.
    await vi.runAllTimersAsync()
    vi.useRealTimers()
  })

  it('shows a warning if the request fails or gets no response, and can be sent again', async () => {
    vi.useFakeTimers()
    // The first request fails, the second never gets a response and the third succeeds. Each of
    // the first two leads to a question, so two confirmations make three calls.
    const send = vi
      .fn<() => Promise<void>>()
      .mockRejectedValueOnce(new Error('The siren is gone'))
      .mockReturnValueOnce(new Promise(() => {}))
      .mockResolvedValue()
    const raising = raisePanicAlarm('z', send, () => false)
    await flushPromises()
    expect(question.value?.message).toContain('The siren is gone')
    question.value!.answer(true)
    // The second request may wait about 5 seconds for its response: there is no warning after 4900
    // ms, but there is one after 4900 + 200 = 5100 ms.
    await vi.advanceTimersByTimeAsync(4900)
    expect(question.value).toBeUndefined()
    await vi.advanceTimersByTimeAsync(200)
    expect(question.value?.message).toContain("didn't respond")
    question.value!.answer(true)
    await raising
    expect(send).toHaveBeenCalledTimes(3)
    expect(question.value).toBeUndefined()
  })

  // Each row is a way in which the alarm can still be confirmed while the warning is open. Only
  // the first one uses the `answer` function.
  it.each([
    ['a late response', (answer: () => void) => answer()],
    [
      'an alarm event of the zone',
      () => dispatchHubEvent('security:zone_updated', { zoneId: 'z', alarmActive: true }),
    ],
  ])('closes the warning after %s', async (_, confirmAlarm) => {
    vi.useFakeTimers()
    // Replaced by the promise's `resolve` when `send` is called, so it must be read only after
    // that.
    let answer = () => {}
    const send = vi.fn(() => new Promise<void>((resolve) => (answer = resolve)))
    const raising = raisePanicAlarm('z', send, () => false)
    // Longer than the wait of about 5 seconds, so the warning is open before anything confirms the
    // alarm.
    await vi.advanceTimersByTimeAsync(6000)
    // An alarm in another zone proves nothing about this one, so the warning must stay open.
    dispatchHubEvent('security:alarm_triggered', { zoneId: 'another' })
    await flushPromises()
    expect(question.value?.title).toContain('not confirmed')
    confirmAlarm(answer)
    // Nobody answers the question here. The confirmation alone has to close it and end the call,
    // without sending the alarm again.
    await raising
    expect(question.value).toBeUndefined()
    expect(send).toHaveBeenCalledOnce()
  })

  // In both cases an alarm event proves nothing: a refused request can't have caused it, and an
  // alarm that was already active would be reported anyway.
  it.each([
    ['the hub has refused it', false, async () => Promise.reject(new ApiError('Not allowed', 403))],
    ['no response, if the alarm was active before', true, () => new Promise<void>(() => {})],
  ])('is not confirmed by an alarm event after %s', async (_, wasSounding, send) => {
    vi.useFakeTimers()
    const raising = raisePanicAlarm('z', send, () => wasSounding)
    await vi.advanceTimersByTimeAsync(6000)
    // Sends both kinds of alarm event for the right zone, so that neither of them closes the
    // warning.
    dispatchHubEvent('security:zone_updated', { zoneId: 'z', alarmActive: true })
    dispatchHubEvent('security:alarm_triggered', { zoneId: 'z' })
    await flushPromises()
    expect(question.value?.title).toContain('not confirmed')
    // Declining ends the call. Otherwise `raising` would stay pending and the question would
    // remain open for the next test.
    question.value!.answer(false)
    await raising
  })
})

test('only devices of the right kind that aren’t in the zone yet are offered', () => {
  const device = (id: string, deviceControl: string, roomId?: string) => ({
    id,
    deviceName: `The ${id}`,
    deviceControl,
    roomId,
  })
  const devices = [
    device('door', 'binary_sensor', 'k'),
    device('window', 'binary_sensor'),
    device('siren', 'switch', 'k'),
  ]
  const rooms = [{ id: 'k', roomName: 'Kitchen' }]
  const ids = (list: { id: string }[]) => list.map(({ id }) => id)
  // Two of the three devices are binary sensors, and the window is already in the zone, which
  // leaves the door.
  expect(ids(deviceChoices(devices, rooms, [{ deviceId: 'window' }], 'binary_sensor'))).toEqual([
    'door',
  ])
  // Without a kind and with an empty zone, all three devices are offered.
  const all = deviceChoices(devices, rooms, [])
  // The search ignores case and surrounding spaces, and covers room names too: ' KITCH ' finds
  // both devices in the kitchen, and 'WIN' finds the window by its own name.
  expect([ids(searchChoices(all, ' KITCH ')), ids(searchChoices(all, 'WIN'))]).toEqual([
    ['door', 'siren'],
    ['window'],
  ])
})

test.each([
  ['CALL', 'Enter a phone number'],
  ['EMAIL', 'Enter an email address'],
  ['WEBHOOK', 'Enter a URL'],
  ['PUSH', ''],
] as const)('a contact of the type %s is checked for missing fields', (contactType, errorText) => {
  const form = { ...emptyContactForm(), contactType, name: 'Guard' }
  expect(contactError(form)).toBe(errorText)
  // Every type is satisfied now, including `EMAIL`, whose address is kept in `phone`.
  expect(contactError({ ...form, phone: '+1', url: 'https://guard.example' })).toBe('')
})

test('a contact is saved with all typed fields, whatever its type', () => {
  const form = { ...emptyContactForm(), contactType: 'WEBHOOK' as const, name: 'Hook' }
  // The empty URL becomes null and the empty delay 0. The phone number is kept although a webhook
  // doesn't need it, so it isn't lost if the type is changed.
  expect(contactOf({ ...form, phone: '+1', url: '', delay: null }, 'z')).toEqual({
    zoneId: 'z',
    contactType: 'WEBHOOK',
    contactName: 'Hook',
    phoneNumber: '+1',
    apiEndpoint: null,
    autoCall: true,
    callDelaySeconds: 0,
    enabled: true,
  })
})
