import { apiPath } from '@/core/apiPath'
import { createOnce } from '@/core/createOnce'
import { parseRecords } from '@/core/parseRecords'
import { apiJson, apiSend } from '@/core/transport'
import { useEntitiesStore } from '@/devices/model/useEntitiesStore'

type Place = { roomName: string } | { areaName: string }

const nameOf = (place: Place) => ('roomName' in place ? place.roomName : place.areaName)

/**
 * Returns a function that creates a room or an area. If the response gets lost and the user tries
 * again, the function updates the record that the first attempt has created. A second record would
 * stay forever, because this program can't delete rooms or areas.
 */
export const newPlaceCreator = <F extends Place>(kind: 'rooms' | 'areas') =>
  createOnce<F, { id: string } & Place, unknown>({
    existing: () => useEntitiesStore()[kind],
    read: async () => parseRecords(await apiJson(`/${kind}`), 'id'),
    isSame: (record, place) => nameOf(record) === nameOf(place),
    create: (place) => apiSend('POST', `/${kind}`, place),
    update: ({ id }, place) => apiSend('PUT', apiPath`/${kind}/${id}`, place),
  })
