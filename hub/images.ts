/*
 * Collects the pictures of rooms, devices, scenes, users, dashboards and the home into one map,
 * and answers requests to list, upload and delete them. `allImages` builds this map anew for each
 * request that needs it, so it follows changes in `home` at once. Each entry brings its own
 * `remove`, so the delete route needn't know where the picture is stored. Uploads pass through
 * `add`, which puts them at the front of `storedImages`. Adding or deleting there also
 * recalculates the cover and thumbnail of the room, which rely on this order.
 */
import { randomUUID } from 'node:crypto'
import type { EntityImage } from '@/media/images/types'
import { drawPhoto } from './home/drawings/photos'
import { drawPlan } from './home/drawings/plan'
import type { Home } from './home/home'
import { pictureOfAccount, pictureOfDevice, pictureOfRoom } from './home/pictures'
import { allow, find, HubError } from './http'
import type { Hub } from './hub'
import { pictureSize } from './pictureSize'

/**
 * `**` is calculated before `*`, so this is 52,428,800 bytes. A file of exactly this size is still
 * accepted.
 */
const IMAGE_BYTES = 50 * 1024 ** 2
/**
 * The types that an upload for a room may have. Only `cover` and `thumbnail` also change the room
 * itself; a `layout` is just stored and listed.
 */
const ROOM_IMAGES = ['thumbnail', 'cover', 'layout']

type Subject = Pick<EntityImage, 'entityType' | 'entityId' | 'entityName' | 'imageType'>
/**
 * A string is the markup of a drawn picture and is served as SVG, while a file is served with its
 * own type.
 */
type Picture = string | File

interface StoredImage {
  id: string
  /** The name that a user gave to the picture. */
  name?: string
  subject: Subject
  picture: Picture
}

/**
 * The id is left out because it is the key of the map that `allImages` returns.
 */
interface ListedImage extends Omit<StoredImage, 'id'> {
  /** The path from which clients load the picture. */
  filePath: string
  remove: () => void
}

