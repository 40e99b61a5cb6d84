const steps: Partial<Record<string, [right: number, down: number]>> = {
  ArrowLeft: [-1, 0],
  ArrowRight: [1, 0],
  ArrowUp: [0, -1],
  ArrowDown: [0, 1],
}

/** Returns by how many columns and rows an arrow key moves a tile; undefined for other keys. */
export const arrowStep = (key: string) => steps[key]
