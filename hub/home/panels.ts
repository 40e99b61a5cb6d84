/*
 * Builds the records of the wall panels from short drafts, and makes the PINs that pair them.
 * Small helpers describe a widget as a tuple of type, configuration and place, `page` collects
 * such tuples, and `panel` expands them into full records with ids, defaults and timestamps. Ids
 * follow from the position in the lists, so moving a page or a widget gives it another id.
 * `panels` builds new records on each call.
 */
import { randomInt } from 'node:crypto'
import type { PanelPage, PanelWidget, TouchPanel } from '@/panel/types'
import { rooms } from './initialRecords'
import { timestamps } from './valueBuilders'

/* The wall panels, and the pages that a user has arranged for them. */

type Place = [col: number, row: number, colSpan?: number, rowSpan?: number]
/**
 * Places count from 1 on the grid of four columns and four rows that `panel` sets. A widget at
 * column 3 with a span of 2 fills columns 3 and 4, so column plus span may be 5 at most, and the
 * same holds for rows. Nothing here checks for overlaps.
 */
type Draft = [PanelWidget['widgetType'], Record<string, unknown>, Place]

const button = (deviceId: string, ...place: Place): Draft => ['device-button', { deviceId }, place]
const control = (deviceId: string, ...place: Place): Draft => [
  'device-control',
  { deviceId },
  place,
]
const scene = (sceneId: string, ...place: Place): Draft => ['scene', { sceneId }, place]
const camera = (cameraId: string, ...place: Place): Draft => ['camera', { cameraId }, place]

/**
 * Keeps the widgets as drafts, because their ids need the panel's id and the position of the page,
 * which only `panel` knows.
 */
function page(name: string, icon: string, drafts: Draft[], extraFields: Partial<PanelPage> = {}) {
  return { name, icon, drafts, ...extraFields }
}

/**
 * Two panels share this one object. `panel` copies its fields into a new record instead of
 * changing it, so it becomes page `hall-panel-4` on one and `kitchen-panel-2` on the other.
 */
const intercom = page('Intercom', 'home', [], { pageType: 'INTERCOM' })

/**
 * The order of the spreads matters. `extraFields` comes after the defaults and can replace them,
 * as the bedside panel does with `hardwareType`, but it comes before `pages` and so cannot replace
 * the pages. `roomId` should be the id of one of the `rooms()`, otherwise the room name is
 * undefined.
 */
const panel = (
  id: string,
  name: string,
  roomId: string,
  status: TouchPanel['status'],
  lastNumber: number,
  pages: ReturnType<typeof page>[],
  extraFields: Partial<TouchPanel> = {},
): TouchPanel => ({
  id,
  name,
  roomId,
  room: { roomName: rooms().find((room) => room.id === roomId)?.roomName },
  status,
  hardwareType: 'TABLET',
  ipAddress: `192.168.1.${lastNumber}`,
  lastSeen: new Date().toISOString(),
  appVersion: '4.2.0',
  config: {},
  volume: 70,
  adminPin: null,
  ...extraFields,
  pages: pages.map(({ drafts, ...about }, sortOrder) => {
    // Ids count from 1 while `sortOrder` counts from 0. The third widget on the first page of the
    // hall panel gets the id `hall-panel-1-3` and the sort order 2.
    const pageId = `${id}-${sortOrder + 1}`
    // The page's own fields follow the defaults, which is how the intercom page replaces `CUSTOM`
    // with its own type. `drafts` was taken out of them before, so it does not end up in the
    // record.
    return {
      id: pageId,
      panelId: id,
      pageType: 'CUSTOM',
      sortOrder,
      config: {},
      gridConfig: { columns: 4, rows: 4, gap: 8 },
      enabled: true,
      ...about,
      ...timestamps,
      widgets: drafts.map(
        ([widgetType, widgetConfig, [col, row, colSpan = 1, rowSpan = 1]], index) => ({
          id: `${pageId}-${index + 1}`,
          pageId,
          widgetType,
          widgetConfig,
          col,
          row,
          colSpan,
          rowSpan,
          sortOrder: index,
          ...timestamps,
        }),
      ),
    }
  }),
})

