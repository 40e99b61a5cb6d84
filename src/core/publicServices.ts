/** What the client asks of the world outside the home. The README tells how a build names others. */
export const publicServices = {
  weatherIcons: import.meta.env.VITE_WEATHER_ICONS ?? 'https://openweathermap.org',
  mapTiles: import.meta.env.VITE_MAP_TILES ?? 'https://tile.openstreetmap.org/{z}/{x}/{y}.png',
  /** Without one the image editor tells only people from their background. */
  backgroundModel: import.meta.env.VITE_BACKGROUND_MODEL,
  elevation: import.meta.env.VITE_ELEVATION ?? 'https://api.open-elevation.com',
}
