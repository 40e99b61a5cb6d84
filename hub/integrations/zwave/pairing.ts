import type { Hub } from '../../hub'
import { HubError } from '../../http'

/** Simulated duration of one stage of a pairing. */
export const STAGE_MS = 900

type Mode = 'idle' | 'including' | 'granting' | 'proving' | 'excluding'

const securityClassNames = new Map([
  [7, 'S2 Access Control'],
  [6, 'S2 Authenticated'],
  [5, 'S2 Unauthenticated'],
  [0, 'S0 Legacy'],
])

interface PairingResult {
  /** The highest security class that the user has granted. */
  security: string | undefined
}

/**
 * Simulates how a Z-Wave controller adds a device to its network (inclusion) or removes one
 * (exclusion). To add a device, the user has to grant security classes, and to enter the PIN of the
 * device if a high class was granted.
 */
export function createPairing(
  { emit, after }: Hub,
  integrationId: string,
  { include, exclude }: { include: (joined: PairingResult) => string; exclude: () => string },
) {
  let mode: Mode = 'idle'
  let run = 0
  let security: string | undefined

  const emitEvent = (event: string, eventFields: object) =>
    emit(event, { integrationId, ...eventFields })
  const progress = (stage: string, message: string) =>
    emitEvent(`zwave:${mode === 'excluding' ? 'exclusion' : 'inclusion'}:progress`, {
      stage,
      message,
    })

  function end(stage?: string, message = '') {
    if (stage) progress(stage, message)
    mode = 'idle'
    run++
  }

  /** Calls `act` after `STAGE_MS`, unless the pairing has ended by then. */
  function afterStage(act: () => void) {
    const currentRun = run
    after(STAGE_MS, () => currentRun === run && act())
  }

  function startMode(next: Mode) {
    if (mode !== 'idle') throw new HubError(409, 'The controller is busy with another device')
    mode = next
    run++
  }

  const completePairing = () => afterStage(() => end('done', include({ security })))

  return {
    include() {
      startMode('including')
      progress('started', 'Waiting for a device')
      afterStage(() => {
        progress('found', 'A device answers')
        afterStage(() => {
          mode = 'granting'
          emitEvent('zwave:s2:grant-request', {})
        })
      })
    },

    grant(classes: number[]) {
      if (mode !== 'granting') throw new HubError(409, 'No device waits for its keys')
      const highest = [...securityClassNames.keys()].find((value) => classes.includes(value))
      security = highest === undefined ? undefined : securityClassNames.get(highest)
      progress('keys', security ? `Granting ${security}` : 'Joining without security')
      // Only the two highest classes require the PIN on the device's label.
      if (highest !== 7 && highest !== 6) {
        mode = 'including'
        completePairing()
        return
      }
      mode = 'proving'
      afterStage(() =>
        emitEvent('zwave:s2:dsk-request', {
          dsk: '00000-31849-50236-11927-64408-29315-07762-58190',
        }),
      )
    },

    /**
     * Accepts any five digits, because there is no real device with a PIN on its label. Only 00000
     * is refused, to simulate a wrong PIN.
     */
    verifyPin(pin: unknown) {
      if (mode !== 'proving') throw new HubError(409, 'No device waits for its PIN')
      if (pin === false) end('error', 'Pairing was cancelled')
      else if (!/^\d{5}$/.test(String(pin)) || pin === '00000') {
        end('error', 'The PIN is not the one of this device')
      } else {
        mode = 'including'
        progress('keys', 'The device has proved itself')
        completePairing()
      }
    },

    exclude() {
      startMode('excluding')
      progress('started', 'Waiting for a device')
      afterStage(() => afterStage(() => end('excluded', exclude())))
    },

    stopIncluding() {
      if (mode !== 'excluding') end()
    },
    stopExcluding() {
      if (mode === 'excluding') end()
    },
  }
}
