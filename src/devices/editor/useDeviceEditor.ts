import { computed, ref, toRef, watch } from 'vue'
import { apiPath } from '@/core/apiPath'
import { asTold, copyOf } from '@/core/ownChanges'
import { apiJson } from '@/core/transport'
import { useHubRecord } from '@/core/useHubRecord'
import { useRecordForm } from '@/core/useRecordForm'
import { noticeDialog } from '@/ui/confirmDialog'
import { reasonOf } from '@/ui/useActions'
import { normalizeDevice, normalizeIntegration } from '../model/normalizers'
import type { Device, DeviceValue } from '../model/types'
import type { Settings } from './deviceClasses'
import { deviceFormOf, type DeviceForm } from './deviceForm'
import { readValues, updateDevice } from './deviceRequests'
import { busOf, datapointsOf, hasAnyLink, typedSince } from './referenceMaps'
import { useDeviceClassesStore } from './useDeviceClassesStore'
import { useDeviceValues } from './useDeviceValues'
import { mappingsIn, useResolvedClass } from './useResolvedClass'

async function readIntegrationType(id: string): Promise<string> {
  if (!id) {
    console.warn('[DeviceEditor] No integration ID provided')
    return ''
  }
  const answer = await apiJson<object | null>(apiPath`/integrations/${id}`)
  return (normalizeIntegration(answer ?? {}).integrationType ?? '').toLowerCase()
}

/** A device while it is filled in: its form, its class, and its values with their links. */
export function useDeviceEditor(
  device: Device | null | undefined,
  integrationId?: string,
  roomId?: string,
) {
  const store = useDeviceClassesStore()
  const path = device && apiPath`/devices/${device.id}`
  const edited = useRecordForm({
    initial: { ...deviceFormOf(device, integrationId), ...(!device && { roomId: roomId || null }) },
    ...(path && {
      path,
      read: async (known: DeviceForm) =>
        asTold(await apiJson(path), normalizeDevice, deviceFormOf, known),
    }),
  })
  const form = toRef(edited, 'record')
  const classId = () => form.value.deviceType
  const settings = () => form.value.settings
  /** What the choice shows while the hub is asked for it. */
  const pickedClass = ref(classId())

  const values = useDeviceValues(device?.id)
  const { deviceClass, definitions, failed, resolve, follow } = useResolvedClass(
    classId,
    settings,
    takeClass,
  )

  const known = useHubRecord({
    initial: { integrationType: '' },
    key: () => edited.loaded && 'device',
    async load() {
      const [integrationType, list] = await Promise.all([
        readIntegrationType(form.value.integrationId),
        device ? readValues(device.id) : [],
        store.initialize(),
      ])
      if (store.error) throw new Error(store.error)
      values.take(list)
      if (classId()) await resolve(classId())
      return { integrationType }
    },
  })
  const bus = computed(() => busOf(known.record.integrationType))
  const mappings = computed(() => mappingsIn(deviceClass.value ?? {}, known.record.integrationType))

  /** The links as they were when a setting changed: of a new device only later ones still fit. */
  let outdated = { ...values.references }
  watch(settings, () => (outdated = { ...values.references }), { deep: true })

  function takeClass() {
    if (!deviceClass.value?.values) return
    values.templates.value = deviceClass.value.values
    if (!device) Object.assign(values.references, typedSince(values.references, outdated))
  }

  /** Makes a new device one of this class, with the class's own settings. */
  async function chooseClass(id: string) {
    pickedClass.value = id
    const isThere = await resolve(id, {})
    if (pickedClass.value !== id) return
    if (!isThere || !deviceClass.value) {
      pickedClass.value = classId()
      return
    }
    const { name, icon, defaultSettings, values: templates } = deviceClass.value
    const { deviceName } = form.value
    Object.assign(form.value, {
      deviceType: id,
      deviceName: deviceName.trim() ? deviceName : name,
      icon: icon || 'devices',
      logicScript: '',
      settings: copyOf<Settings>(defaultSettings ?? {}),
    })
    if (templates) values.templates.value = templates
  }

  /** Takes values that the hub has just made. */
  async function beginAnew(list: DeviceValue[]) {
    values.take(list)
    store.clearCache()
    if (classId()) await resolve(classId())
  }

  function validate() {
    if (!edited.loaded) return { valid: false, errors: [edited.loadError || 'Still loading'] }
    const errors: string[] = []
    if (!form.value.deviceName.trim()) errors.push('Device name is required')
    if (!classId()) errors.push('Device type is required')
    if (!device && bus.value && !hasAnyLink(values.references, bus.value)) {
      errors.push('At least one reference (control or status) is required')
    }
    return { valid: errors.length === 0, errors }
  }

  /** What the hub needs to create the device. */
  function getData() {
    const data = copyOf(form.value)
    const templates = deviceClass.value?.values
    return {
      ...data,
      ...(data.deviceType ? { classId: data.deviceType } : {}),
      ...(bus.value && templates
        ? {
            datapoints: datapointsOf(templates, bus.value, values.references, mappings.value),
          }
        : {}),
    }
  }

  /** Saves the fields of a device that is there, and answers it as the hub has stored it. */
  const saveDevice = (): Promise<Device> =>
    edited.save((record) => updateDevice(device!.id, record))

  /** Answers whether the hub took the links of all values; if not, people have been told. */
  async function saveReferences(): Promise<boolean> {
    if (!device || !known.loaded || !bus.value) return true
    // Save may be pressed right after a setting was changed.
    await follow()
    const refusals = await values
      .save(bus.value, mappings.value)
      .catch((error: unknown) => [reasonOf(error)])
    if (refusals.length === 0) return true
    console.error('Errors updating references:', refusals)
    void noticeDialog('Some references failed to update:', refusals.join('\n'))
    return false
  }

  return {
    edited,
    form,
    pickedClass,
    chooseClass,
    deviceClass,
    classFailed: failed,
    definitions,
    follow,
    known,
    mappings,
    values,
    beginAnew,
    validate,
    getData,
    saveDevice,
    saveReferences,
  }
}
