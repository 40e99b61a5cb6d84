/**
 * Copies a text, and returns whether that worked. Most hubs are reached over plain HTTP, where
 * browsers have no clipboard API. The text is then copied from an invisible field. The field is
 * inserted after the element `near`, because an open dialog takes the focus away from fields
 * outside the dialog.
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
