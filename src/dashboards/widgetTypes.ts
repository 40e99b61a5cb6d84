/**
 * Holds one table of dashboard widget types with their texts, icons and size limits, and answers
 * questions about it by type name. Callers may pass any string: the lookups go through
 * `isKnownType`, so a type outside the table gives a fallback value instead of an exception. Size
 * limits exist twice for a type, in cells and in pixels, and the layout type decides which set is
 * returned. The functions only report the limits; applying them to a widget is up to the caller.
 */
export interface WidgetSizeConstraints {
  /**
   * Each pair is `[width, height]`. The unit isn't stored here: it depends on whether the object
   * is the `grid` or the `free` entry of a type.
   */
  min: [number, number]
  max: [number, number]
  default: [number, number]
  resizable: boolean
}

interface WidgetTraits {
  label: string
  description: string
  icon: string
  /** Sizes in cells, for a grid. */
  grid: WidgetSizeConstraints
  /** Sizes in pixels, for floor plans and building models. */
  free: WidgetSizeConstraints
}

/** Takes width and height, each as `[smallest, largest, size of a new widget]`. */
function size(
  [minWidth, maxWidth, width]: [number, number, number],
  [minHeight, maxHeight, height]: [number, number, number],
  resizable = true,
): WidgetSizeConstraints {
  // Regroups the numbers from one triple per axis to one pair per limit: `size([3, 6, 4], [2, 3,
  // 2])` gives min `[3, 2]`, max `[6, 3]` and default `[4, 2]`. The order within a triple isn't
  // checked, so a new entry has to keep its third number between the other two.
  return {
    min: [minWidth, minHeight],
    max: [maxWidth, maxHeight],
    default: [width, height],
    resizable,
  }
}

/**
 * `satisfies` checks the entries but keeps their literal keys, from which `WidgetType` is derived.
 * A type annotation with `Record<string, WidgetTraits>` would widen the keys to `string`.
 */
