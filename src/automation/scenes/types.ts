export interface SceneAction {
  /** The client reads and writes `set_device_value` only. */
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
  /** Missing for a run that a person started. */
  triggerType?: string | null
  errorMessage?: string | null
}
