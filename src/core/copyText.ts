/**
 * Copies a text, and returns whether that worked. Most hubs are reached over plain HTTP, where
 * browsers have no clipboard API. There the text is copied from an invisible field. It is inserted
 * after `near`, because an open dialog would take the focus back from a field outside it.
 */
export async function copyText(text: string, near: Element): Promise<boolean> {
  try {
    await navigator.clipboard.writeText(text)
    return true
  } catch {
    const field = document.createElement('textarea')
    field.value = text
    field.style.cssText = 'position:fixed;opacity:0'
    near.after(field)
    field.select()
    const isCopied = document.execCommand('copy')
    field.remove()
    return isCopied
  }
}
