import { apiPath } from '@/core/apiPath'
import { isRecord } from '@/core/parseRecords'
import { apiSend } from '@/core/transport'
import { requestErrorText } from '../../frame/requestErrorText'

/**
 * Makes the hub add a device that another controller shares. That can take minutes. Returns the
 * names of the new devices.
 */
export async function commissionByCode(
  integrationId: string,
  enteredCode: string,
): Promise<string[]> {
  const code = enteredCode.trim()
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
    throw new Error(requestErrorText(error, 'Commissioning failed'), { cause: error })
  }
}