/** All pictures that the hub stores for rooms, devices, scenes, users and dashboards. */
export function images({ api, files, home, emit }: Hub) {
  /**
   * Pictures that only this list stores, newest first, such as those of rooms and floor plans. All
   * other pictures are stored with the device, scene, user or home that they show.
   */
  const storedImages = picturesOfHome(home)

  // The keys are the ids that clients see and send back to delete a picture: the random id of a
  // stored picture, `system`, or the type and id of the record, such as `user-7` for the user `7`.
  // A map keeps the order of insertion, so stored pictures come first in every list, the newest at
  // the top.
  function allImages(): Map<string, ListedImage> {
    const list = new Map<string, ListedImage>()
    for (const image of storedImages) {
      list.set(image.id, {
        ...image,
        filePath: `/pictures/kept/${image.id}`,
        // This passes on the stored object itself rather than the copy in the map, because
        // `deleteImage` searches for it by identity.
        remove: () => deleteImage(image),
      })
    }
    for (const device of home.devices) {
      thumbnail('device', device.deviceName, device, pictureOfDevice(device.id))
    }
    for (const scene of home.scenes) {
      // The last part of the path is the id of the room whose picture the scene shows: a path that
      // ends in `/kitchen` gives `kitchen`. A scene without a path is skipped by `thumbnail`.
      const room = scene.thumbnailUrl?.split('/').at(-1) ?? ''
      thumbnail('scene', scene.sceneName, scene, pictureOfRoom(room))
    }
    for (const { id, name } of home.users) {
      const picture = pictureOfAccount(home, id)
      if (!picture) continue
      const filePath = `/api/users/${id}/image`
      const remove = () => home.userPictures.set(id, null)
      list.set(`user-${id}`, {
        subject: subjectOf('user', id, name, 'avatar'),
        picture,
        filePath,
        remove,
      })
    }
    if (home.picture) {
      list.set('system', {
        subject: subjectOf('system', 'system', home.name, 'thumbnail'),
        picture: home.picture.file ?? pictureOfRoom('front-garden')!,
        filePath: home.picture.url,
        remove: () => (home.picture = null),
      })
    }
    return list

    // Adds a device or scene to the list, unless it lacks a path or a picture. As a function
    // declaration it can be called above, although it stands after the `return`.
    function thumbnail(
      type: string,
      name: string,
      record: { id: string; thumbnailUrl?: string | null },
      picture: Picture | null,
    ) {
      if (!record.thumbnailUrl || !picture) return
      list.set(`${type}-${record.id}`, {
        subject: subjectOf(type, record.id, name, 'thumbnail'),
        picture,
        filePath: record.thumbnailUrl,
        // Only the path is cleared, which is enough for the next `allImages` to skip the record.
        // Clients learn of it by `device:updated` or `scene:updated`.
        remove() {
          record.thumbnailUrl = null
          emit(`${type}:updated`, record)
        },
      })
    }
  }

  api.get('/images', async (call) => {
    allow(call, 'resident', 'installer')
    const { entityType, imageType } = call.req.query()
    // A filter that is missing or empty matches every picture.
    const matchingImages = [...allImages()].filter(
      ([, { subject }]) =>
        (!entityType || subject.entityType === entityType) &&
        (!imageType || subject.imageType === imageType),
    )
    return call.json({ images: await Promise.all(matchingImages.map(toResponse)) })
  })
  api.delete('/images/:id', (call) => {
    allow(call, 'installer')
    const image = allImages().get(call.req.param('id'))
    if (!image) throw new HubError(404, 'Image not found')
    image.remove()
    return call.json({ success: true })
  })

  api.get('/rooms/:id/images', async (call) => {
    const { id } = find(home.rooms, call.req.param('id'), 'Room')
    const { origin } = new URL(call.req.url)
    const { type } = call.req.query()
    // Pictures of rooms come only from `storedImages`, and their paths begin with
    // `/pictures/kept/`. That is why `/api` can be put in front below; the paths of user pictures
    // already contain it.
    const roomImages = [...allImages()].filter(
      ([, { subject }]) => isOfRoom(subject, id) && (!type || subject.imageType === type),
    )
    const list = await Promise.all(roomImages.map(toResponse))
    return call.json(
      list.map((image) => ({
        ...image,
        imageId: image.id,
        imageUrl: `${origin}/api${image.filePath}`,
      })),
    )
  })
  api.post('/rooms/:id/images', async (call) => {
    allow(call, 'installer')
    const { id, roomName } = find(home.rooms, call.req.param('id'), 'Room')
    const { image, type } = await call.req.parseBody()
    // A form field can also be a file or be missing. Searching the list accepts nothing but one of
    // its three names.
    const imageType = ROOM_IMAGES.find((name) => name === type)
    if (!imageType) throw new HubError(400, `type must be one of ${ROOM_IMAGES.join(', ')}`)
    const newImage = add(subjectOf('room', id, roomName, imageType), image)
    // The picture is looked up again because the response needs the `filePath` that `allImages`
    // adds. It is certain to be there, since nothing is awaited after `add`.
    const imageResponse = await toResponse([newImage.id, allImages().get(newImage.id)!])
    return call.json({ ...imageResponse, imageId: imageResponse.id }, 201)
  })
  api.get('/dashboards/:id/floor-plans', (call) => {
    const { id } = find(home.dashboards, call.req.param('id'), 'Dashboard')
    const isPlan = ({ subject }: StoredImage) =>
      subject.entityType === 'dashboard' &&
      subject.entityId === id &&
      subject.imageType === 'layout'
    return call.json(storedImages.filter(isPlan).map(floorPlanOf))
  })
  api.post('/dashboards/:id/floor-plans', async (call) => {
    allow(call, 'resident', 'installer')
    const { id, name } = find(home.dashboards, call.req.param('id'), 'Dashboard')
    const { floor_plan: plan, floor_plan_name: planName } = await call.req.parseBody()
    if (!planName) throw new HubError(400, 'floor_plan_name is required')
    const image = add(subjectOf('dashboard', id, name ?? '', 'layout'), plan, String(planName))
    return call.json(floorPlanOf(image), 201)
  })

  // Checks an upload completely before it stores anything, so a refused file leaves the list
  // unchanged. Both upload routes use it. For a floor plan the id is that of a dashboard, and
  // `updateRoomPictures` returns early if no room has it.
  function add(subject: Subject, file: unknown, name?: string): StoredImage {
    if (!(file instanceof File)) throw new HubError(400, 'A picture is required')
    if (!file.type.startsWith('image/')) throw new HubError(415, 'This is not a picture')
    if (file.size > IMAGE_BYTES) throw new HubError(413, 'This picture is too large')
    const image = { id: randomUUID(), name, subject, picture: file }
    // New pictures must go to the front, because `updateRoomPictures` takes the first match as the
    // newest.
    storedImages.unshift(image)
    updateRoomPictures(subject.entityId)
    return image
  }

  // The picture must still be in the list: for an unknown one `indexOf` gives -1, and `splice`
  // would then remove the last picture.
  function deleteImage(image: StoredImage) {
    storedImages.splice(storedImages.indexOf(image), 1)
    updateRoomPictures(image.subject.entityId)
  }

  /** Sets the cover and the thumbnail of a room to its newest pictures of these types. */
  function updateRoomPictures(id: string) {
    const room = home.rooms.find((item) => item.id === id)
    if (!room) return
    const newest = (type: string) => {
      const image = storedImages.find(
        ({ subject }) => isOfRoom(subject, id) && subject.imageType === type,
      )
      return image ? `/api/pictures/kept/${image.id}` : null
    }
    room.coverImageUrl = newest('cover')
    // A room without a thumbnail of its own shows its cover instead. If its last cover is deleted
    // too, both fields become null.
    room.thumbnailUrl = newest('thumbnail') ?? room.coverImageUrl
    emit('room:updated', room)
  }

  files.get('/pictures/kept/:id', async (call) => {
    const { picture } = find(storedImages, call.req.param('id'), 'Picture')
    // An SVG can contain scripts. With `sandbox`, the browser doesn't run them when somebody opens
    // the picture as a page.
    return call.body(new Uint8Array(await bytesOf(picture)), 200, {
      'Content-Type': picture instanceof File ? picture.type : 'image/svg+xml',
      'Content-Security-Policy': 'sandbox',
    })
  })
}

