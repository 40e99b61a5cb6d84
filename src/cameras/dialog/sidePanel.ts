export type SidePanelTab = 'ptz' | 'recordings' | 'events'

export const sidePanelTabs: {
  value: SidePanelTab
  icon: string
  /** `label` is for the button that opens the tab, `title` is the heading above it. */
  label: string
  title: string
}[] = [
  { value: 'ptz', icon: 'control_camera', label: 'PTZ Controls', title: 'PTZ Control' },
  { value: 'recordings', icon: 'video_library', label: 'Recordings', title: 'Recordings' },
  { value: 'events', icon: 'sensors', label: 'Motion Events', title: 'Motion Events' },
]

/** A recording that is shown in place of the live picture. */
export interface PlayingRecording {
  address: string
  label: string
}
