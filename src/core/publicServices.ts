const stunServers: string =
  import.meta.env.VITE_STUN_SERVERS ?? 'stun:stun.cloudflare.com:3478 stun:stun.l.google.com:19302'

/** What the client asks of the world outside the home. The README tells how a build names others. */
export const publicServices = {
  weatherIcons: import.meta.env.VITE_WEATHER_ICONS ?? 'https://openweathermap.org',
  mapTiles: import.meta.env.VITE_MAP_TILES ?? 'https://tile.openstreetmap.org/{z}/{x}/{y}.png',
  elevation: import.meta.env.VITE_ELEVATION ?? 'https://api.open-elevation.com',
  groceryShop: import.meta.env.VITE_GROCERY_SHOP ?? 'https://mercatoronline.si',
  /** They tell a device how it can be reached from outside its own network. */
  iceServers: stunServers
    .split(' ')
    .filter(Boolean)
    .map((urls): RTCIceServer => ({ urls })),
  /** Where wall panels get a new app from, when their hub names no place. */
  panelApp: import.meta.env.VITE_PANEL_APP ?? '',
}
