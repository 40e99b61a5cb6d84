import type { HubSocket } from '../hub'

/**
 * Returns the Socket.IO room of a user's app on one device. Unlike the id of the socket, the room
 * stays the same when the app reconnects.
 */
export const appRoom = ({ id, data: { user, deviceId } }: HubSocket) =>
  `app:${user?.id}:${deviceId || id}`
