import type { MediaPlayer } from './types'

const icons: Record<string, string> = {
  dlna_renderer: 'speaker',
  dlna_server: 'dns',
  chromecast: 'cast',
  spotify: 'music_note',
  plex: 'movie',
}

export const playerIcon = ({ playerType }: MediaPlayer) =>
  Object.hasOwn(icons, playerType) ? icons[playerType]! : 'speaker'

/** "Dlna Renderer" */
export const playerTypeName = ({ playerType = '' as never }: Partial<MediaPlayer>) =>
  String(playerType)
    .replace('_', ' ')
    .replace(/\b\w/g, (letter) => letter.toUpperCase())