/**
 * The PIN itself is not part of this record. `reusablePin` returns the two side by side, as a pair
 * of key and value.
 */
export interface PanelPin {
  panelId: string
  /** A timestamp. `Infinity` means that the PIN never expires and can be used repeatedly. */
  expiresAt: number
}

/**
 * The upper bound of `randomInt` is exclusive, so the result runs from 100000 to 999999. It has
 * six digits each time and no leading zero that a conversion to a number could lose.
 */
export const newPin = () => String(randomInt(100_000, 1_000_000))

/**
 * Returns a PIN that pairs a wall panel right after the start of the hub, without any setup. `npm
 * start` prints it.
 */
export const reusablePin = (): [string, PanelPin] => [
  newPin(),
  { panelId: 'terrace-panel', expiresAt: Infinity },
]

/** The PIN that a user needs to leave the panel mode of the hall panel. */
const HALL_PIN = '1357'

export const panels = (): TouchPanel[] => [
  panel(
    'hall-panel',
    'Hall Panel',
    'hall',
    'ONLINE',
    61,
    [
      page('Home', 'home', [
        ['time', {}, [1, 1, 2, 1]],
        ['weather', {}, [3, 1, 2, 2]],
        scene('leaving', 1, 2),
        scene('coming-home', 2, 2),
        button('hall-light', 1, 3),
        button('front-door', 2, 3),
        button('garage-door', 1, 4),
        button('path-lights', 2, 4),
        camera('front-door-camera', 3, 3, 2, 2),
      ]),
      page('Downstairs', 'living', [
        control('living-ceiling', 1, 1, 1, 3),
        control('living-blinds', 2, 1, 1, 3),
        control('living-heating', 3, 1, 2, 3),
        button('floor-lamp', 1, 4),
        button('bookshelf', 2, 4),
        button('television', 3, 4),
        scene('movie-night', 4, 4),
      ]),
      page('Outside', 'security', [
        camera('front-door-camera', 1, 1, 2, 2),
        camera('garden-camera', 3, 1, 2, 2),
        camera('garage-camera', 1, 3, 2, 2),
        button('garden-gate', 3, 3),
        button('terrace-lights', 4, 3),
        button('awning', 3, 4),
        button('lawn-sprinklers', 4, 4),
      ]),
      intercom,
    ],
    { adminPin: HALL_PIN, deviceId: 'hall-panel', voiceEnabled: true },
  ),
  panel(
    'kitchen-panel',
    'Kitchen Panel',
    'kitchen',
    'ONLINE',
    62,
    [
      page('Kitchen', 'kitchen', [
        ['time', {}, [1, 1, 2, 1]],
        ['weather', {}, [3, 1, 2, 1]],
        button('kitchen-ceiling', 1, 2),
        button('worktop', 2, 2),
        button('cooker-hood', 3, 2),
        button('coffee-machine', 4, 2),
        control('kitchen-radio', 1, 3, 2, 2),
        scene('cooking', 3, 3),
        scene('dinner', 4, 3),
        button('terrace-lights', 3, 4),
        button('awning', 4, 4),
      ]),
      intercom,
    ],
    { voiceEnabled: true, config: { screensaverSource: 'photos' } },
  ),
  panel('bedroom-panel', 'Bedside Panel', 'bedroom', 'SLEEPING', 63, [], {
    hardwareType: 'NSPANEL',
  }),
  panel('terrace-panel', 'Terrace Panel', 'terrace', 'OFFLINE', 64, [
    page('Terrace', 'star', [
      button('terrace-lights', 1, 1),
      button('awning', 2, 1),
      scene('garden-party', 3, 1),
      button('lawn-sprinklers', 4, 1),
      button('christmas-tree', 1, 2),
      button('summer-fridge', 2, 2),
      ['time', {}, [3, 2, 2, 1]],
      camera('garden-camera', 1, 3, 2, 2),
    ]),
  ]),
]
