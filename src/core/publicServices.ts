const stunServers: string =
  import.meta.env.VITE_STUN_SERVERS ?? 'stun:stun.cloudflare.com:3478 stun:stun.l.google.com:19302'

/**
 * The public services that the client uses. The README lists the variables with which a build can
 * replace them.
 */
export const publicServices = {
  weatherIcons: import.meta.env.VITE_WEATHER_ICONS ?? 'https://openweathermap.org',
  mapTiles: import.meta.env.VITE_MAP_TILES ?? 'https://tile.openstreetmap.org/{z}/{x}/{y}.png',
  elevation: import.meta.env.VITE_ELEVATION ?? 'https://api.open-elevation.com',
  groceryShop: import.meta.env.VITE_GROCERY_SHOP ?? 'https://mercatoronline.si',
  /** STUN servers. They tell a device under which address it can be reached from other networks. */
  iceServers: stunServers
    .split(' ')
    .filter(Boolean)
    .map((urls): RTCIceServer => ({ urls })),
  /** The address of app updates for wall panels, if their hub gives none. */
  panelApp: import.meta.env.VITE_PANEL_APP ?? '',
}
