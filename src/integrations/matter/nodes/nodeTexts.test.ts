/*
 * Checks the texts for nodes, device types, attribute values and times, mostly as tables of input
 * and expected text. The tables include the cases where a fallback or the order of the checks
 * decides.
 */
import { expect, test } from 'vitest'
import type { MatterNode } from './matterNodes'
import {
  attributeValue,
  formatRelativeTime,
  matterDeviceTypeLabel,
  nodeDisplayName,
  nodeTypeLabel,
} from './nodeTexts'

/**
 * `about` comes last, so a case can replace the id. The default id ends in 4913, which gives the
 * name "Node 4913".
 */
const node = (about: Partial<MatterNode>): MatterNode => ({
  node_id: '6861957244662054913',
  endpoints: [],
  ...about,
})
const maker = { vendor_name: 'Fernhall', product_name: 'Glow' }

test.each([
  [{ nodeLabel: 'Lamp', metadata: maker }, 'Lamp | Fernhall Glow'],
  [{ metadata: { vendor_name: '', product_name: 'Glow' } }, 'Glow'],
  [{ nodeLabel: 'Lamp' }, 'Lamp'],
  [{}, 'Node 4913'],
  [{ node_id: '7' }, 'Node 7'],
])('the node %j is called %s', (about, name) => {
  expect(nodeDisplayName(node(about))).toBe(name)
})

// The position in the list becomes the endpoint's number, so the first type is that of endpoint 0.
// `[22, 256]` has one endpoint besides the root and is an "End Device".
test.each([
  [[], 'Root Node Only'],
  [[22], 'Root Node Only'],
  [[22, 256], 'End Device'],
  [[22, 256, 256], 'Multi-Endpoint Device'],
  [[19, 256, 256], 'Bridge (Aggregator)'],
  [[14], 'Bridged Node'],
])('a node with endpoints of the types %j is shown as "%s"', (types, label) => {
  const endpoints = types.map((device_type_id, endpointNumber) => ({
    endpointId: String(endpointNumber),
    endpointNumber,
    metadata: { device_type_id },
    clusterIds: [],
    properties: [],
  }))
  expect(nodeTypeLabel(node({ endpoints }))).toBe(label)
})

test('an unknown device type is shown by its number', () => {
  expect([257, 10].map(matterDeviceTypeLabel)).toEqual(['Dimmable Light', 'Device Type 0xA'])
})

test.each([
  [false, 'OFF'],
  [0, '0.00'],
  [21.5, '21.50'],
  [null, '-'],
  [[1, { a: 2 }], '[1,{"a":2}]'],
  ['', ''],
])('the value %j is shown as %s', (value, text) => expect(attributeValue(value)).toBe(text))

// 90 minutes are rounded down to "1h ago". 1500 minutes are 25 hours, so the date is shown. Its
// format depends on the locale, hence the loose pattern.
test('a time is shown as its age for a day, then as a date', () => {
  const ago = (minutes: number) => new Date(Date.now() - minutes * 60_000).toISOString()
  expect([undefined, ago(0.5), ago(5), ago(90)].map(formatRelativeTime)).toEqual([
    '-',
    'Just now',
    '5m ago',
    '1h ago',
  ])
  expect(formatRelativeTime(ago(1500))).toMatch(/\d.*:\d\d/)
})
