import { latestWins, within } from '@/core/async'

/** A move that takes longer got lost on the way. */
const PATIENCE_MS = 5000

const newTurns = () => ({
  /** Moves that the hub hasn't answered yet. */
  underWay: new Set<Promise<unknown>>(),
  latestStop: latestWins(),
  latestPlace: latestWins(),
  /** Whether the camera has heard to which place it was sent after its last move. */
  place: null as Promise<boolean> | null,
})
const known = new Map<string, ReturnType<typeof newTurns>>()

/** What a camera was asked, by whichever of its controls. */
export function turnsOf(cameraId: string | number) {
  const id = String(cameraId)
  const turns = known.get(id) ?? newTurns()
  known.set(id, turns)
  return turns
}

/**
 * Sends a camera to a place, unless somebody steers it again before: a move that comes later would
 * carry it on from there.
 */
export async function turnTo(cameraId: string | number, request: () => Promise<unknown>) {
  const turns = turnsOf(cameraId)
  const isLatest = turns.latestPlace()
  async function send() {
    if (turns.underWay.size > 0) await within(PATIENCE_MS, Promise.all(turns.underWay))
    return isLatest() && request()
  }
  const sent = send()
  turns.place = sent.then(
    (answer) => answer !== false,
    () => false,
  )
  await sent
}
