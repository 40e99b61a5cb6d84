/*
 * Reads, uploads and deletes the pictures of the hub's records, and lists the records that can
 * receive one. The kind of record selects the path and form fields of an upload from a table. An
 * upload then refreshes the copies that other components show, whereas deleting leaves that to the
 * caller, through `refreshShownPicture`.
 */
import { apiPath, withQuery } from '@/core/apiPath'
import { parseRecords } from '@/core/parseRecords'
import { apiJson, apiSend } from '@/core/transport'
import { withoutExtension } from '@/media/editor/pickedPictures'
import { renewPicture, renewUserPicture } from '@/shell/pictures'
import { useSystemStore } from '@/shell/useSystemStore'
import type { EntityImage } from './types'

const imageDefaults: EntityImage = {
  id: '',
  entityType: '',
  entityId: '',
  entityName: '',
  imageType: '',
  imageUrl: null,
  filePath: null,
  fileName: '',
  width: null,
  height: null,
  fileSize: null,
}

export async function readImages({
  entityType,
  imageType,
}: {
  entityType?: string | null
  imageType?: string | null
}): Promise<EntityImage[]> {
  // A filter that is null is left out of the query, so two nulls read the pictures of all kinds.
  const path = withQuery('/images', { entityType, imageType })
  const answer = await apiJson<{ images?: unknown } | null>(path)
  return parseRecords<EntityImage>(answer?.images, 'id', imageDefaults)
}

/**
 * Makes other components, such as the user's menu and the tiles of rooms, load the changed picture.
 */
export function refreshShownPicture(
  { entityType, entityId }: Pick<EntityImage, 'entityType' | 'entityId'>,
  address: string | null | undefined,
) {
  renewPicture(address)
  // User pictures are also looked up by user id, so renewing the address alone wouldn't reach
  // them.
  if (entityType === 'user') renewUserPicture(entityId)
  if (entityType === 'system') {
    const system = useSystemStore()
    // The new picture may have another address, which is known only after the store has loaded.
    // Callers don't wait for this.
    void system.load().then(() => renewPicture(system.imageUrl))
  }
}

export const deleteImage = (id: string) => apiSend('DELETE', apiPath`/images/${id}`)

type UploadRequest = (
  entityId: string,
  image: File,
  imageType: string,
  name: string,
) => [string, object]

/** The path and the form fields with which a picture is uploaded, for each kind of record. */
const uploadRequests: Record<string, UploadRequest> = {
  room: (id, image, type) => [apiPath`/rooms/${id}/images`, { image, type }],
  // Floor plans have their own field names. The picture's type isn't sent, and this is the only
  // kind that uses `name`.
  dashboard: (id, image, _type, name) => [
    apiPath`/dashboards/${id}/floor-plans`,
    { floor_plan: image, floor_plan_name: name },
  ],
  system: (_id, image, type) => ['/system/settings/image', { image, type }],
  user: (id, image, type) => [apiPath`/users/${id}/image`, { image, type }],
}

/** False for notes: their pictures can only be changed in the note's own editor. */
export const canReplaceImages = (entityType: string) => Object.hasOwn(uploadRequests, entityType)

export async function sendImage(
  { entityType, entityId, imageType }: Pick<EntityImage, 'entityType' | 'entityId' | 'imageType'>,
  image: File,
  name = withoutExtension(image.name),
) {
  // The kind must be in the table, or this throws. `canReplaceImages` tells whether it is, and it
  // is false for notes.
  const [path, fields] = uploadRequests[entityType]!(entityId, image, imageType, name)
  const body = new FormData()
  for (const [field, value] of Object.entries(fields)) body.set(field, value as string | File)
  const answer = await apiJson<Partial<EntityImage> | null>(path, { method: 'POST', body })
  // If the answer holds no address, a user's or the system's picture is still refreshed, because
  // those are found by kind.
  refreshShownPicture({ entityType, entityId }, answer?.imageUrl || answer?.filePath)
}

export interface RecordChoice {
  id: string
  name: string
}

/** Loads the records of one kind, so that the user can choose one for a picture. */
export async function loadRecordChoices(entityType: string): Promise<RecordChoice[]> {
  // Reads a list and reduces each record to its id and name. A record whose name is null or
  // undefined is shown by its id.
  const readChoices = async <T extends RecordChoice>(
    path: string,
    nameOf: (record: T) => unknown,
  ) =>
    parseRecords<T>(await apiJson(path), 'id').map((record) => ({
      id: record.id,
      name: String(nameOf(record) ?? record.id),
    }))
  if (entityType === 'room') {
    return readChoices<RecordChoice & { roomName?: string }>('/rooms', ({ roomName }) => roomName)
  }
  if (entityType === 'dashboard') return readChoices('/dashboards', ({ name }) => name)
  if (entityType === 'user') {
    // An empty `fullName` counts as missing too, so the username is used, and the id if there is
    // no username either.
    return readChoices<RecordChoice & { fullName?: string; username?: string }>(
      '/users',
      ({ fullName, username }) => fullName || username,
    )
  }
  // Every other kind gets this single fixed choice, without a request.
  return [{ id: 'system', name: 'System' }]
}
