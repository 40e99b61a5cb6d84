import { computed, ref } from 'vue'
import { withOwnChanges } from '@/core/ownChanges'
import { useActions } from '@/ui/useActions'

interface Options<T, F, B> {
  formOf: (record: T | null) => F
  /** What the hub is sent of a form; null while something is missing. */
  fieldsOf: (form: F) => B | null
  /** Reads the hub's record before it is changed: what a colleague saved meanwhile stays. */
  readNow?: (id: string) => Promise<T | undefined>
}

/** The dialog in which a record is made or changed. What was typed outlasts a refusal. */
export function useRecordDialog<T extends { id: string }, F extends object, B extends object>({
  formOf,
  fieldsOf,
  readNow,
}: Options<T, F, B>) {
  const isOpen = ref(false)
  const editedId = ref<string | null>(null)
  let begun: B | null = null
  const form = ref(formOf(null))
  const actions = useActions()
  /** While it is being saved it stays: a refusal is told there, and a late answer closes no other. */
  const open = computed({
    get: () => isOpen.value,
    set: (next) => {
      if (!actions.busy) isOpen.value = next
    },
  })

  function show(record: T | null = null) {
    editedId.value = record?.id ?? null
    form.value = formOf(record)
    begun = record && fieldsOf(formOf(record))
    actions.status.clear()
    open.value = true
  }

  async function merged(id: string | null, mine: B): Promise<B> {
    const now = id && begun && (await readNow?.(id))
    const held = now && fieldsOf(formOf(now))
    return held ? withOwnChanges(held, begun!, mine) : mine
  }

  /** `request` is handed the id of the record that is changed, or null for a new one. */
  async function save(request: (fields: B, id: string | null) => Promise<unknown>) {
    const mine = fieldsOf(form.value)
    if (!mine) return
    const id = editedId.value
    const isSaved = await actions.run(async () => request(await merged(id, mine), id))
    if (isSaved) open.value = false
  }

  return { open, editedId, form, actions, show, save }
}
