type TextField = HTMLInputElement | HTMLTextAreaElement

const isTextField = (element: EventTarget | null): element is TextField =>
  element instanceof HTMLTextAreaElement ||
  (element instanceof HTMLInputElement &&
    !['checkbox', 'radio', 'range', 'file', 'search'].includes(element.type))

/**
 * Remembers the original text of each field that the user edits. Fields that are no longer in the
 * page count as well, because a dialog with several steps removes the fields of earlier steps.
 */
export function trackTypedText() {
  const originalTexts = new Map<TextField, string>()
  const editedFields = new Set<TextField>()
  return {
    listeners: {
      focusin: ({ target }: FocusEvent) => {
        if (isTextField(target) && !editedFields.has(target))
          originalTexts.set(target, target.value)
      },
      input: ({ target }: Event) => {
        if (isTextField(target) && originalTexts.has(target)) editedFields.add(target)
      },
    },
    isChanged: () => [...editedFields].some((field) => field.value !== originalTexts.get(field)),
    forget() {
      originalTexts.clear()
      editedFields.clear()
    },
  }
}
