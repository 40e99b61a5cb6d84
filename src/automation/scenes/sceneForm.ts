import type { Scene } from '@/devices/model/types'

export interface SceneForm {
  sceneName: string
  /** Null for a scene of the whole home. */
  roomId: string | null
  icon: string
  enabled: boolean
}

export const sceneFormOf = (scene?: Scene): SceneForm => ({
  sceneName: scene?.sceneName ?? '',
  roomId: scene?.roomId || null,
  icon: scene?.icon || 'scene',
  enabled: scene?.enabled ?? true,
})
