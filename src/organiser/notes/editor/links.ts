const ALLOWED_SCHEME = /^(https?|mailto|tel):/i
const OTHER_SCHEME = /^[a-z][a-z0-9+.-]*:(?!\d)/i

/** Has no dots, so that an IP address isn't taken for a phone number. */
const PHONE_NUMBER = /^[+(]?\d[\d\s()/-]+$/

/**
 * Returns the address for a link, or null if the text isn't a web, mail or phone address. The text
 * was typed by the user or comes from a note. If it has no scheme, `https://`, `mailto:` or `tel:`
 * is added.
 */
export function linkAddress(typedAddress: string | null | undefined): string | null {
  const text = typedAddress?.trim() ?? ''
  if (ALLOWED_SCHEME.test(text)) return text
  if (!text || OTHER_SCHEME.test(text)) return null
  if (/^[^\s/@]+@[^\s/@]+$/.test(text)) return `mailto:${text}`
  if (PHONE_NUMBER.test(text)) return `tel:${text.replace(/[^\d+]/g, '')}`
  const address = `https://${text}`
  return !/\s/.test(text) && !/^[/#?.]/.test(text) && isAddress(address) ? address : null
}

/** Replaces `URL.canParse`, which is missing in Safari 16 and in Chrome before 120. */
function isAddress(text: string) {
  try {
    return Boolean(new URL(text))
  } catch {
    return false
  }
}