const subjectOf = (
  entityType: string,
  entityId: string,
  entityName: string,
  imageType: string,
): Subject => ({ entityType, entityId, entityName, imageType })

const floorPlanOf = ({ id, name, subject }: StoredImage) => ({
  id,
  name: name ?? subject.entityName,
  imageUrl: null,
  imagePath: `/api/pictures/kept/${id}`,
})

/**
 * The type is compared too, because a dashboard or device could have the same id as a room.
 */
const isOfRoom = ({ entityType, entityId }: Subject, id: string) =>
  entityType === 'room' && entityId === id

/**
 * Creates the first pictures of the list. Their ids are random, so they differ after each start.
 */
function picturesOfHome({ rooms, dashboards }: Home) {
  const pictures: [Subject, Picture | null][] = [
    ...dashboards
      .filter(({ layoutType }) => layoutType === 'floorplan')
      .map(({ id, name }): [Subject, string] => [
        subjectOf('dashboard', id, name ?? '', 'layout'),
        drawPlan(),
      ]),
    [
      subjectOf('note', 'pancakes', 'Pancakes for Sunday', 'cover'),
      drawPhoto('breakfast', 2, { width: 1200, height: 900 }),
    ],
    ...rooms.map(({ id, roomName }): [Subject, Picture | null] => [
      subjectOf('room', id, roomName, 'cover'),
      pictureOfRoom(id),
    ]),
  ]
  // Rooms for which there is no picture are dropped here, so a `StoredImage` always has one.
  return pictures.flatMap(([subject, picture]): StoredImage[] =>
    picture ? [{ id: randomUUID(), subject, picture }] : [],
  )
}

/**
 * Text is converted to UTF-8, so `fileSize` counts bytes and not characters: an `é` counts as two.
 */
const bytesOf = async (picture: Picture) =>
  picture instanceof File ? Buffer.from(await picture.arrayBuffer()) : Buffer.from(picture)

/**
 * Reads the whole picture to measure it. Width and height are null if `pictureSize` returns
 * nothing. A drawn picture has no file name and gets one from its type, such as `cover.svg`.
 */
async function toResponse([id, { subject, picture, filePath }]: [
  string,
  ListedImage,
]): Promise<EntityImage> {
  const bytes = await bytesOf(picture)
  const size = pictureSize(bytes)
  return {
    id,
    ...subject,
    imageUrl: null,
    filePath,
    fileName: picture instanceof File ? picture.name : `${subject.imageType}.svg`,
    width: size?.width ?? null,
    height: size?.height ?? null,
    fileSize: bytes.length,
  }
}
