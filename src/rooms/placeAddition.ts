import { apiPath } from '@/core/apiPath'
import { createOnce } from '@/core/createOnce'
import { hubList } from '@/core/hubList'
import { heldNow } from '@/core/ownChanges'
import { apiJson, apiSend } from '@/core/transport'
import { useEntitiesStore } from '@/devices/model/useEntitiesStore'

type Place = { roomName: string } | { areaName: string }

const nameOf = (place: Place) => ('roomName' in place ? place.roomName : place.areaName)

/**
 * For one new room or area: a second try after a lost answer makes no second one, of which nobody
 * could get rid here. Only one that has come meanwhile is the same: others may have its name.
 */
export function placeAddition<F extends Place>(kind: 'rooms' | 'areas') {
  const before = new Set(useEntitiesStore()[kind].map(({ id }) => id))
  return createOnce<F, object>({
    create: (place) => apiSend<object>('POST', `/${kind}`, place),
    async find(tried) {
      const places = await heldNow(async () =>
        hubList<{ id: string } & Place>(await apiJson(`/${kind}`), 'id'),
      )
      return places?.find(
        (place) => !before.has(place.id) && tried.some((other) => nameOf(other) === nameOf(place)),
      )
    },
    change: (made, place) =>
      apiSend('PUT', apiPath`/${kind}/${(made as { id: string }).id}`, place),
  })
}
