import type { EtsImportResult } from '@/integrations/knx/settings/etsImport'
import { createGroupAddresses } from '../../home/buses/knx'
import { cover, light } from '../../home/deviceBuilders'
import { settingsOf } from '../../home/deviceClasses'
import type { SentDevice } from '../../home/home'
import type { Hub } from '../../hub'
import { HubError } from '../../http'

const MAX_BYTES = 100 * 1024 ** 2
/** An ETS project is a ZIP file, and all ZIP files begin with `PK`. */
const ZIP_START = 'PK'

/** The devices that an import adds, as if they had been planned after the house was built. */
const plannedDevices = (integrationId: string): SentDevice[] =>
  [
    light('attic-light', 'Attic Light', false, { brightness: 80 }),
    light('cellar-light', 'Cellar Light', false),
    cover('attic-blind', 'Attic Blind', 0),
  ].map((device) => ({ ...device, integrationId }))

/** Imports an ETS project: adds its new devices, and leaves all existing ones unchanged. */
export async function importProject(
  { home, emit }: Hub,
  integrationId: string,
  file: unknown,
): Promise<EtsImportResult> {
  if (!(file instanceof File)) throw new HubError(400, 'file is required')
  if (file.size > MAX_BYTES) throw new HubError(413, 'This project is too large')
  if ((await file.slice(0, 2).text()) !== ZIP_START) {
    throw new HubError(422, `${file.name} is not an ETS project`)
  }
  const existingDevices = home.devices.filter((device) => device.integrationId === integrationId)
  const newDevices = plannedDevices(integrationId).filter(
    ({ id }) => !home.devices.some((device) => device.id === id),
  )
  const addresses = createGroupAddresses(
    newDevices,
    [],
    0,
    home.buses.datapoints.get(integrationId)?.knx,
  )
  home.buses.datapoints.set(integrationId, { knx: addresses })
  for (const device of newDevices) {
    const plan = home.deviceClasses.find(
      ({ deviceClass }) => deviceClass.classId === device.deviceType,
    )
    if (plan) device.settings = settingsOf(device, plan)
    home.devices.push(device)
    emit('device:created', device)
  }
  return {
    stats: {
      totalGroupAddresses: addresses.length,
      devicesCreated: newDevices.length,
      devicesUpdated: existingDevices.length,
    },
    devices: [...newDevices, ...existingDevices].map(({ id, deviceName, deviceType }) => ({
      id,
      deviceName,
      category: String(deviceType).replace('_', ' '),
    })),
    createdDeviceIds: newDevices.map(({ id }) => id),
  }
}
