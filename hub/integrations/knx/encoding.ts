import { isRecord } from '@/core/parseRecords'
import type { Dpt } from '@/devices/editor/deviceClasses'
import { HubError } from '../../http'

/**
 * Returns the main and sub type of a datapoint type, which can be written as "9.001", "DPST-9-1" or
 * 9.
 */
export function dptPartsOf(dpt: Dpt | undefined): [main: number, sub: string | undefined] {
  const [main, sub] = String(dpt ?? '').match(/\d+/g) ?? []
  return [Number(main ?? 0), sub?.padStart(3, '0')]
}

/** Returns a value as the bytes of a KNX telegram. */
export function encode(dpt: Dpt | undefined, value: unknown): Buffer {
  const [main, sub] = dptPartsOf(dpt)
  const number = Number(value) || 0
  const bytes = Buffer.alloc(4)
  switch (main) {
    case 1:
      return Buffer.of(value ? 1 : 0)
    case 3: {
      const { decr_incr = 0, data = 0 } = isRecord(value) ? value : {}
      return Buffer.of((decr_incr ? 8 : 0) | (Number(data) & 7))
    }
    case 5:
      return Buffer.of(Math.round(sub === '001' ? number * 2.55 : number) & 255)
    case 7:
      bytes.writeUInt16BE(Math.round(number) & 0xffff)
      return bytes.subarray(0, 2)
    case 9:
      bytes.writeUInt16BE(shortFloat(number))
      return bytes.subarray(0, 2)
    case 13:
      bytes.writeInt32BE(Math.round(number) | 0)
      return bytes
    case 14:
      bytes.writeFloatBE(number)
      return bytes
    case 16:
      return Buffer.from(String(value ?? '').padEnd(14, '\0'), 'latin1').subarray(0, 14)
    case 232:
      return Buffer.from(String(value ?? '').replace('#', ''), 'hex')
    default:
      return Buffer.of(Math.round(number) & 255)
  }
}

/**
 * Returns a number as the two-byte float of KNX: in hundredths, halved until it fits into eleven
 * bits and a sign. The exponent is the number of halvings.
 */
function shortFloat(value: number) {
  let mantissa = Math.round(value * 100)
  let exponent = 0
  while ((mantissa < -2048 || mantissa > 2047) && exponent < 15) {
    mantissa = Math.round(mantissa / 2)
    exponent++
  }
  return (mantissa < 0 ? 0x8000 : 0) | (exponent << 11) | (mantissa & 0x7ff)
}

/**
 * Converts text that a user has typed to a value of this datapoint type. If that isn't possible,
 * the request is refused.
 */
export function parseValue(text: string, dpt: Dpt | undefined): unknown {
  const [main] = dptPartsOf(dpt)
  if (main === 16 || main === 232) return text
  const word = text.trim().toLowerCase()
  const isOn = ['1', 'true', 'on'].includes(word)
  if (main === 1) {
    if (!isOn && !['0', 'false', 'off'].includes(word)) {
      throw new HubError(400, `"${text}" is neither on nor off`)
    }
    return isOn
  }
  if (!word || Number.isNaN(Number(word))) throw new HubError(400, `"${text}" is no number`)
  return Number(word)
}
