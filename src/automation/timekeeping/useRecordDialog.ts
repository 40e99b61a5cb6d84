import { computed, effectScope, onScopeDispose, ref, shallowRef } from 'vue'
import { useRecordForm, type RecordForm } from '@/core/useRecordForm'
import { useActions } from '@/ui/useActions'

interface Options<T, F, B> {
  formOf: (record: T | null) => F
  /** What the hub is sent of a form; null while something is missing. */
  fieldsOf: (form: F) => B | null
  /** Where the hub keeps one that is changed, and how it stands there now. */
  pathOf?: (id: string) => string
  readNow?: (id: string) => Promise<T | undefined>
}

/** The dialog in which a record is made or changed. What was typed outlasts a refusal. */
export function useRecordDialog<T extends { id: string }, F extends object, B extends object>({
  formOf,
  fieldsOf,
  pathOf,
  readNow,
}: Options<T, F, B>) {
  const isOpen = ref(false)
  const editedId = ref<string | null>(null)
  const actions = useActions()
  /** While it is being saved it stays: a refusal is told there, and a late answer closes no other. */
  const open = computed({
    get: () => isOpen.value,
    set: (next) => {
      if (!actions.busy) isOpen.value = next
    },
  })

  let scope = effectScope(true)
  onScopeDispose(() => scope.stop())
  function begin(record: T | null): RecordForm<F> {
    scope.stop()
    scope = effectScope(true)
    const id = record?.id
    const read = readNow && (() => readNow(id!))
    return scope.run(() =>
      useRecordForm({ initial: record, formOf, path: id && pathOf?.(id), read }),
    )!
  }
  const edited = shallowRef(begin(null))
  const form = computed({
    get: () => edited.value.record,
    set: (next) => (edited.value.record = next),
  })

  function show(record: T | null = null) {
    editedId.value = record?.id ?? null
    edited.value = begin(record)
    actions.status.clear()
    open.value = true
  }

  /** `request` is handed the id of the record that is changed, or null for a new one. */
  async function save(request: (fields: B, id: string | null) => Promise<unknown>) {
    if (!fieldsOf(form.value)) return
    const id = editedId.value
    const send = () => edited.value.save((merged) => request(fieldsOf(merged)!, id))
    if (await actions.run(send)) open.value = false
  }

  return { open, editedId, edited, form, actions, show, save }
}
