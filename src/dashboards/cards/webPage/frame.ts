import type { WidgetConfig } from '../../types'

/** The address as a frame and a link may have it, or null for what is no web page. */
export function pageAddress(typed: unknown): string | null {
  try {
    const { protocol, href } = new URL(String(typed ?? ''))
    return /^https?:$/.test(protocol) ? href : null
  } catch {
    return null
  }
}

/**
 * What the framed page may do. A page of the client's own origin that runs scripts could lift its
 * sandbox and read who is signed in: it is treated as a stranger's.
 */
export function sandboxOf(config: WidgetConfig, address: string): string {
  const isOwn = new URL(address).origin === window.location.origin
  return [
    config.allowScripts === true && 'allow-scripts',
    config.allowForms === true && 'allow-forms',
    config.allowPopups === true && 'allow-popups',
    config.allowSameOrigin === true &&
      !(isOwn && config.allowScripts === true) &&
      'allow-same-origin',
    'allow-presentation',
  ]
    .filter(Boolean)
    .join(' ')
}
