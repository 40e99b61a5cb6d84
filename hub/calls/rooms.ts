import type { HubSocket } from '../hub'

/** The room of one person's app on one device, whichever connection it has just then. */
export const appRoom = ({ id, data: { user, deviceId } }: HubSocket) =>
  `app:${user?.id}:${deviceId || id}`
