/** One call at a door. */
export interface IntercomCall {
  id: string
  sipCallId?: string
  cameraId: string
  cameraName: string
  fromUri?: string | null
  /** The door calls the home, or the home the door. */
  direction: 'inbound' | 'outbound'
  status: 'ringing' | 'active' | 'ended' | 'rejected'
  startedAt?: string
  answeredAt?: string | null
  endedAt?: string | null
  doorOpened?: boolean
}

/** Whether the hub itself answers a doorphone's calls; which of the names it uses depends on the hub. */
export interface AutoAnswer {
  sip_auto_answer?: boolean
  sipAutoAnswer?: boolean
}

/** A camera that is a doorphone; both bear the same id. */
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
