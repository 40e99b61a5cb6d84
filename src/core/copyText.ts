/**
 * Copies a text, and answers whether that was allowed. Hubs are mostly reached by plain HTTP, where
 * browsers withhold the clipboard: there a field that nobody sees is selected and copied. It stands
 * beside `near`, since a dialog takes the focus back from anything outside it.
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
