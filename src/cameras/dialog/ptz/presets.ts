import { apiPath } from '@/core/apiPath'
import { hubList, isRecord } from '@/core/hubList'
import { ApiError, apiDelete, apiJson, apiSend, isUnanswered } from '@/core/transport'
import { reasonOf } from '@/ui/useActions'
import { unwrapped } from '../../unwrapped'
import { turnsOf } from './turns'

type CameraId = string | number

/** A saved position of a camera. */
export interface PtzPreset {
  /** The id that the camera gave to the position. */
  presetToken: string
  presetName: string
  isHome: boolean
}

export async function readPresets(cameraId: CameraId): Promise<PtzPreset[]> {
  const answer = unwrapped(await apiJson(apiPath`/cameras/${cameraId}/ptz/presets`))
  return hubList<PtzPreset>(answer ?? [], 'presetToken', { presetName: '', isHome: false })
}

/**
 * Returns a function that saves the camera's current position under a name. That takes two
 * requests: the camera saves the position, then the hub stores its name. If the second one fails,
 * the next call first deletes the position from the camera, because its name would be taken
 * otherwise.
 */
export function presetAddition(cameraId: CameraId) {
  const path = apiPath`/cameras/${cameraId}/ptz/presets`
  let left = ''

  return async (presetName: string) => {
    if (left) {
      await deletePreset(cameraId, { presetToken: left }).catch((error) => {
        if (isUnanswered(error)) throw error
      })
      left = ''
    }
    const answer = unwrapped(await apiSend('POST', `${path}/save`, { presetName }))
    const presetToken = isRecord(answer) ? answer.presetToken : undefined
    if (!presetToken) throw new Error("The camera didn't save this position")
    left = String(presetToken)
    await apiSend('POST', path, { presetToken, presetName, isHome: false })
    left = ''
  }
}

export function whyNotSaved(error: unknown, presetName: string): string {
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
  turnsOf(cameraId).goTo(() =>
    apiSend('POST', apiPath`/cameras/${cameraId}/ptz/preset/${presetToken}`),
  )

export const deletePreset = (cameraId: CameraId, { presetToken }: Pick<PtzPreset, 'presetToken'>) =>
  apiDelete(apiPath`/cameras/${cameraId}/ptz/presets/${presetToken}`)
