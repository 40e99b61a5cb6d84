/*
 * Keeps a list of devices in memory and tells clients when one comes online, goes offline, is
 * renamed or reports its camera and microphone. A device is added or updated when a signed-in
 * socket with a device id connects. It stays in the list after disconnecting, so the id has to
 * remain the same for the device to be recognised again.
 */
import type { UserDevice } from '@/calls/contacts/userDevices'
import type { Hub, HubSocket } from '../hub'
import { allow, bodyOf, find, HubError, textOf } from '../http'

const NAME_LENGTH = 80

/** Lists the devices on which users have opened the app, including those that are offline now. */
export function connectedDevices(hub: Hub) {
  const { api, home, emit } = hub
  const ownerFields = (userId: string) => ({
    userId,
    user: { name: home.users.find(({ id }) => id === userId)?.name },
  })
  const devices: UserDevice[] = [
    {
      id: 'phone-of-ana-maria',
      deviceType: 'mobile',
      platform: 'Android',
      ...ownerFields('ana-maria'),
      isOnline: true,
      hasCamera: true,
      hasMicrophone: true,
    },
    {
      id: 'tablet-of-jonas',
      name: 'Jonas’ tablet',
      deviceType: 'tablet',
      platform: 'iOS',
      ...ownerFields('jonas'),
      isOnline: false,
    },
  ]

  api.get('/connected-devices', (call) => call.json(devices))
  api.patch('/connected-devices/:id', async (call) => {
    const device = find(devices, call.req.param('id'), 'Device')
    // Users can rename their own devices. For somebody else's device, the role is checked.
    if (device.userId !== call.get('user')?.id) allow(call, 'resident')
    const name = textOf(await bodyOf(call), 'name').trim()
    if (name.length > NAME_LENGTH) throw new HubError(400, 'This name is too long')
    device.name = name
    emit('userDevice:renamed', { id: device.id, name })
    return call.json(device)
  })

  hub.onConnect((socket) => {
    const { user, deviceId: id } = socket.data
    if (!user || !id) return
    const existingDevice = devices.find((device) => device.id === id)
    const agent = socket.handshake.headers['user-agent'] ?? ''
    // An existing entry is changed in place, so its name and capabilities survive a reconnection.
    // The owner is overwritten, so a shared device belongs to whoever connected last.
    const device = Object.assign(existingDevice ?? { id }, {
      ...kindOf(agent),
      ...ownerFields(user.id),
      isOnline: true,
    }) as UserDevice
    if (!existingDevice) devices.push(device)
    emit('userDevice:online', device)
    socket.on('disconnect', () => {
      // One device can have several sockets, such as two browser tabs. Socket.IO has already
      // removed the closing socket from this map, so any match is another one that keeps the
      // device online.
      const openSockets = [...hub.io.sockets.sockets.values()] as HubSocket[]
      if (openSockets.some((other) => other.data.user && other.data.deviceId === id)) return
      device.isOnline = false
      emit('userDevice:offline', { id })
    })
  })
  hub.onSocket<Partial<UserDevice> | null>('userDevice:capabilities', (payload, socket) => {
    const device = devices.find(({ id }) => id === socket.data.deviceId)
    if (!device || !socket.data.user) return
    // Anything other than `true`, including a missing payload, counts as not having the device.
    device.hasCamera = payload?.hasCamera === true
    device.hasMicrophone = payload?.hasMicrophone === true
    const { id, hasCamera, hasMicrophone } = device
    emit('userDevice:capabilities', { id, hasCamera, hasMicrophone })
  })
}

function kindOf(agent: string): Pick<UserDevice, 'deviceType' | 'platform'> {
  const platform = /Android|iPhone|iPad|Windows|Mac|Linux/.exec(agent)?.[0] ?? null
  const isTablet = platform === 'iPad' || (platform === 'Android' && !/Mobile/.test(agent))
  const isMobile = platform === 'iPhone' || platform === 'Android'
  // An agent that names none of these platforms, or an empty one, gives the platform null and the
  // type `desktop`.
  return { platform, deviceType: isTablet ? 'tablet' : isMobile ? 'mobile' : 'desktop' }
}