const widgetTypes = {
  'location-card': {
    label: 'Location Card',
    description: 'Overview with time, weather, status, and quick scenes',
    icon: '📍',
    grid: size([3, 6, 4], [2, 3, 2]),
    free: size([288, 960, 480], [162, 432, 216]),
  },
  'device-control': {
    label: 'Device Control',
    description: 'Control a single device with full controls',
    icon: '🎛️',
    grid: size([1, 2, 2], [1, 2, 1]),
    free: size([154, 384, 230], [86, 216, 130]),
  },
  'device-button': {
    label: 'Device Button',
    description: 'Single device button with quick actions',
    icon: '🎚️',
    grid: size([1, 1, 1], [1, 1, 1], false),
    free: size([96, 230, 154], [54, 130, 86]),
  },
  'device-list': {
    label: 'Devices Card',
    description: 'Grid of multiple device buttons for quick access',
    icon: '📋',
    grid: size([2, 4, 3], [2, 4, 2]),
    free: size([288, 768, 384], [162, 540, 270]),
  },
  room: {
    label: 'Room Card',
    description: 'Display room with cover image and device overlays',
    icon: '🏠',
    grid: size([2, 3, 2], [2, 3, 2]),
    free: size([230, 576, 346], [130, 324, 194]),
  },
  'room-list': {
    label: 'Rooms Card',
    description: 'Grid of room buttons from a selected area',
    icon: '🏘️',
    grid: size([2, 4, 3], [2, 4, 2]),
    free: size([288, 768, 422], [162, 540, 302]),
  },
  scene: {
    label: 'Scene Buttons',
    description: 'Buttons to trigger scenes',
    icon: '🎬',
    grid: size([1, 2, 2], [1, 2, 1]),
    free: size([192, 480, 288], [86, 216, 130]),
  },
  chart: {
    label: 'Chart',
    description: 'Time-series data visualization',
    icon: '📊',
    grid: size([2, 4, 3], [2, 3, 2]),
    free: size([384, 1152, 576], [162, 540, 270]),
  },
  time: {
    label: 'Time & Date',
    description: 'Current time and date display',
    icon: '🕐',
    grid: size([1, 1, 1], [1, 1, 1], false),
    free: size([192, 480, 288], [86, 162, 108]),
  },
  weather: {
    label: 'Weather',
    description: 'Weather forecast and current conditions',
    icon: '🌤️',
    grid: size([2, 3, 2], [1, 2, 1]),
    free: size([288, 672, 422], [130, 324, 194]),
  },
  camera: {
    label: 'Camera Feed',
    description: 'Live camera feed display',
    icon: '📹',
    grid: size([2, 4, 3], [2, 3, 2]),
    free: size([384, 1344, 576], [162, 648, 238]),
  },
  'camera-list': {
    label: 'Camera List',
    description: 'Grid of multiple cameras with snapshots',
    icon: '📷',
    grid: size([2, 4, 3], [2, 4, 3]),
    free: size([480, 1536, 768], [216, 756, 378]),
  },
  'media-player': {
    label: 'Now Playing',
    description: 'Now playing card with playback controls',
    icon: '🎵',
    grid: size([2, 4, 3], [1, 3, 2]),
    free: size([384, 1152, 576], [130, 378, 194]),
  },
  webpage: {
    label: 'Web Page',
    description: 'Embed external webpage or dashboard',
    icon: '🌐',
    grid: size([2, 6, 4], [2, 4, 3]),
    free: size([384, 1536, 768], [216, 864, 378]),
  },
  status: {
    label: 'System Status',
    description: 'System and integration status indicators',
    icon: '📡',
    grid: size([1, 2, 2], [1, 2, 1]),
    free: size([230, 576, 346], [108, 270, 162]),
  },
  solar: {
    label: 'Sun & Moon',
    description: 'Sunrise, sunset arc and live moon phase',
    icon: '🌅',
    grid: size([2, 4, 2], [2, 4, 2]),
    free: size([288, 768, 422], [162, 378, 238]),
  },
  'device-icon': {
    label: 'Device Icon',
    description: 'Compact round device icon pin for floor plans with thumbnail support',
    icon: '🔵',
    grid: size([1, 1, 1], [1, 1, 1], false),
    free: size([58, 192, 115], [58, 192, 115]),
  },
} satisfies Record<string, WidgetTraits>

export type WidgetType = keyof typeof widgetTypes

/**
 * False for a type that this client doesn't know. The hub may still have widgets of such a type.
 */
export const isKnownType = (type: string): type is WidgetType => Object.hasOwn(widgetTypes, type)
/**
 * The check for own keys matters here: for a type such as `toString`, a plain index would find an
 * inherited function instead of undefined.
 */
const traitsOf = (type: string) => (isKnownType(type) ? widgetTypes[type] : undefined)

/**
 * An unknown type is shown under its raw name, so that such a widget can still be told apart from
 * others.
 */
export const widgetTypeLabel = (type: string) => traitsOf(type)?.label ?? type
export const widgetTypeDescription = (type: string) => traitsOf(type)?.description ?? ''
export const widgetTypeIcon = (type: string) => traitsOf(type)?.icon ?? '📦'

/**
 * `floorplan` and `bim` get pixels, and any other layout type gets cells. The result is undefined
 * for an unknown widget type, so callers need limits of their own for that case.
 */
export function getWidgetSizeConstraints(
  type: string,
  layoutType = 'grid',
): WidgetSizeConstraints | undefined {
  // For `time`, the default size is `[1, 1]` in a grid and `[288, 108]` with `bim`.
  return traitsOf(type)?.[['floorplan', 'bim'].includes(layoutType) ? 'free' : 'grid']
}

/**
 * Reads the flag of the `grid` entry only. `time` gives false here, although its `free` entry is
 * resizable; for pixel layouts, the flag is in the result of `getWidgetSizeConstraints`.
 */
export const isWidgetResizable = (type: string) => traitsOf(type)?.grid.resizable ?? false
