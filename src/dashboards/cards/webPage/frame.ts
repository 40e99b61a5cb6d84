import type { WidgetConfig } from '../../types'

/** Returns the typed address, or null if it isn't an `http` or `https` address. */
export function pageAddress(typedUrl: unknown): string | null {
  try {
    const { protocol, href } = new URL(String(typedUrl ?? ''))
    return /^https?:$/.test(protocol) ? href : null
  } catch {
    return null
  }
}

/**
 * Returns the `sandbox` permissions of the frame. A page of the client's own origin never gets
 * `allow-scripts` together with `allow-same-origin`: its scripts could remove the sandbox, and read
 * the user's tokens from `localStorage`.
 */
export function sandboxOf(config: WidgetConfig, address: string): string {
  const isOwnOrigin = new URL(address).origin === window.location.origin
  return [
    config.allowScripts === true && 'allow-scripts',
    config.allowForms === true && 'allow-forms',
    config.allowPopups === true && 'allow-popups',
    config.allowSameOrigin === true &&
      !(isOwnOrigin && config.allowScripts === true) &&
      'allow-same-origin',
    'allow-presentation',
  ]
    .filter(Boolean)
    .join(' ')
}
