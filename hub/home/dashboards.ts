/*
 * Turns short, handwritten drafts into complete dashboard records, as the hub sends them in JSON.
 * A board is a list of widget drafts, and `createBoard` gives each draft its id, order and
 * position, in the form that the layout of the board needs. `boards` collects the dashboards of
 * the home, including those from the floor plan and building modules, and numbers them by their
 * place in the list. `templates` uses the same builder but leaves that numbering out. The order of
 * a list therefore matters: it decides the order of boards and widgets and also the widget ids.
 */
import type { DashboardRecord, DashboardWidgetRecord } from '@/devices/model/types'
import { buildingBoard } from './building/board'
import { planPins } from './floorPlan'
import { timestamps } from './valueBuilders'

/** A record as it is sent in JSON, with dates as text. */
export type Sent<T> = {
  /**
   * Mapping a key to `never` drops it. The two dates have to go before they are added again as
   * strings, as an intersection of both types would accept no plain string. `widgets` goes too, so
   * that `Board` can add it with widgets in their sent form.
   */
  [K in keyof T as K extends 'createdAt' | 'updatedAt' | 'widgets' ? never : K]: T[K]
} & { createdAt: string; updatedAt: string }

export type Board = Sent<DashboardRecord> & { widgets: Sent<DashboardWidgetRecord>[] }

/**
 * The grids written out here count columns and rows from 1. A missing span becomes 1 in
 * `createBoard`.
 */
type GridPlace = [col: number, row: number, colSpan?: number, rowSpan?: number]
/**
 * Holds only what differs from widget to widget. The id, the order and the link to the dashboard
 * follow from the position in the list.
 */
export type WidgetDraft = [type: string, config: Record<string, unknown>, place: GridPlace]

/**
 * Expands drafts into a board. The third draft of `home`, at 3, 1 with spans 2 and 2, becomes
 * widget `home-3` with `sortOrder` 2: ids count from 1, orders from 0. Inserting a draft in the
 * middle therefore changes the ids of all later widgets. The layout selects the form of
 * `widgetConfig`: `grid` adds the place, `column` adds only the order, and another layout such as
 * `floorplan` keeps the config as it is. `extraFields` can replace the defaults above it, but not
 * the timestamps or widgets below it.
 */
const createBoard = (
  id: string,
  name: string,
  icon: string,
  layoutType: string,
  layoutConfig: Record<string, unknown>,
  drafts: WidgetDraft[],
  extraFields: Partial<DashboardRecord> = {},
) => ({
  id,
  name,
  icon,
  layoutType,
  layoutConfig,
  isDefault: false,
  isTemplate: false,
  sortOrder: 0,
  ...extraFields,
  ...timestamps,
  widgets: drafts.map(
    (
      [widgetType, config, [col, row, colSpan = 1, rowSpan = 1]],
      index,
    ): Sent<DashboardWidgetRecord> => ({
      id: `${id}-${index + 1}`,
      dashboardId: id,
      widgetType,
      widgetConfig:
        { grid: { ...config, col, row, colSpan, rowSpan }, column: { ...config, order: index } }[
          layoutType
        ] ?? config,
      positionX: col,
      positionY: row,
      colSpan,
      rowSpan,
      sortOrder: index,
      ...timestamps,
    }),
  ),
})

/**
 * The rest parameter keeps the spans optional: `button('floor-lamp', 5, 1)` gives the place `[5,
 * 1]`, which later covers one cell.
 */
const button = (id: string, ...place: GridPlace): WidgetDraft => ['device-button', { id }, place]
/**
 * Takes the same arguments as `button`. The grid boards here give it two by two cells, while the
 * column boards leave the spans out.
 */
const control = (id: string, ...place: GridPlace): WidgetDraft => ['device-control', { id }, place]

/**
 * `valueId` joins a device id and a value key with a dot, the same form in which `freshValues`
 * builds the ids of values.
 */
const chart = (
  valueId: string,
  title: string,
  period: string,
  ...place: GridPlace
): WidgetDraft => ['chart', { valueId, title, period }, place]

/**
 * The final `map` replaces the `sortOrder` of each board, so `home` gets 1 and the building board,
 * fourth in the list, gets 4. Places are set by hand: the widgets of `home` fill exactly its 24
 * cells, so a larger span there means moving or removing a neighbour.
 */
