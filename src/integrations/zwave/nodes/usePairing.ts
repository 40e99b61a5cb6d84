import { onScopeDispose, reactive } from 'vue'
import { onHubEvent } from '@/core/hubEvents'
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
    /** The hub asks which security classes the new device may have. */
    isGranting: false,
    keyRequest: null as KeyRequest | null,

    async start(mode: Mode) {
      if (pairing[mode]) return
      pairing[mode] = true
      pairing.refusal = ''
      if (mode === 'including') pairing.status = 'Starting inclusion mode…'
      try {
        await commandController(
          integrationId,
          commands[mode].start,
          mode === 'including' ? {} : undefined,
        )
      } catch (error) {
        pairing[mode] = false
        pairing.refusal = reasonOf(error)
      }
    },

    async stop(mode: Mode) {
      if (pairing.stopping[mode]) return
      pairing.stopping[mode] = true
      await answer(commands[mode].stop)
      pairing.stopping[mode] = false
      end(mode)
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

  function end(mode: Mode) {
    pairing[mode] = false
    if (mode === 'excluding') return
    Object.assign(pairing, { status: '', isGranting: false, keyRequest: null })
  }

  /** Nothing more can be done about a failure here: the mode ends all the same. */
  async function answer(command: ControllerCommand, record?: object) {
    try {
      await commandController(integrationId, command, record)
    } catch (error) {
      console.error(`[ZWave] ${command} failed:`, error)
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
      if (pairing[mode]) void answer(commands[mode].stop)
    }
  })

  return pairing
}
