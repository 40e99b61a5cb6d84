/** A call between a door and the home. */
export interface IntercomCall {
  id: string
  sipCallId?: string
  cameraId: string
  cameraName: string
  fromUri?: string | null
  /** `inbound` if a visitor rings, `outbound` if a user calls the door. */
  direction: 'inbound' | 'outbound'
  status: 'ringing' | 'active' | 'ended' | 'rejected'
  startedAt?: string
  answeredAt?: string | null
  endedAt?: string | null
  doorOpened?: boolean
}

/**
 * True if the hub answers a doorphone's calls by itself. Some hubs use the first name for this
 * field, others the second.
 */
export interface AutoAnswer {
  sip_auto_answer?: boolean
  sipAutoAnswer?: boolean
}

/** A doorphone. The hub also lists it as a camera, with the same id. */
export interface SipDevice extends AutoAnswer {
  id: string
  cameraName: string
  liveStatus?: { online?: boolean } | null
}

export interface SipSettings {
  sipEnabled?: boolean
  sipUsername?: string
  sipDoorOpenMethod?: string
  sipAutoAnswer?: boolean
}
