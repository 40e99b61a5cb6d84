import type { WidgetDraft } from './dashboards'

/**
 * Positions of the devices on the plan of the ground floor, in pixels. Each is the centre of a
 * device's pin.
 */
const pinPositions: Record<string, [x: number, y: number]> = {
  'garage-door': [500, 160],
  'garage-light': [350, 250],
  'car-charger': [350, 350],
  'garage-camera': [655, 200],
  'garage-alarm': [655, 350],
  'washing-machine': [757, 185],
  dryer: [843, 185],
  'heat-pump': [886, 350],
  'front-door': [1070, 170],
  'hall-light': [1065, 300],
  'kitchen-ceiling': [1380, 250],
  worktop: [1270, 170],
  'cooker-hood': [1380, 325],
  'coffee-machine': [1578, 190],
  'living-ceiling': [560, 590],
  'living-heating': [350, 470],
  'floor-lamp': [370, 700],
  television: [640, 470],
  bookshelf: [870, 470],
  'living-air': [800, 600],
  'living-blinds': [510, 750],
  'dining-pendant': [1340, 626],
  'dining-heating': [1570, 730],
  awning: [400, 820],
  'terrace-lights': [650, 888],
  'christmas-tree': [960, 920],
  'pool-water': [1410, 925],
  'pool-pump': [1700, 925],
  'front-door-camera': [1180, 70],
  'path-lights': [760, 90],
  'garden-camera': [180, 800],
  'lawn-sprinklers': [1740, 720],
}

const PIN_SIZE = 84

/** A pin's place is stored in pixels of the plan and, for older clients, in percent. */
const boxAt = (x: number, y: number, w: number, h: number) => ({
  ...{ x, y, w, h },
  xPct: (x / 1920) * 100,
  yPct: (y / 1080) * 100,
  widthPct: (w / 1920) * 100,
  heightPct: (h / 1080) * 100,
})

export const planPins = (): WidgetDraft[] => [
  ...Object.entries(pinPositions).map(([id, [x, y]]): WidgetDraft => {
    const box = boxAt(x - PIN_SIZE / 2, y - PIN_SIZE / 2, PIN_SIZE, PIN_SIZE)
    return ['device-icon', { id, ...box }, [0, 0]]
  }),
  ['weather', { compactMode: true, ...boxAt(30, 400, 240, 120) }, [0, 0]],
]
