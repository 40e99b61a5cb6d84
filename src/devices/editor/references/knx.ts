import type { Dpt } from '../deviceClasses'
import type { KnxGroupAddress } from './datapoints'
import { dptMainNumber } from './references'

/** The names of KNX datapoint types, by main number. */
export const knxDptNames: Record<number, string> = {
  1: 'Boolean (On/Off, Switch)',
  2: 'Boolean Controlled',
  3: 'Dimming Control (3-bit)',
  4: 'Character (ASCII)',
  5: 'Unsigned Int (0-255, Percentage)',
  6: 'Signed Int (-128 to 127)',
  7: 'Unsigned Int (0-65535)',
  8: 'Signed Int (-32768 to 32767)',
  9: 'Float (Temperature, Brightness)',
  10: 'Time',
  11: 'Date',
  12: 'Unsigned Int (0-4294967295)',
  13: 'Signed Int (4-byte)',
  14: 'Float (4-byte)',
  16: 'String (14 characters)',
  17: 'Scene Number',
  18: 'Scene Control',
  19: 'DateTime',
  20: 'Enum (HVAC Mode)',
  232: 'RGB Color (3-byte)',
}

export const dptOf = ({ dpt, dptType }: KnxGroupAddress): Dpt | undefined => dpt || dptType

export const addressText = ({ groupAddress, addressName }: KnxGroupAddress) =>
  addressName ? `${groupAddress} - ${addressName}` : groupAddress

/**
 * Returns the group addresses that match the search. `search` has to be in lower case, and a
 * `mainNumber` of null means all datapoint types.
 */
export function findAddresses(
  addresses: readonly KnxGroupAddress[],
  search: string,
  mainNumber: number | null,
): KnxGroupAddress[] {
  return addresses.filter((address) => {
    if (mainNumber !== null && dptMainNumber(dptOf(address)) !== mainNumber) return false
    const { groupAddress, addressName, dpt } = address
    return [groupAddress, addressName, dpt].some((text) =>
      String(text ?? '')
        .toLowerCase()
        .includes(search),
    )
  })
}
