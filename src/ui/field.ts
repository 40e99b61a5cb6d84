import { computed, useAttrs, useId } from 'vue'

export interface FieldProps {
  label?: string
  hint?: string
  error?: string | null
  disabled?: boolean
  required?: boolean
  /** Only screen readers get the label. */
  hideLabel?: boolean
}

export function pickFieldProps(props: FieldProps): FieldProps {
  const { label, hint, error, disabled, required, hideLabel } = props
  return { label, hint, error, disabled, required, hideLabel }
}

/** Returns the ids and attributes that connect a control with its label, hint and error. */
export function useField(props: FieldProps) {
  const attrs = useAttrs()
  const generatedId = useId()
  const id = typeof attrs.id === 'string' ? attrs.id : generatedId
  const labelId = `${id}-label`
  const noteId = `${id}-note`
  const note = computed(() => props.error || props.hint)

  /** `class` and `style` apply to the whole field, every other attribute to the control. */
  function controlAttrs() {
    const describedBy = [attrs['aria-describedby'], note.value && noteId].filter(Boolean).join(' ')
    return {
      ...attrs,
      class: undefined,
      style: undefined,
      id,
      disabled: props.disabled,
      'aria-invalid': props.error || attrs['aria-invalid'] ? true : undefined,
      'aria-describedby': describedBy || undefined,
    }
  }

  return { id, labelId, noteId, note, controlAttrs }
}

export const boxClasses =
  'relative flex min-h-touch w-full items-center rounded-field border border-edge bg-raised transition-colors duration-200 hover:border-faint has-focus-visible:border-accent has-focus-visible:ring-1 has-focus-visible:ring-accent has-disabled:opacity-50 has-aria-invalid:border-bad has-aria-invalid:ring-bad'

/**
 * The text is 16 px on touch screens, because phones zoom into the page when a field with smaller
 * text is focused.
 */
export const inputClasses =
  'min-h-[calc(var(--spacing-touch)-2px)] w-full min-w-0 flex-1 rounded-[inherit] bg-transparent px-3 text-base text-text outline-none placeholder:text-faint disabled:cursor-not-allowed pointer-fine:text-[0.9375rem]'
