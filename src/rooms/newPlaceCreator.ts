import { apiPath } from '@/core/apiPath'
import { createOnce } from '@/core/createOnce'
import { parseRecords } from '@/core/parseRecords'
import { apiJson, apiSend } from '@/core/transport'
import { useEntitiesStore } from '@/devices/model/useEntitiesStore'

type Place = { roomName: string } | { areaName: string }

const nameOf = (place: Place) => ('roomName' in place ? place.roomName : place.areaName)

/**
 * Returns a function that creates a room or an area. If the response gets lost and the user tries
 * again, the function doesn't create a second one, which the user couldn't delete in this program.
 */
export const newPlaceCreator = <F extends Place>(kind: 'rooms' | 'areas') =>
  createOnce<F, { id: string } & Place, unknown>({
    existing: () => useEntitiesStore()[kind],
    read: async () => parseRecords(await apiJson(`/${kind}`), 'id'),
    isSame: (record, place) => nameOf(record) === nameOf(place),
    create: (place) => apiSend('POST', `/${kind}`, place),
    update: ({ id }, place) => apiSend('PUT', apiPath`/${kind}/${id}`, place),
  })
