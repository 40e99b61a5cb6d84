import type { Hub } from '../../hub'
import { HubError } from '../../http'

/** How long a stage takes. */
export const STAGE_MS = 900

type Mode = 'idle' | 'including' | 'granting' | 'proving' | 'excluding'

const names = new Map([
  [7, 'S2 Access Control'],
  [6, 'S2 Authenticated'],
  [5, 'S2 Unauthenticated'],
  [0, 'S0 Legacy'],
])

interface Joined {
  /** The highest class that was granted. */
  security: string | undefined
}

/**
 * A controller in inclusion or exclusion mode: it finds a device by itself, then waits for people
 * to grant its keys and to read its PIN. Whatever ends early leaves it idle.
 */
export function createPairing(
  { emit, after }: Hub,
  integrationId: string,
  { include, exclude }: { include: (joined: Joined) => string; exclude: () => string },
) {
  let mode: Mode = 'idle'
  let run = 0
  let security: string | undefined

  const tell = (event: string, about: object) => emit(event, { integrationId, ...about })
  const progress = (stage: string, message: string) =>
    tell(`zwave:${mode === 'excluding' ? 'exclusion' : 'inclusion'}:progress`, { stage, message })

  function end(stage?: string, message = '') {
    if (stage) progress(stage, message)
    mode = 'idle'
    run++
  }

  /** Unless something else has begun in the meantime. */
  function soon(act: () => void) {
    const mine = run
    after(STAGE_MS, () => mine === run && act())
  }

  function begin(next: Mode) {
    if (mode !== 'idle') throw new HubError(409, 'The controller is busy with another device')
    mode = next
    run++
  }

  const join = () => soon(() => end('done', include({ security })))

  return {
    include() {
      begin('including')
      progress('started', 'Waiting for a device')
      soon(() => {
        progress('found', 'A device answers')
        soon(() => {
          mode = 'granting'
          tell('zwave:s2:grant-request', {})
        })
      })
    },

    grant(classes: number[]) {
      if (mode !== 'granting') throw new HubError(409, 'No device waits for its keys')
      const highest = [...names.keys()].find((value) => classes.includes(value))
      security = highest === undefined ? undefined : names.get(highest)
      progress('keys', security ? `Granting ${security}` : 'Joining without security')
      // Only the two highest classes ask who holds the device.
      if (highest !== 7 && highest !== 6) {
        mode = 'including'
        join()
        return
      }
      mode = 'proving'
      soon(() =>
        tell('zwave:s2:dsk-request', { dsk: '00000-31849-50236-11927-64408-29315-07762-58190' }),
      )
    },

    /** Nobody can read a label here: any five digits are right, except for all zeros. */
    prove(pin: unknown) {
      if (mode !== 'proving') throw new HubError(409, 'No device waits for its PIN')
      if (pin === false) end('error', 'Pairing was cancelled')
      else if (!/^\d{5}$/.test(String(pin)) || pin === '00000') {
        end('error', 'The PIN is not the one of this device')
      } else {
        mode = 'including'
        progress('keys', 'The device has proved itself')
        join()
      }
    },

    exclude() {
      begin('excluding')
      progress('started', 'Waiting for a device')
      soon(() => soon(() => end('excluded', exclude())))
    },

    stopIncluding() {
      if (mode !== 'excluding') end()
    },
    stopExcluding() {
      if (mode === 'excluding') end()
    },
  }
}
