/*
 * Mounts one linking input at a time in a dialog and puts `links` on the window, through which a
 * test chooses the part and reads its values. Showing a part replaces `shown`, the app renders it
 * from there, and each update event writes back into the same state.
 */
import { createPinia } from 'pinia'
import { createApp, h, reactive } from 'vue'
import { loadRuntimeConfig } from '@/core/runtimeConfig'
import { apiJson } from '@/core/transport'
import { useAuthStore } from '@/core/useAuthStore'
import { useSocketStore } from '@/core/useSocketStore'
import type { FullDeviceClass, ValueTemplate } from '@/devices/editor/deviceClasses'
import ReferenceInput from '@/devices/editor/references/ReferenceInput.vue'
import type { ReferenceConfig, TransformerConfig } from '@/devices/editor/references/references'
import TransformerConfigInput from '@/devices/editor/references/TransformerConfigInput.vue'
import DeviceValuesEditor from '@/devices/editor/values/DeviceValuesEditor.vue'
import UiDialog from '@/ui/UiDialog.vue'
import '@/ui/theme.css'

/** The inputs that link values, each in a dialog of its own, as a test asks for them. */
const shown = reactive({
  part: null as object | null,
  props: {} as Record<string, unknown>,
})

/** Shows a part; what it says by `update:…` becomes its property, as with `v-model`. */
function show(part: object, props: Record<string, unknown>) {
  // Replaces all properties, so nothing remains of the part shown before.
  shown.part = part
  shown.props = props
}

/**
 * `controlKnx` becomes a listener `onUpdate:controlKnx`. Each update makes a new object with one
 * property changed, so the others keep their values.
 */
const listeners = (names: string[]) =>
  Object.fromEntries(
    names.map((name) => [
      `onUpdate:${name}`,
      (value: unknown) => (shown.props = { ...shown.props, [name]: value }),
    ]),
  )
/**
 * The first is the model of a single input; the device editor uses the rest, hence `slice(1)`
 * below.
 */
const models = ['modelValue', 'controlKnx', 'statusKnx', 'controlMatter', 'statusMatter']

const links = {
  // The spread comes last, so an `integrationId` given by the test wins over the one taken from
  // `integrationType`.
  reference: (props: Record<string, unknown>, modelValue?: ReferenceConfig) =>
    show(ReferenceInput, { modelValue, integrationId: props.integrationType, ...props }),
  transformer: (valueType: string, modelValue?: TransformerConfig) =>
    show(TransformerConfigInput, { valueType, modelValue }),
  async device(id: string) {
    const device = await apiJson<{
      integrationId: string
      deviceType: string
      endpoint?: { protocolEndpointId: string }
      values: (ValueTemplate & Record<string, unknown>)[]
    }>(`/devices/${id}`)
    // The class is requested second because its path needs the device's type.
    const { mappings } = await apiJson<FullDeviceClass>(`/device-classes/${device.deviceType}`)
    // Collects one kind of link by value key: a value `on_off` with a `controlKnx` gives `{
    // on_off: … }`. Values without that link are left out.
    const stored = (name: string) =>
      Object.fromEntries(
        device.values.flatMap((value) => (value[name] ? [[value.valueKey, value[name]]] : [])),
      )
    show(DeviceValuesEditor, {
      deviceValues: device.values,
      integrationId: device.integrationId,
      integrationType: device.integrationId,
      integrationMappings: mappings,
      matterEndpointId: device.endpoint?.protocolEndpointId,
      ...Object.fromEntries(models.slice(1).map((name) => [name, stored(name)])),
    })
  },
  /** What a screen around the part holds now. */
  value: (name = 'modelValue') => JSON.parse(JSON.stringify(shown.props[name] ?? null)) as unknown,
}
export type Links = typeof links

// Everything below waits for the configuration, so `window.links` appears only after the app is
// mounted. A test has to wait for it before the first call.
await loadRuntimeConfig()
createApp(() =>
  h(
    UiDialog,
    { open: shown.part !== null, title: 'Device Settings', size: 'lg' },
    () => shown.part && h(shown.part, { ...shown.props, ...listeners(models) }),
  ),
)
  .use(createPinia())
  .mount(document.body.appendChild(document.createElement('div')))
useSocketStore().connect(useAuthStore().accessToken ?? undefined)
Object.assign(window, { links })
