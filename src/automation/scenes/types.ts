export interface SceneAction {
  /** Only `set_device_value` can be edited here. Actions of other types are kept as they are. */
  actionType: string
  config: { valueId?: string; targetValue?: unknown }
  delayMs: number
  sortOrder: number
}

export interface SceneExecution {
  executionId: string
  executionStatus: 'success' | 'failed' | (string & {})
  startedAt: string
  executionTimeMs?: number | null
  /** Missing if a user started the run. */
  triggerType?: string | null
  errorMessage?: string | null
}
