/*
 * Checks which link wins when stored links, edited links and several mappings compete for the same
 * device value. The cases build small maps by hand, pass them through `referencesOf` for an
 * existing device or `datapointsOf` for a new one, and compare the results. The number after `__`
 * in a key is the mapping's index among the mappings of its value, so the order of each mappings
 * array decides which link belongs to which mapping.
 */
import { expect, test } from 'vitest'
import type { IntegrationMapping } from './deviceClasses'
import { datapointsOf, emptyReferences, referencesOf } from './referenceMaps'

const mapping = (
  referenceType: IntegrationMapping['referenceType'],
  knxRole?: string,
): IntegrationMapping => ({ valueKey: 'position', referenceType, knxRole, knxDpt: '5.001' })
const knx = (groupAddress: string) => ({ groupAddress, dpt: 5 })

/**
 * Maps that a case leaves out are empty. The result is the pair of control and status addresses.
 */
const addressesOf = (
  maps: Partial<ReturnType<typeof emptyReferences>>,
  mappings: IntegrationMapping[],
) => {
  const { control, status } = referencesOf(
    'position',
    'knx',
    { ...emptyReferences(), ...maps },
    mappings,
  )
  return [control?.groupAddress, status?.groupAddress]
}

test('an edited link takes precedence over the stored one, even if it was emptied', () => {
  const mappings = [mapping('control'), mapping('status')]
  const controlKnx = { position: knx('1/1/1') }
  const statusKnx = { position: knx('1/1/2') }
  expect(addressesOf({ controlKnx, statusKnx }, mappings)).toEqual(['1/1/1', '1/1/2'])
  // The spaces check that the address is trimmed before it is sent.
  const editedControls = { ...controlKnx, position__0: knx(' 2/2/2 ') }
  expect(addressesOf({ controlKnx: editedControls, statusKnx }, mappings)).toEqual([
    '2/2/2',
    '1/1/2',
  ])
  // Index 1 is the status mapping. No edited link is filled, so the last edited one is used as it
  // is, and the stored `1/1/2` doesn't come back.
  const editedStatuses = { ...statusKnx, position__1: knx('') }
  expect(addressesOf({ controlKnx, statusKnx: editedStatuses }, mappings)).toEqual(['1/1/1', ''])
})

test('if two fields edit the same link, the empty one is ignored', () => {
  const mappings = [mapping('control'), mapping('control')]
  const controlKnx = { position__0: knx('1/1/1'), position__1: knx('') }
  expect(addressesOf({ controlKnx }, mappings)).toEqual(['1/1/1', ''])
})

test('the link of an attribute is stored only if no other mapping needs its place', () => {
  const statusKnx = { position__1: knx('3/3/3') }
  expect(addressesOf({ statusKnx }, [mapping('control'), mapping('attribute')])[1]).toBe('3/3/3')
  // A KNX attribute link goes to the status side, which the mapping at index 0 now occupies. The
  // edit at index 1 is skipped, and nothing is stored under `position`, so the address is empty.
  const valueMappings = [mapping('status'), mapping('attribute')]
  expect(addressesOf({ statusKnx }, valueMappings)[1]).toBe('')
})

test('the links of a new device have the roles from its class', () => {
  const maps = emptyReferences()
  // The mapping at index 0 has no edited link and falls back to `1/1/1`, while index 1 has its
  // own.
  maps.controlKnx = { position: knx('1/1/1'), position__1: knx('1/1/9') }
  maps.statusKnx = { position: knx('  ') }
  const values = [{ valueKey: 'position' }]
  const valueMappings = [mapping('control', 'up'), mapping('control', 'stop'), mapping('status')]
  const { dpt } = knx('')
  expect(datapointsOf(values, 'knx', maps, valueMappings)).toEqual([
    {
      property_key: 'position',
      config: { groupAddress: '1/1/1', dpt, role: 'control', knxRole: 'up' },
    },
    {
      property_key: 'position',
      config: { groupAddress: '1/1/9', dpt, role: 'control', knxRole: 'stop' },
    },
  ])
  // Without mappings, both sides are looked up under the plain value key, and the side becomes the
  // role.
  maps.statusMatter = { position: { propertyId: 'p7', clusterId: 258, attributeId: 14 } }
  expect(datapointsOf(values, 'matter', maps, [])).toEqual([
    {
      property_key: 'position',
      propertyType: 'matter',
      propertyId: 'p7',
      config: { clusterId: 258, attributeId: 14, role: 'status' },
    },
  ])
})
