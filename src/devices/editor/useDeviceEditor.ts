import { computed, ref, toRef, watch } from 'vue'
import { apiPath } from '@/core/apiPath'
import { formFromResponse, copyOf } from '@/core/mergeOwnChanges'
import { apiJson, isHubUnavailable } from '@/core/transport'
import { useHubRecord } from '@/core/useHubRecord'
import { useRecordForm } from '@/core/useRecordForm'
import { noticeDialog } from '@/ui/confirmDialog'
import { reasonOf } from '@/ui/useActions'
import { normalizeDevice, normalizeIntegration } from '../model/normalizers'
import type { Device, DeviceValue } from '../model/types'
import type { Settings } from './deviceClasses'
import { deviceFormOf, type DeviceForm } from './deviceForm'
import { readValues, updateDevice } from './deviceRequests'
import {
  busOf,
  datapointsOf,
  emptyReferences,
  hasAnyLink,
  linksChangedSince,
} from './referenceMaps'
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

/**
 * The state of the device form: the device's fields, its class, and its values with their links.
 */
export function useDeviceEditor(
  device: Device | null | undefined,
  integrationId?: string,
  roomId?: string,
) {
  const store = useDeviceClassesStore()
  const path = device && apiPath`/devices/${device.id}`
  const recordForm = useRecordForm({
    initial: { ...deviceFormOf(device, integrationId), ...(!device && { roomId: roomId || null }) },
    ...(path && {
      path,
      read: async (currentForm: DeviceForm) =>
        formFromResponse(await apiJson(path), normalizeDevice, deviceFormOf, currentForm),
    }),
  })
  const form = toRef(recordForm, 'record')
  const classId = () => form.value.deviceType
  const settings = () => form.value.settings
  /**
   * The class that the select shows. While the class is loading, `form.deviceType` still has the
   * old class.
   */
  const selectedClass = ref(classId())

  const values = useDeviceValues(device?.id)
  const { deviceClass, definitions, failed, loadClass, reloadIfChanged } = useResolvedClass(
    classId,
    settings,
    applyClass,
  )

  const details = useHubRecord({
    initial: { integrationType: '' },
    key: () => recordForm.loaded && 'device',
    async load() {
      const [integrationType, list] = await Promise.all([
        readIntegrationType(form.value.integrationId).catch((error: unknown) => {
          // An existing device can also be edited if the hub refuses to send its integration.
          if (!device || isHubUnavailable(error)) throw error
          return ''
        }),
        device ? readValues(device.id) : [],
        store.initialize(),
      ])
      // Only a new device needs the list, to choose a class from it.
      if (!device && store.error) throw new Error(store.error)
      values.setStoredValues(list)
      if (classId()) await loadClass(classId())
      return { integrationType }
    },
  })
  const bus = computed(() => busOf(details.record.integrationType))
  const mappings = computed(() =>
    mappingsIn(deviceClass.value ?? {}, details.record.integrationType),
  )

  /**
   * A copy of the links, made whenever a setting changes. The device may have other values after
   * the change, which the older links may not fit. So for a new device, `applyClass` keeps only
   * links that differ from this copy: the user has edited them after the change.
   */
  let linksAtLastChange = { ...values.references }
  watch(settings, () => (linksAtLastChange = { ...values.references }), { deep: true })

  function applyClass() {
    if (!deviceClass.value?.values) return
    values.templates.value = deviceClass.value.values
    if (!device)
      Object.assign(values.references, linksChangedSince(values.references, linksAtLastChange))
  }

  /** Sets the class of a new device and fills the form with the defaults of that class. */
  async function chooseClass(id: string) {
    selectedClass.value = id
    const isLoaded = await loadClass(id, {})
    if (selectedClass.value !== id) return
    if (!isLoaded || !deviceClass.value) {
      selectedClass.value = classId()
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
    Object.assign(values.references, emptyReferences())
  }

  /** Shows the new values after the hub has deleted and recreated them. */
  async function showRecreatedValues(list: DeviceValue[]) {
    values.setStoredValues(list)
    store.clearCache()
    if (classId()) await loadClass(classId())
  }

  function validate() {
    if (!recordForm.loaded)
      return { valid: false, errors: [recordForm.loadError || 'Still loading'] }
    const errors: string[] = []
    if (!form.value.deviceName.trim()) errors.push('Device name is required')
    if (!classId()) errors.push('Device type is required')
    if (!device && bus.value && !hasAnyLink(values.references, bus.value)) {
      errors.push('At least one reference (control or status) is required')
    }
    return { valid: errors.length === 0, errors }
  }

  /** Returns the data for the request that creates the device. */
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

  /** Saves the fields of an existing device and returns the hub's record. */
  const saveDevice = (): Promise<Device> =>
    recordForm.save((record) => updateDevice(device!.id, record))

  /**
   * Saves the links of all values. Returns false if the hub refused some of them, after showing the
   * reasons in a dialog.
   */
  async function saveReferences(): Promise<boolean> {
    if (!device || !details.loaded || !bus.value) return true
    // If a setting was changed right before "Save", wait until the class has been loaded for it.
    await reloadIfChanged()
    const refusals = await values
      .save(bus.value, mappings.value)
      .catch((error: unknown) => [reasonOf(error)])
    if (refusals.length === 0) return true
    console.error('Errors updating references:', refusals)
    void noticeDialog('Some references failed to update:', refusals.join('\n'))
    return false
  }

  return {
    recordForm,
    form,
    selectedClass,
    chooseClass,
    deviceClass,
    classFailed: failed,
    definitions,
    reloadIfChanged,
    details,
    mappings,
    values,
    showRecreatedValues,
    validate,
    getData,
    saveDevice,
    saveReferences,
  }
}
