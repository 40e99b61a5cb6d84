type TextField = HTMLInputElement | HTMLTextAreaElement

const isTextField = (element: EventTarget | null): element is TextField =>
  element instanceof HTMLTextAreaElement ||
  (element instanceof HTMLInputElement &&
    !['checkbox', 'radio', 'range', 'file', 'search'].includes(element.type))

/**
 * Remembers the original text of each field that the user edits. Fields that are no longer in the
 * page count as well, such as those of an earlier step.
 */
export function trackTypedText() {
  const before = new Map<TextField, string>()
  const typed = new Set<TextField>()
  return {
    listeners: {
      focusin: ({ target }: FocusEvent) => {
        if (isTextField(target) && !typed.has(target)) before.set(target, target.value)
      },
      input: ({ target }: Event) => {
        if (isTextField(target) && before.has(target)) typed.add(target)
      },
    },
    isChanged: () => [...typed].some((field) => field.value !== before.get(field)),
    forget() {
      before.clear()
      typed.clear()
    },
  }
}