export const boards = (): Board[] =>
  [
    createBoard(
      'home',
      'Home',
      'home',
      'grid',
      { columns: 6, rows: 4, gap: 12 },
      [
        ['time', {}, [1, 1, 2, 1]],
        ['weather', { compactMode: true }, [1, 2, 2, 1]],
        control('living-heating', 3, 1, 2, 2),
        button('floor-lamp', 5, 1),
        button('living-ceiling', 6, 1),
        button('bookshelf', 5, 2),
        button('christmas-tree', 6, 2),
        button('kitchen-ceiling', 1, 3),
        button('worktop', 2, 3),
        button('coffee-machine', 3, 3),
        button('dining-pendant', 4, 3),
        button('living-blinds', 5, 3),
        button('front-door', 6, 3),
        button('hall-light', 1, 4),
        button('garage-door', 2, 4),
        button('washing-machine', 3, 4),
        button('garage-alarm', 4, 4),
        button('terrace-lights', 5, 4),
        button('path-lights', 6, 4),
      ],
      { isDefault: true },
    ),
    createBoard('family', 'Family', 'family_restroom', 'grid', { columns: 6, rows: 4, gap: 12 }, [
      ['solar', {}, [1, 1, 2, 2]],
      ['room', { roomId: 'living-room', maxDevices: 6 }, [3, 1, 2, 2]],
      ['media-player', { playerId: 'kitchen-radio-player' }, [5, 1, 2, 1]],
      ['scene', { sceneIds: ['good-night', 'movie-night', 'reading', 'dinner'] }, [5, 2, 2, 1]],
      ['room-list', { areaId: 'upper-floor' }, [1, 3, 2, 2]],
      ['camera', { deviceId: 'front-door-camera' }, [3, 3, 2, 1]],
      ['weather', { compactMode: true }, [3, 4, 2, 1]],
      [
        'device-list',
        {
          title: 'Warmth',
          deviceIds: ['living-heating', 'bathroom-floor', 'nursery-heating', 'hot-water'],
        },
        [5, 3, 2, 2],
      ],
    ]),
    createBoard(
      'floor-plan',
      'Floor Plan',
      'home_pin',
      'floorplan',
      { aspectRatioPresetId: 'widescreen-16-9' },
      planPins(),
    ),
    buildingBoard(),
    createBoard('upstairs', 'Upstairs', 'bed', 'grid', { columns: 6, rows: 3, gap: 12 }, [
      button('bedroom-ceiling', 1, 1),
      button('reading-lamp', 2, 1),
      button('bedroom-shutter', 3, 1),
      button('ceiling-fan', 4, 1),
      control('bedroom-ac', 5, 1, 2, 2),
      button('night-light', 1, 2),
      button('nursery-heating', 2, 2),
      button('nursery-air', 3, 2),
      button('nursery-window', 4, 2),
      button('bathroom-mirror', 1, 3),
      button('bathroom-floor', 2, 3),
      button('bathroom-fan', 3, 3),
      button('landing-light', 4, 3),
      button('desk-lamp', 5, 3),
      button('roof-window', 6, 3),
    ]),
    createBoard('air', 'Climate', 'thermostat', 'column', { columns: 3 }, [
      control('living-heating', 1, 1),
      control('bathroom-floor', 1, 2),
      control('living-air', 1, 3),
      control('bedroom-ac', 1, 4),
      control('weather-station', 1, 5),
      ['weather', { title: 'Outside' }, [1, 6]],
      ['device-icon', { id: 'ceiling-fan', showLabel: true }, [1, 7]],
      button('bathroom-fan', 1, 8),
    ]),
    createBoard('doors', 'Doors', 'door_front', 'column', { columns: 3 }, [
      ['camera-list', { title: 'Cameras' }, [1, 1]],
      ['device-list', { title: 'Locks', deviceTypes: ['lock'] }, [1, 2]],
      ['scene', { title: 'Coming and Going', sceneFilter: 'house' }, [1, 3]],
      ['solar', { title: 'Over the House' }, [1, 4]],
      ['room-list', { areaId: 'garden' }, [1, 5]],
    ]),
    createBoard('garden', 'Garden', 'yard', 'grid', { columns: 6, rows: 2, gap: 12 }, [
      ['weather', { compactMode: true }, [1, 1, 2, 1]],
      button('terrace-lights', 3, 1),
      button('path-lights', 4, 1),
      button('awning', 5, 1),
      button('lawn-sprinklers', 6, 1),
      button('garden-gate', 1, 2),
      button('pool-pump', 2, 2),
      button('pool-water', 3, 2),
      button('driveway-motion', 4, 2),
      button('car-charger', 5, 2),
      ['status', { showIntegrations: false }, [6, 2]],
    ]),
    createBoard('charts', 'Trends', 'monitoring', 'grid', { columns: 6, rows: 4, gap: 12 }, [
      chart('living-heating.current_temperature', 'Living Room', '24h', 1, 1, 3, 2),
      chart('solar-roof.energy', 'From the Roof', '24h', 4, 1, 3, 2),
      chart('living-ceiling.brightness', 'Ceiling Light', '24h', 1, 3, 2, 2),
      chart('hall-motion.occupancy', 'Somebody in the Hall', '6h', 3, 3, 2, 2),
      chart('living-air.co2', 'Air', '7d', 5, 3, 2, 2),
    ]),
  ].map((item, index) => ({ ...item, sortOrder: index + 1 }))

/**
 * The dashboard templates. Their widgets list whatever rooms, devices and scenes the home has, so
 * they also suit a new home.
 */
export const templates = () => [
  createBoard(
    'template-home',
    'Home Overview',
    'home',
    'grid',
    { columns: 6, rows: 4 },
    [
      ['time', {}, [1, 1, 2, 1]],
      ['weather', { compactMode: true }, [1, 2, 2, 1]],
      ['room-list', { title: 'Rooms' }, [3, 1, 2, 2]],
      ['device-list', { title: 'Devices' }, [5, 1, 2, 2]],
      ['scene', { title: 'Scenes' }, [1, 3, 3, 2]],
      ['status', {}, [4, 3, 3, 2]],
    ],
    { isTemplate: true },
  ),
  createBoard(
    'template-rooms',
    'Rooms & Devices',
    'meeting_room',
    'column',
    { columns: 3 },
    [
      ['room-list', { title: 'Rooms', maxRooms: 12 }, [1, 1]],
      ['device-list', { title: 'Devices', maxDevices: 50 }, [1, 2]],
      ['status', {}, [1, 3]],
    ],
    { isTemplate: true },
  ),
]
