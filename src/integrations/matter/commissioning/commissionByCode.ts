import { apiPath } from '@/core/apiPath'
import { isRecord } from '@/core/hubList'
import { ApiError, apiSend } from '@/core/transport'

/**
 * Lets the hub take in a device that another controller shares. Answers the names of the devices,
 * once all is done.
 */
export async function commissionByCode(integrationId: string, typed: string): Promise<string[]> {
  const code = typed.trim()
  const setup = code.startsWith('MT:')
    ? { method: 'qrcode', qrCode: code }
    : { method: 'pairingcode', pairingCode: code }
  try {
    const answer = await apiSend(
      'POST',
      apiPath`/integrations/${integrationId}/matter/commission`,
      { ...setup, commissioningMode: 'admin' },
      { slow: true },
    )
    const names = isRecord(answer) ? answer.deviceNames : undefined
    return Array.isArray(names) ? names.map(String) : []
  } catch (error) {
    throw new Error(refusalOf(error), { cause: error })
  }
}

/** Of the reasons that the hub may give, `message` is the one for people. */
function refusalOf(error: unknown): string {
  const data = error instanceof ApiError && isRecord(error.data) ? error.data : undefined
  if (!data) return (error as Error).message
  return String(data.message || data.error || 'Commissioning failed')
}
