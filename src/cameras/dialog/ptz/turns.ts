import { promiseTimeout } from '@vueuse/core'
import { latestWins, within } from '@/core/async'

/** A move that takes longer got lost on the way. */
const PATIENCE_MS = 5000
/** By then a camera that nobody could stop has come to its end. */
const STOP_TRIES = 30
const STOP_AGAIN_MS = 1000

/** A slow line may bring a move after what was asked later. The camera still ends where people want it. */
function newTurns() {
  /** Moves that the hub hasn't answered yet. */
  const underWay = new Set<Promise<unknown>>()
  const latestStop = latestWins()
  const latestPlace = latestWins()
  /** Whether the camera has heard to which place it was sent after its last move. */
  let place: Promise<boolean> | null = null

  return {
    /** `sent` ends with the hub's answer, and never fails. */
    noteMove(sent: Promise<unknown>) {
      latestStop.drop()
      latestPlace.drop()
      place = null
      underWay.add(sent)
      void sent.then(() => underWay.delete(sent))
    },

    /** A stop that gets lost, or arrives before a move that was sent earlier, is sent again. */
    async stop(send: (isRepeated: boolean) => Promise<boolean>) {
      const isLatest = latestStop()
      for (let tries = 0; tries < STOP_TRIES && isLatest(); tries++) {
        const overtaken = [...underWay]
        const isHeard = await send(tries > 0)
        if (isHeard && overtaken.length === 0) return
        await Promise.all(overtaken)
        if (!isHeard) await promiseTimeout(STOP_AGAIN_MS)
        // Whoever has sent it to a place meanwhile wants it to get there.
        if (await place) return
      }
    },

    /** Unless somebody steers it again before: a move that comes later would carry it on from there. */
    async goTo(request: () => Promise<unknown>) {
      const isLatest = latestPlace()
      async function send() {
        if (underWay.size > 0) await within(PATIENCE_MS, Promise.all(underWay))
        return isLatest() && request()
      }
      const sent = send()
      place = sent.then(
        (answer) => answer !== false,
        () => false,
      )
      await sent
    },
  }
}

const known = new Map<string, ReturnType<typeof newTurns>>()

/** What a camera was asked, by whichever of its controls. */
export function turnsOf(cameraId: string | number) {
  const id = String(cameraId)
  const turns = known.get(id) ?? newTurns()
  known.set(id, turns)
  return turns
}
