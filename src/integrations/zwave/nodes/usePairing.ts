import { onScopeDispose, reactive } from 'vue'
import { onHubEvent } from '@/core/hubEvents'
import { isUnanswered } from '@/core/transport'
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

interface Run {
  /** Nobody has ended it yet. */
  isWanted: boolean
  /** Until the hub has answered the start, and a stop after it where one is needed. */
  begun?: Promise<void>
}

const finalStages = ['done', 'error', 'excluded']

export interface KeyRequest {
  /** The key of the new device, without the five digits that prove who holds it. */
  rest: string
}

/**
 * Taking nodes into the network and out of it. A controller that waits for a device takes any that
 * comes along, so it never waits unseen: what this tab has started, it also ends.
 */
export function usePairing(integrationId: string, over: () => void) {
  const pairing = reactive({
    including: false,
    excluding: false,
    /** The hub has been told to end the mode. */
    stopping: { including: false, excluding: false },
    /** How far the hub is. */
    status: '',
    /** Why the last start failed. */
    refusal: '',
    /** The hub refused it: the controller may still wait for a device that everybody has left. */
    isBusy: false,
    isFreeing: false,
    /** The hub asks which security classes the new device may have. */
    isGranting: false,
    keyRequest: null as KeyRequest | null,

    start(mode: Mode) {
      if (pairing[mode]) return
      pairing[mode] = true
      pairing.refusal = ''
      pairing.isBusy = false
      if (mode === 'including') pairing.status = 'Starting inclusion mode…'
      const run: Run = { isWanted: true }
      run.begun = begin(mode, run, runs[mode]?.begun)
      runs[mode] = run
    },

    async stop(mode: Mode) {
      if (pairing.stopping[mode]) return
      pairing.stopping[mode] = true
      await halt(mode)
      pairing.stopping[mode] = false
      end(mode)
      over()
    },

    /** Ends whatever the controller does, whoever has begun it. */
    async free() {
      pairing.isFreeing = true
      const ended = await Promise.all([answer('stop-inclusion'), answer('stop-exclusion')])
      pairing.isFreeing = false
      if (!ended.includes(true)) return
      pairing.isBusy = false
      pairing.refusal = ''
      over()
    },

    grant(securityClasses: number[]) {
      pairing.isGranting = false
      return answer('s2-grant', { securityClasses, clientSideAuth: false })
    },

    /** The five digits, or false where nobody has them. */
    verify(pin: string | false) {
      pairing.keyRequest = null
      return answer('s2-verify-dsk', { pin })
    },
  })

  const runs: Partial<Record<Mode, Run>> = {}

  async function begin(mode: Mode, run: Run, before?: Promise<void>) {
    await before
    if (!run.isWanted) return
    const { start, stop } = commands[mode]
    try {
      await commandController(integrationId, start, mode === 'including' ? {} : undefined)
    } catch (error) {
      if (run.isWanted && run === runs[mode]) {
        pairing[mode] = false
        pairing.refusal = reasonOf(error)
        pairing.isBusy = !isUnanswered(error)
      }
      if (!isUnanswered(error)) return
      run.isWanted = false
    }
    // The stop may have overtaken the start, and a start without an answer may have been heard.
    if (!run.isWanted) await answer(stop)
  }

  function halt(mode: Mode) {
    runs[mode]!.isWanted = false
    return answer(commands[mode].stop)
  }

  function end(mode: Mode) {
    pairing[mode] = false
    if (mode === 'excluding') return
    Object.assign(pairing, { status: '', isGranting: false, keyRequest: null })
  }

  /** Nothing more can be done about a failure here: the mode ends all the same. */
  async function answer(command: ControllerCommand, record?: object): Promise<boolean> {
    try {
      await commandController(integrationId, command, record)
      return true
    } catch (error) {
      console.error(`[ZWave] ${command} failed:`, error)
      return false
    }
  }

  const hear = (name: string, handler: (event: ZWaveProgressEvent) => void) =>
    onHubEvent<ZWaveProgressEvent>(name, (event) => {
      if (event?.integrationId === integrationId) handler(event)
    })

  function follow(event: ZWaveProgressEvent) {
    if (!finalStages.includes(event.stage ?? '')) {
      pairing.status = progressText(event)
      return
    }
    end('including')
    end('excluding')
    if (event.stage === 'error') pairing.refusal = event.message ?? ''
    over()
  }
  hear('zwave:inclusion:progress', follow)
  hear('zwave:exclusion:progress', follow)
  hear('zwave:s2:grant-request', () => (pairing.isGranting = true))
  hear('zwave:s2:dsk-request', ({ dsk }) => {
    pairing.keyRequest = { rest: String(dsk ?? '').slice(5) }
  })

  onScopeDispose(() => {
    for (const mode of ['including', 'excluding'] as const) {
      if (pairing[mode]) void halt(mode)
    }
  })

  return pairing
}
