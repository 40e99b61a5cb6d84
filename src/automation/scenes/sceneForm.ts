import type { Scene } from '@/devices/model/types'

export interface SceneForm {
  sceneName: string
  /** Null for a scene that belongs to no room. */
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
