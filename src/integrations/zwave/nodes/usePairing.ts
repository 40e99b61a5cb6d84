import { onScopeDispose, reactive } from 'vue'
import { withTimeout } from '@/core/async'
import { onHubEvent } from '@/core/hubEvents'
import { isHubUnavailable } from '@/core/transport'
import { reasonOf } from '@/ui/useActions'
import {
  commandController,
  progressText,
  type ControllerCommand,
  type ZWaveProgressEvent,
} from '../zwave'

type Mode = 'including' | 'excluding'

const commands = {
  including: { start: 'include', stop: 'stop-inclusion' },
  excluding: { start: 'exclude', stop: 'stop-exclusion' },
} as const

interface ModeRun {
  /** False as soon as the mode is stopped. */
  isActive: boolean
  /**
   * Resolves when the hub has responded to the start, and to the repeated stop if the mode was
   * stopped meanwhile. The next start of the mode waits for this promise, because the repeated stop
   * could otherwise end the new run.
   */
  startCompleted?: Promise<void>
}

/**
 * The next start waits no longer than this, because some hubs respond to a start only when a device
 * joins.
 */
const MAX_WAIT_MS = 3000

const finalStages = ['done', 'error', 'excluded']

export interface KeyRequest {
  /**
   * The new device's key, without its first five digits. The user has to type those, to prove that
   * the device is at hand.
   */
  remainingKey: string
}

/**
 * Adds devices to the Z-Wave network (inclusion) and removes them (exclusion). A mode that was
 * started here is stopped when the tab closes, because any device nearby could join or leave the
 * network while the mode is on.
 */
export function usePairing(integrationId: string, onFinished: () => void) {
  const pairing = reactive({
    including: false,
    excluding: false,
    /** True after the hub was asked to stop the mode, until it responds. */
    stopping: { including: false, excluding: false },
    /** The hub's last message about the progress. */
    status: '',
    /** Why the last start failed, or the error that the hub reported while the mode was on. */
    refusal: '',
    /**
     * True if the hub has refused to start a mode, probably because another user has left a mode
     * on. The tab then offers to stop all modes.
     */
    isBusy: false,
    isStoppingAll: false,
    /** True while the hub waits for the user to choose the security classes of the new device. */
    isGranting: false,
    keyRequest: null as KeyRequest | null,

    start(mode: Mode) {
      if (pairing[mode]) return
      pairing[mode] = true
      pairing.refusal = ''
      pairing.isBusy = false
      if (mode === 'including') pairing.status = 'Starting inclusion mode…'
      const run: ModeRun = { isActive: true }
      run.startCompleted = begin(mode, run, runs[mode]?.startCompleted)
      runs[mode] = run
    },

    async stop(mode: Mode) {
      if (pairing.stopping[mode]) return
      pairing.stopping[mode] = true
      await stopMode(mode)
      pairing.stopping[mode] = false
      resetMode(mode)
      onFinished()
    },

    /** Stops both modes, no matter who has started them. */
    async stopAllModes() {
      pairing.isStoppingAll = true
      const results = await Promise.all([
        sendCommand('stop-inclusion'),
        sendCommand('stop-exclusion'),
      ])
      pairing.isStoppingAll = false
      if (!results.includes(true)) return
      pairing.isBusy = false
      pairing.refusal = ''
      onFinished()
    },

    grant(securityClasses: number[]) {
      pairing.isGranting = false
      return sendCommand('s2-grant', { securityClasses, clientSideAuth: false })
    },

    /**
     * Closes the dialog for the security classes without a choice. That denies all classes, but only
     * on the screen that started the pairing: other screens show the dialog too, and closing it
     * there must not decide for the user who is adding the device.
     */
    dismissGrant() {
      if (pairing.including) return pairing.grant([])
      pairing.isGranting = false
    },

    /** Sends the first five digits of the device's key, or false if the user doesn't know them. */
    verify(pin: string | false) {
      pairing.keyRequest = null
      return sendCommand('s2-verify-dsk', { pin })
    },

    /** Closes the dialog for the key, like `dismissGrant`. */
    dismissKeyRequest() {
      if (pairing.including) return pairing.verify(false)
      pairing.keyRequest = null
    },
  })

  const runs: Partial<Record<Mode, ModeRun>> = {}
  /** The run of each mode whose start was sent last. */
  const sentRuns: Partial<Record<Mode, ModeRun>> = {}

  async function begin(mode: Mode, run: ModeRun, previousStart?: Promise<void>) {
    if (previousStart) await withTimeout(MAX_WAIT_MS, previousStart)
    if (!run.isActive) return
    sentRuns[mode] = run
    const { start, stop } = commands[mode]
    try {
      await commandController(integrationId, start, mode === 'including' ? {} : undefined)
    } catch (error) {
      if (run.isActive && run === runs[mode]) {
        pairing[mode] = false
        pairing.refusal = reasonOf(error)
        pairing.isBusy = !isHubUnavailable(error)
      }
      if (!isHubUnavailable(error)) return
      run.isActive = false
    }
    // The mode may be on although the app shows it as off: the stop may have reached the hub before
    // the start, or only the response to the start was lost. So stop it again, unless the user has
    // started it anew.
    if (!run.isActive && !sentRuns[mode].isActive) await sendCommand(stop)
  }

  function stopMode(mode: Mode) {
    runs[mode]!.isActive = false
    return sendCommand(commands[mode].stop)
  }

  function resetMode(mode: Mode) {
    pairing[mode] = false
    if (mode === 'excluding') return
    Object.assign(pairing, { status: '', isGranting: false, keyRequest: null })
  }

  /**
   * Sends a command and returns whether it worked. Errors are only logged, because the user can't
   * do anything about them here.
   */
  async function sendCommand(command: ControllerCommand, record?: object): Promise<boolean> {
    try {
      await commandController(integrationId, command, record)
      return true
    } catch (error) {
      console.error(`[ZWave] ${command} failed:`, error)
      return false
    }
  }

  const onPairingEvent = (name: string, handler: (event: ZWaveProgressEvent) => void) =>
    onHubEvent<ZWaveProgressEvent>(name, (event) => {
      if (event?.integrationId === integrationId) handler(event)
    })

  function handleProgress(event: ZWaveProgressEvent) {
    if (!finalStages.includes(event.stage ?? '')) {
      pairing.status = progressText(event)
      return
    }
    resetMode('including')
    resetMode('excluding')
    if (event.stage === 'error') pairing.refusal = event.message ?? ''
    onFinished()
  }
  onPairingEvent('zwave:inclusion:progress', handleProgress)
  onPairingEvent('zwave:exclusion:progress', handleProgress)
  onPairingEvent('zwave:s2:grant-request', () => (pairing.isGranting = true))
  onPairingEvent('zwave:s2:dsk-request', ({ dsk }) => {
    pairing.keyRequest = { remainingKey: String(dsk ?? '').slice(5) }
  })

  onScopeDispose(() => {
    for (const mode of ['including', 'excluding'] as const) {
      if (pairing[mode]) void stopMode(mode)
    }
  })

  return pairing
}
