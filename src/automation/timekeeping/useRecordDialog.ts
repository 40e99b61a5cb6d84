import { computed, effectScope, onScopeDispose, ref, shallowRef } from 'vue'
import { useRecordForm, type RecordForm } from '@/core/useRecordForm'
import { useActions } from '@/ui/useActions'

interface Options<T, F, B> {
  formOf: (record: T | null) => F
  /** Returns the request's body, or null if a required field is empty. */
  fieldsOf: (form: F) => B | null
  /**
   * For dialogs that also edit existing records: the record's API path, and a function that
   * requests its current state.
   */
  pathOf?: (id: string) => string
  readNow?: (id: string) => Promise<T | undefined>
}

/**
 * The state of a dialog that creates or edits a record. The dialog closes after a successful save.
 * After a failure it stays open with everything that was typed.
 */
export function useRecordDialog<T extends { id: string }, F extends object, B extends object>({
  formOf,
  fieldsOf,
  pathOf,
  readNow,
}: Options<T, F, B>) {
  const isOpen = ref(false)
  const editedId = ref<string | null>(null)
  const actions = useActions()
  /**
   * While the dialog is saving, it can't be closed, because it has to show the error if the request
   * fails.
   */
  const open = computed({
    get: () => isOpen.value,
    set: (next) => {
      if (!actions.busy) isOpen.value = next
    },
  })

  let scope = effectScope(true)
  onScopeDispose(() => scope.stop())
  function createForm(record: T | null): RecordForm<F> {
    scope.stop()
    scope = effectScope(true)
    const id = record?.id
    const read = readNow && (() => readNow(id!))
    return scope.run(() =>
      useRecordForm({ initial: record, formOf, path: id && pathOf?.(id), read }),
    )!
  }
  const recordForm = shallowRef(createForm(null))
  const form = computed({
    get: () => recordForm.value.record,
    set: (next) => (recordForm.value.record = next),
  })

  function openDialog(record: T | null = null) {
    editedId.value = record?.id ?? null
    recordForm.value = createForm(record)
    actions.status.clear()
    open.value = true
  }

  /** `request` gets the id of the edited record, or null for a new one. */
  async function save(request: (fields: B, id: string | null) => Promise<unknown>) {
    if (!fieldsOf(form.value)) return
    const id = editedId.value
    const send = () => recordForm.value.save((merged) => request(fieldsOf(merged)!, id))
    if (await actions.run(send)) open.value = false
  }

  return { open, editedId, recordForm, form, actions, openDialog, save }
}
