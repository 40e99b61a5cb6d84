import { reactive, ref, watch } from 'vue'
import { apiPath } from '@/core/apiPath'
import { isSameValue } from '@/core/mergeOwnChanges'
import { parseRecords, isRecord } from '@/core/parseRecords'
import { apiJson, apiSend, hubErrorText } from '@/core/transport'
import { useHubRecord } from '@/core/useHubRecord'
import { useRequestToasts } from '@/ui/useRequestToasts'
import { useStatusLine } from '@/ui/useStatusLine'
import { unwrapData } from '../../unwrapData'
import type { CameraWithSettings } from '../types'
import { fieldOfCamera } from './cameraForm'

/** One of the streams that a camera offers. */
export interface StreamProfile {
  token: string
  name?: string
  videoEncoding?: string
  resolution?: { width: number; height: number }
  frameRateLimit?: number
}

/**
 * Chooses which of a camera's streams the hub uses, and by which transport. An empty value lets the
 * hub decide.
 */
export function useStreamSettings(camera: CameraWithSettings) {
  const path = apiPath`/cameras/${camera.cameraId}`
  const selection = reactive({
    profile: String(fieldOfCamera(camera, 'stream_profile') ?? ''),
    transport: String(fieldOfCamera(camera, 'rtsp_transport') ?? ''),
  })
  /** The settings that the hub uses, as far as they are known. */
  let applied = { ...selection }
  const applying = ref(false)
  const status = useStatusLine()
  const beginRequest = useRequestToasts()

  const profiles = useHubRecord<StreamProfile[]>({
    initial: [],
    shallow: true,
    async load() {
      const answer = unwrapData(await apiJson(`${path}/profiles`))
      if (!isRecord(answer)) return []
      for (const settings of [selection, applied]) {
        settings.profile ||= String(answer.selectedProfile ?? '')
        settings.transport ||= String(answer.rtspTransport ?? '')
      }
      return parseRecords<StreamProfile>(answer.profiles ?? [], 'token')
    },
    errorText: (error) => hubErrorText(error) ?? 'Failed to load the profiles.',
    log: 'Error loading camera profiles:',
  })
  watch(
    () => profiles.loadError,
    (reason) => (reason ? status.show(reason, 'bad', Infinity) : status.clear()),
  )

  /** Returns whether the hub has accepted the settings. */
  async function apply(): Promise<boolean> {
    if (applying.value) return false
    applying.value = true
    status.clear()
    const toasts = beginRequest()
    const sent = { ...selection }
    try {
      await apiSend('PUT', `${path}/stream-profile`, {
        stream_profile: sent.profile || null,
        rtsp_transport: sent.transport || null,
      })
      applied = sent
      const successText = 'Stream settings applied. The stream will reconnect with the new profile.'
      status.show(successText, 'good', Infinity)
      return true
    } catch (error) {
      const reason = hubErrorText(error) ?? 'Failed to update stream settings.'
      status.show(reason, 'bad', Infinity)
      toasts.showErrorIfGone(reason)
      return false
    } finally {
      applying.value = false
    }
  }

  /** True if the user has changed the settings and not applied them. */
  const isUnsaved = () => !applying.value && !isSameValue(selection, applied)

  return { selection, profiles, applying, status, apply, isUnsaved }
}
