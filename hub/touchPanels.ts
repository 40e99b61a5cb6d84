import type { Hub } from './hub'

/** The tablets on the walls. */
export function touchPanels({ api, home }: Hub) {
  api.get('/touch-panels', (call) => call.json(home.panels))
}
