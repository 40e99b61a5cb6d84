export type SidePanelTab = 'ptz' | 'recordings' | 'events'

export const sidePanelTabs: {
  value: SidePanelTab
  icon: string
  /** The tab's name, on the button that opens it and as its heading. */
  label: string
  title: string
}[] = [
  { value: 'ptz', icon: 'control_camera', label: 'PTZ Controls', title: 'PTZ Control' },
  { value: 'recordings', icon: 'video_library', label: 'Recordings', title: 'Recordings' },
  { value: 'events', icon: 'sensors', label: 'Motion Events', title: 'Motion Events' },
]

/** A recording that is shown in place of the live picture. */
export interface Film {
  address: string
  label: string
}
