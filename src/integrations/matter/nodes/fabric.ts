/*
 * Shows the state of the hub's Matter controller as a text dialog, and resets its network after a
 * confirmation. Both actions enter the integration's id in a shared reactive set before their
 * request and remove it afterwards, which blocks a second run and lets the interface show the
 * first. Failures end in a dialog instead of an exception, so callers need no error handling for
 * the requests.
 */
import { reactive } from 'vue'
import { apiPath } from '@/core/apiPath'
import { apiJson, apiSend } from '@/core/transport'
import { confirmDialog, noticeDialog } from '@/ui/confirmDialog'
import { requestErrorText } from '../../frame/requestErrorText'

/** The state of the hub's Matter controller and its network. */
export interface MatterDiagnostics {
  /**
   * Only the exact word "connected" counts as connected. Another word or a missing status is shown
   * as disconnected.
   */
  status?: string
  fabricId?: string
  compressedFabricId?: string
  fabricIndex?: number
  commissionedNodeCount?: number
  storagePath?: string
  physicalInterfaces?: string[]
  virtualInterfaces?: string[]
  wifiCredentialsSet?: boolean
  threadDatasetSet?: boolean
  /**
   * Without this object the dialog has no line about UDP. If it is there but `success` is missing,
   * the test is shown as failed.
   */
  udpTest?: { success?: boolean; boundAddress?: string; boundPort?: number; error?: string }
  recommendations?: string[]
}

/**
 * Each field may be missing, so each line has its own fallback. An empty object still gives a
 * complete text.
 */
function diagnosticLines(diagnostics: MatterDiagnostics): string[] {
  const { udpTest, recommendations } = diagnostics
  // Leaves out a missing part together with its colon: a port of 5000 without an address gives
  // "5000". If both are missing, the text is empty and the line below shows "N/A".
  const boundTo = [udpTest?.boundAddress, udpTest?.boundPort].filter(Boolean).join(':')
  const isSet = (set: boolean | undefined) => (set ? '✅ Set' : '❌ Not set')
  // `||` instead of `??`, because joining an empty list gives an empty text, which should read
  // "None" too.
  const joinNames = (names: string[] | undefined) => names?.join(', ') || 'None'
  return [
    `Status: ${diagnostics.status === 'connected' ? '✅ Connected' : '❌ Disconnected'}`,
    `Fabric ID: ${diagnostics.fabricId || 'N/A'}`,
    `Compressed Fabric ID: ${diagnostics.compressedFabricId || 'N/A'}`,
    `Fabric Index: ${diagnostics.fabricIndex || 'N/A'}`,
    `Commissioned Nodes: ${diagnostics.commissionedNodeCount ?? 0}`,
    `Storage Path: ${diagnostics.storagePath || 'N/A'}`,
    '',
    '🌐 Network Configuration',
    '',
    `Physical Interfaces: ${joinNames(diagnostics.physicalInterfaces)}`,
    `Virtual Interfaces: ${joinNames(diagnostics.virtualInterfaces)}`,
    `WiFi Credentials: ${isSet(diagnostics.wifiCredentialsSet)}`,
    `Thread Dataset: ${isSet(diagnostics.threadDatasetSet)}`,
    '',
    ...(udpTest?.success ? ['UDP Binding: ✅ Success', `  Bound to: ${boundTo || 'N/A'}`] : []),
    ...(udpTest && !udpTest.success
      ? ['UDP Binding: ❌ Failed', `  Error: ${udpTest.error || 'N/A'}`]
      : []),
    ...(recommendations?.length ? ['', '📋 Recommendations:'] : []),
    ...(recommendations ?? []).map((text, index) => `  ${index + 1}. ${text}`),
  ]
}

/**
 * The ids of the integrations for which a request is running. They are kept outside the component,
 * so that a user who leaves the tab and returns still sees that the request is running.
 */
export const runningRequests = {
  diagnosing: reactive(new Set<string>()),
  resetting: reactive(new Set<string>()),
}

/**
 * Asks the hub for its diagnostics and opens them in a dialog. A call for an integration that is
 * already being diagnosed does nothing.
 */
export async function showDiagnostics(integrationId: string): Promise<void> {
  if (runningRequests.diagnosing.has(integrationId)) return
  // Nothing is awaited between the check and this line, so two quick clicks can't both get
  // through.
  runningRequests.diagnosing.add(integrationId)
  try {
    const diagnostics = await apiJson<MatterDiagnostics | null>(
      apiPath`/integrations/${integrationId}/matter/diagnostics`,
    )
    console.log('Full diagnostics:', diagnostics)
    // The dialog isn't awaited. Otherwise the id would stay in the set, and the request would seem
    // to run, until the user closed the dialog. An answer of null is shown like an empty object.
    void noticeDialog('🔐 Matter Fabric Information', diagnosticLines(diagnostics ?? {}).join('\n'))
  } catch (error) {
    const reason = requestErrorText(error, 'Failed to get network diagnostics')
    void noticeDialog(`Failed to get diagnostics: ${reason}`)
  } finally {
    // Runs after a failure as well. An id left in the set would block this action until the page
    // is reloaded.
    runningRequests.diagnosing.delete(integrationId)
  }
}

/**
 * Starts a new Matter network without devices, after the user has confirmed it. Returns whether
 * that worked.
 */
export async function resetFabric(integrationId: string): Promise<boolean> {
  const isSure = await confirmDialog({
    title: '⚠️ Reset Matter Fabric?',
    message: [
      'This will:',
      '- Delete all Matter storage and credentials',
      '- Generate a new Fabric ID',
      '- Remove all commissioned devices',
      '- Require re-commissioning all devices',
      '',
      'This action CANNOT be undone. Continue?',
    ].join('\n'),
    confirmLabel: 'Reset Fabric',
    danger: true,
  })
  // Checked after the confirmation, because another reset can start while the dialog is open. A
  // refusal and a reset that is already running both return false without a message.
  if (!isSure || runningRequests.resetting.has(integrationId)) return false
  runningRequests.resetting.add(integrationId)
  try {
    const path = apiPath`/integrations/${integrationId}/matter/reset-fabric`
    await apiSend('POST', path, null, { slow: true })
    void noticeDialog(
      '✅ Fabric reset successful!',
      'The Matter controller will restart with a new Fabric ID.\nPlease refresh the page in a few seconds.',
    )
    // Returned while the success dialog may still be open, so the caller can react at once.
    return true
  } catch (error) {
    void noticeDialog(
      `❌ Failed to reset fabric: ${requestErrorText(error, 'Failed to reset fabric')}`,
    )
    return false
  } finally {
    runningRequests.resetting.delete(integrationId)
  }
}
