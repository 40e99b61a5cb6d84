import type { Hub } from '../hub'
import { zoneStream } from '../panels/zoneStream'
import { audioZones } from './audioZones'
import { initialLibrary } from './library'
import { mediaLibrary } from './libraryRoutes'
import { mediaPlayers } from './players'
import { mediaSources } from './sources'

/** The home's music and films, with the players and audio zones that play them. */
export function media(hub: Hub) {
  const library = initialLibrary()
  mediaLibrary(hub, library)
  mediaSources(hub, mediaPlayers(hub, library))
  zoneStream(hub, library)
  audioZones(hub, library)
}
