import type { PanelPage } from '../types'

type PageKind = Pick<PanelPage, 'pageType' | 'icon'>

/** The icons to choose from for a page that a user has added. */
export const pageIconChoices = [
  { value: 'home', label: 'Home', icon: 'home' },
  { value: 'bed', label: 'Bedroom', icon: 'bed' },
  { value: 'kitchen', label: 'Kitchen', icon: 'countertops' },
  { value: 'living', label: 'Living', icon: 'weekend' },
  { value: 'security', label: 'Security', icon: 'lock' },
  { value: 'music', label: 'Music', icon: 'music_note' },
  { value: 'settings', label: 'Settings', icon: 'settings' },
  { value: 'star', label: 'Favorite', icon: 'star' },
]

const systemIcons: Partial<Record<string, string>> = {
  DEVICES: 'devices',
  SCENES: 'auto_awesome',
  CAMERAS: 'videocam',
  SECURITY: 'lock',
  MEDIA: 'play_circle',
  INTERCOM: 'call',
  PLAYER: 'play_circle',
}

/** True if the page's tab is at the end of the row, where it can't be renamed or moved. */
export const hasFixedTab = ({ pageType = 'CUSTOM' }: PageKind) => pageType in systemIcons

/** True if the page has its own content instead of a grid of widgets. */
export const isSystemPage = ({ pageType = 'CUSTOM' }: PageKind) =>
  ['SECURITY', 'PLAYER', 'INTERCOM'].includes(pageType)

export const pageIcon = ({ pageType = 'CUSTOM', icon }: PageKind) =>
  systemIcons[pageType] ?? pageIconChoices.find(({ value }) => value === icon)?.icon ?? 'article'

const systemTexts: Partial<Record<string, string>> = {
  INTERCOM: 'This page shows all other touch panels and lets users start intercom calls.',
  PLAYER: 'This page provides a media player with playback controls.',
}
export const systemPageText = ({ pageType = 'CUSTOM' }: PageKind) =>
  systemTexts[pageType] ?? 'This is a system-managed page. Its content is generated automatically.'
