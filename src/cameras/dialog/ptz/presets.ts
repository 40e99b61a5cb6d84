import { apiPath } from '@/core/apiPath'
import { parseRecords, isRecord } from '@/core/parseRecords'
import { ApiError, apiDelete, apiJson, apiSend, isHubUnavailable } from '@/core/transport'
import { reasonOf } from '@/ui/useActions'
import { unwrapData } from '../../unwrapData'
import { ptzRequestsOf } from './ptzRequests'

type CameraId = string | number

/** A saved position of a camera. */
export interface PtzPreset {
  /** The id that the camera gave to the position. */
  presetToken: string
  presetName: string
  isHome: boolean
}

export async function readPresets(cameraId: CameraId): Promise<PtzPreset[]> {
  const answer = unwrapData(await apiJson(apiPath`/cameras/${cameraId}/ptz/presets`))
  return parseRecords<PtzPreset>(answer ?? [], 'presetToken', { presetName: '', isHome: false })
}

/**
 * Returns a function that saves the camera's current position under a name. First the camera saves
 * the position, then the hub stores its name. If only the camera has saved, the next call first
 * deletes that position. Otherwise, the camera would refuse to save a second position with the same
 * name.
 */
export function createPresetSaver(cameraId: CameraId) {
  const path = apiPath`/cameras/${cameraId}/ptz/presets`
  let unnamedToken = ''

  return async (presetName: string) => {
    if (unnamedToken) {
      await deletePreset(cameraId, { presetToken: unnamedToken }).catch((error) => {
        if (isHubUnavailable(error)) throw error
      })
      unnamedToken = ''
    }
    const answer = unwrapData(await apiSend('POST', `${path}/save`, { presetName }))
    const presetToken = isRecord(answer) ? answer.presetToken : undefined
    if (!presetToken) throw new Error("The camera didn't save this position")
    unnamedToken = String(presetToken)
    await apiSend('POST', path, { presetToken, presetName, isHome: false })
    unnamedToken = ''
  }
}

export function presetErrorText(error: unknown, presetName: string): string {
  if (error instanceof ApiError) {
    if (error.status === 409) {
      return `Preset "${presetName}" already exists on this camera. Please use a different name.`
    }
    const details = isRecord(error.data) && error.data.details
    if (details && typeof details === 'string') return details
  }
  return reasonOf(error, 'Failed to save preset')
}

export const recallPreset = (cameraId: CameraId, { presetToken }: PtzPreset) =>
  ptzRequestsOf(cameraId).goTo(() =>
    apiSend('POST', apiPath`/cameras/${cameraId}/ptz/preset/${presetToken}`),
  )

export const deletePreset = (cameraId: CameraId, { presetToken }: Pick<PtzPreset, 'presetToken'>) =>
  apiDelete(apiPath`/cameras/${cameraId}/ptz/presets/${presetToken}`)
