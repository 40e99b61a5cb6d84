/*
 * Decides how a player is presented, from its `playerType` alone: an icon with colour classes, and
 * a readable name. Types that aren't in the table get a neutral speaker, so an unknown type needs
 * no special handling by the caller.
 */
import type { MediaPlayer } from './types'

const playerLooks: Record<string, { icon: string; tone: string }> = {
  dlna_renderer: { icon: 'speaker', tone: 'bg-info-soft text-info' },
  dlna_server: { icon: 'dns', tone: 'bg-violet-soft text-violet' },
  chromecast: { icon: 'cast', tone: 'bg-bad-soft text-bad' },
  spotify: { icon: 'music_note', tone: 'bg-good-soft text-good' },
  plex: { icon: 'movie', tone: 'bg-heat-soft text-heat' },
}

/**
 * `Object.hasOwn` ignores inherited members, so a type such as `constructor` gets the neutral look
 * too.
 */
export const playerLook = ({ playerType }: MediaPlayer) =>
  Object.hasOwn(playerLooks, playerType)
    ? playerLooks[playerType]!
    : { icon: 'speaker', tone: 'bg-text/7 text-muted' }

/** Returns the type as a text for the user, for example "Dlna Renderer". */
export const playerTypeName = ({ playerType }: MediaPlayer) =>
  String(playerType ?? '')
    .replace('_', ' ')
    .replace(/\b\w/g, (letter) => letter.toUpperCase())
