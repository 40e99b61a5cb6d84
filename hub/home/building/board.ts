import type { Viewpoint } from '@/dashboards/model/viewpoints/useBimViewpoints'
import type { Board } from '../dashboards'
import { timestamps } from '../valueBuilders'
import { STOREY_HEIGHT } from './house'
import { LAWN, TREE_LAYER } from './furniture'

export const BUILDING = 'building'

/**
 * Converts a position on the plan (east, north, up) to the coordinates of the 3D model in the
 * client. In the model, `y` points up, and the origin is the first corner in the building's file,
 * which is a corner of the lawn.
 */
const toModelPosition = (east: number, north: number, up: number) => ({
  x: east - LAWN.west,
  y: up - LAWN.top,
  z: LAWN.south - north,
})

type Position = [east: number, north: number, up: number]

const pins: [device: string, ...Position][] = [
  ['living-ceiling', 2.6, 6.6, 1.9],
  ['floor-lamp', 0.6, 7.7, 1.5],
  ['living-heating', 5.4, 5.1, 1.3],
  ['television', 2.7, 8, 1],
  ['worktop', 8, 7.9, 1.35],
  ['kitchen-ceiling', 6.6, 6.6, 2.2],
  ['coffee-machine', 9.5, 6.2, 1.1],
  ['dining-pendant', 7.8, 2.4, 1.6],
  ['hall-light', 2.3, 2, 1.9],
  ['front-door', 2.4, 0, 1.2],
  ['washing-machine', 4.1, 0.6, 1],
  ['garage-door', 12, -0.6, 1.4],
  ['terrace-lights', 3, 10.4, 0.3],
]
const upstairsPins: typeof pins = [
  ['bedroom-ceiling', 2.8, 5.4, STOREY_HEIGHT + 1.9],
  ['reading-lamp', 4.1, 8.1, STOREY_HEIGHT + 0.8],
  ['night-light', 7.6, 6.4, STOREY_HEIGHT + 1.2],
  ['bathroom-mirror', 6.6, 1.4, STOREY_HEIGHT + 1.4],
  ['desk-lamp', 8.4, 0.5, STOREY_HEIGHT + 1.1],
]

/**
 * Devices that are shown as a tile, which switches them with one tap. An icon would open their
 * controls instead.
 */
const tileDevices = ['worktop', 'hall-light']

export const buildingBoard = (): Board => ({
  id: BUILDING,
  name: 'Building',
  icon: 'view_in_ar',
  layoutType: 'bim',
  layoutConfig: {},
  isDefault: false,
  isTemplate: false,
  sortOrder: 0,
  ...timestamps,
  widgets: [...pins, ...upstairsPins].map(([id, ...place], index) => {
    const { x: x3d, y: y3d, z: z3d } = toModelPosition(...place)
    const config = { id, x3d, y3d, z3d }
    return {
      id: `${BUILDING}-${index + 1}`,
      dashboardId: BUILDING,
      ...(tileDevices.includes(id)
        ? { widgetType: 'device-button', widgetConfig: { ...config, w: 200, h: 130 } }
        : { widgetType: 'device-icon', widgetConfig: { ...config, w: 140, h: 140 } }),
      positionX: 0,
      positionY: 0,
      colSpan: 1,
      rowSpan: 1,
      sortOrder: index,
      ...timestamps,
    }
  }),
})

interface View {
  from: Position
  to: Position
  /**
   * Height in metres above which everything is hidden, so that the rooms can be seen from above.
   */
  cutAt?: number
}

const view = (name: string, icon: string, { from, to, cutAt }: View) => ({
  id: name.toLowerCase().replaceAll(' ', '-'),
  name,
  icon,
  cameraPosition: toModelPosition(...from),
  cameraTarget: toModelPosition(...to),
  cameraUp: { x: 0, y: 1, z: 0 },
  settings: {
    clipEnabled: cutAt !== undefined,
    clipHeightY: cutAt === undefined ? null : toModelPosition(0, 0, cutAt).y,
    hiddenLayers: cutAt === undefined ? [] : [TREE_LAYER],
    groundMode: false,
  },
})

/**
 * Creates a view at eye level. The camera looks at a point only half a metre ahead, because at such
 * a short distance, the mouse wheel walks through the house instead of zooming.
 */
function eyeLevelView(name: string, icon: string, [east, north, up]: Position, degrees: number) {
  const radians = (degrees * Math.PI) / 180
  const to: Position = [east + 0.5 * Math.sin(radians), north + 0.5 * Math.cos(radians), up - 0.04]
  const { settings, ...rest } = view(name, icon, { from: [east, north, up], to })
  return { ...rest, settings: { ...settings, groundMode: true } }
}

export const buildingViews = (): Viewpoint[] =>
  [
    view('Ground Floor', 'cottage', { from: [6.6, -4.6, 11.5], to: [6.6, 3.7, 0], cutAt: 1.9 }),
    view('Upper Floor', 'stairs', {
      from: [5, -4, STOREY_HEIGHT + 10],
      to: [5, 3.9, STOREY_HEIGHT],
      cutAt: STOREY_HEIGHT + 1.9,
    }),
    view('Garden', 'yard', { from: [19, -10, 8], to: [6, 3.5, 2] }),
    eyeLevelView('Kitchen', 'skillet', [6, 3.4, 1.65], 35),
  ].map((item, sortOrder) => ({ ...item, sortOrder }))
