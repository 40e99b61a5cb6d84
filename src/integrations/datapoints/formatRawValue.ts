import { isRecord } from '@/core/parseRecords'

/**
 * Formats the value of a datapoint. The hub sends either the decoded value or the bytes of the
 * telegram.
 */
export function formatRawValue(value: unknown): string {
  if (value === null || value === undefined) return '-'
  if (isRecord(value) && value.type === 'Buffer' && Array.isArray(value.data)) {
    return formatBytes(Uint8Array.from(value.data as number[]))
  }
  if (typeof value === 'boolean') return value ? 'ON' : 'OFF'
  if (typeof value === 'number') return value.toFixed(2)
  return typeof value === 'string' ? value : JSON.stringify(value)
}

/**
 * Four bytes can be a float or an integer, and the value doesn't say which. If the float would be
 * larger than this, the bytes are read as an integer.
 */
const MAX_FLOAT = 1e10

function formatBytes(bytes: Uint8Array): string {
  const view = new DataView(bytes.buffer)
  switch (bytes.length) {
    case 1:
      return String(view.getUint8(0))
    case 2: {
      // The 16-bit float of KNX: a sign, four bits of exponent and eleven of mantissa, in
      // hundredths.
      const word = view.getUint16(0)
      const mantissa = (word & 0x7ff) - (word & 0x8000 ? 2048 : 0)
      return (0.01 * mantissa * 2 ** ((word >> 11) & 15)).toFixed(2)
    }
    case 4: {
      const number = view.getFloat32(0)
      return Math.abs(number) < MAX_FLOAT ? number.toFixed(2) : String(view.getInt32(0))
    }
    default:
      return `0x${Array.from(bytes, (byte) => byte.toString(16).padStart(2, '0')).join('')}`
  }
}
