// @vitest-environment node
import { afterAll, beforeAll, expect, test } from 'vitest'
import { formatRawValue } from '@/integrations/datapoints/formatRawValue'
import { startHub, type RunningHub } from '../../server'
import { encode } from './encoding'

let hub: RunningHub
beforeAll(async () => {
  hub = await startHub({ simulateActivity: false })
})
afterAll(() => hub.stop())

/**
 * Signs in and returns a function that posts as this user to a path below the integrations and
 * gives just the status code, so each signed-in user gets a caller of their own.
 */
async function signIn(email: string) {
  const body = JSON.stringify({ email: `${email}@home.example`, password: 'sunflower' })
  const answer = await fetch(`${hub.url}/api/auth/login`, { method: 'POST', body })
  const { accessToken } = (await answer.json()) as { accessToken: string }
  return async (path: string, data: object = {}) => {
    const response = await fetch(`${hub.url}/api/integrations/${path}`, {
      method: 'POST',
      headers: { Authorization: `Bearer ${accessToken}` },
      body: JSON.stringify(data),
    })
    return response.status
  }
}

test('writing to a group address sets the device, and values of the wrong type are refused', async () => {
  const call = await signIn('tomaz')
  const light = hub.home.devices.find(({ id }) => id === 'living-ceiling')!
  // Relies on the order of the light's values: power comes first, brightness second.
  const [power, brightness] = light.values.map(
    ({ controlKnx }) => (controlKnx as { groupAddress: string }).groupAddress,
  )
  // Reads the home anew at each call, so it shows what the writes before it have changed.
  const currentValues = () => light.values.slice(0, 2).map(({ currentValue }) => currentValue)
  expect(await call('knx/write', { groupAddress: brightness, value: '35' })).toBe(200)
  expect(await call('knx/write', { groupAddress: power, value: 'off' })).toBe(200)
  expect(currentValues()).toEqual([false, 35])
  // "maybe" fails in parseValue, as it is neither on nor off. "101" is a readable number, so it
  // has to be refused after that step. "1/9/1" has a middle part above 7, which parseRequest
  // refuses.
  for (const [groupAddress, value] of [
    [power, 'maybe'],
    [brightness, '101'],
    ['1/9/1', '1'],
  ]) {
    expect(await call('knx/write', { groupAddress, value })).toBe(400)
  }
  // The highest address that parseRequest accepts: all three parts are at their limit.
  expect(await call('knx/read', { groupAddress: '31/7/255' })).toBe(200)
  expect(await call('modbus/read', { groupAddress: power })).toBe(400)
  expect(await (await signIn('jonas'))('knx/read', { groupAddress: power })).toBe(403)
})

test('the client decodes a measured value to the number that the hub encoded', () => {
  // -20.48 is -2048 hundredths, the lowest number that needs no halving. 670760.96 is 67076096
  // hundredths, which reach 2047 after 15 halvings, the largest exponent.
  for (const value of [21, -1, 0.01, -20.48, 670760.96]) {
    const data = [...encode('9.001', value)]
    expect(formatRawValue({ type: 'Buffer', data })).toBe(value.toFixed(2))
  }
})
