import { computed, ref } from 'vue'
import { useActions } from '@/ui/useActions'

/** The dialog in which a record is made or changed. What was typed outlasts a refusal. */
export function useRecordDialog<T extends { id: string }, F extends object>(
  formOf: (record: T | null) => F,
) {
  const isOpen = ref(false)
  const editedId = ref<string | null>(null)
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
    actions.status.clear()
    open.value = true
  }

  async function save(request: () => Promise<unknown>) {
    if (await actions.run(request)) open.value = false
  }

  return { open, editedId, form, actions, show, save }
}
