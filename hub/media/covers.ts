/*
 * Draws square album covers as SVG text from a few shapes. Each cover is a function that joins its
 * shapes from back to front, and `drawCover` picks one by album title and wraps it in a 400 by 400
 * picture.
 */
import { box, CREAM, DARK, dot, fade, line, shape, svg } from '../home/drawings/brush'

const sky = (top: string, bottom: string) =>
  `<defs>${fade('sky', top, bottom)}</defs>${box(0, 0, 400, 400, 'url(#sky)', 0)}`
/**
 * Four arcs, each 100 wide, span the picture. `t` mirrors the arc before it, so crests and troughs
 * alternate, and the area is filled down to the bottom edge.
 */
const wave = (y: number, fill: string) =>
  shape(`M0 ${y}q50 -26 100 0t100 0t100 0t100 0V400H0Z`, fill)

/** The drawn covers, by album. Albums that aren't listed have none. */
const covers: Record<string, () => string> = {
  'Evenings at Home': () =>
    sky('#3d3a5c', '#c97b5d') +
    dot(290, 110, 44, '#fff1cf') +
    shape('M0 400V270L110 180L220 270V400Z', '#2e2a43') +
    shape('M180 400V300L280 220L380 300V400Z', DARK) +
    [70, 120].map((x) => box(x, 290, 30, 38, '#ffd48a', 4)).join('') +
    [240, 300].map((x) => box(x, 320, 30, 38, '#ffd48a', 4)).join(''),
  'Harbour Lights': () =>
    sky('#1f4c63', '#f0b98a') +
    shape('M180 300L192 120h26L230 300Z', CREAM) +
    shape('M188 190h34l3 36h-40Z M184 258h42l3 36h-48Z', '#c9694f') +
    box(190, 92, 30, 30, '#ffe3a8', 4) +
    shape('M205 106L400 50V150Z', '#ffe3a8', 0.35) +
    wave(300, '#2d6a80') +
    wave(340, '#1f4c63'),
  'Paper Boats': () =>
    sky('#b9d4c8', '#f7ead8') +
    dot(200, 150, 70, '#e39b5d') +
    shape('M90 250h220l-46 66H136Z', CREAM) +
    shape('M200 130L276 250H124Z', '#ffffff') +
    line('M200 130V250', '#d8cbb8', 3) +
    wave(306, '#5f8f9c') +
    wave(350, '#47737f'),
}

export function drawCover(album: string): string | null {
  const cover = covers[album]
  // Callers get null for an album without a drawing.
  return cover ? svg(400, 400, [cover()]) : null
}
