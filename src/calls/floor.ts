type Hold = (isHeld: boolean) => void

const talks: Hold[] = []

/**
 * Whoever answers the door during a call is not to be overheard by it: the talk that began last has
 * the floor, and those before it are held, neither heard nor hearing, until it is over. Answers what
 * ends this one.
 */
export function takeFloor(hold: Hold): () => void {
  talks.at(-1)?.(true)
  talks.push(hold)
  return () => {
    const index = talks.indexOf(hold)
    if (index < 0) return
    talks.splice(index, 1)
    if (index === talks.length) talks.at(-1)?.(false)
  }
}
