/*
 * Keeps the list of entities, two filters and a set of selected IDs, and computes the rest from
 * them. The filters narrow the visible list, and the flags and `toggleAll` work on that list
 * alone, while the domain counts are taken from the full one.
 */
import { computed, reactive, ref, shallowRef } from 'vue'
import type { HaEntity } from '../homeAssistant'

/**
 * Filters the entities, and remembers which of them are selected. Entities that a filter hides stay
 * selected.
 */
export function useEntitySelection() {
  const entities = shallowRef<HaEntity[]>([])
  const domain = ref('all')
  const search = ref('')
  // Holds IDs rather than entities, and nothing here clears it when `entities` is replaced. An ID
  // that is missing from a new list therefore stays selected.
  const selectedIds = reactive(new Set<string>())

  const domains = computed(() => {
    // Counts before any filter applies, so the labels don't change while somebody searches. Two
    // lights and a switch give "All (3)", "light (2)" and "switch (1)".
    const counts = new Map<string, number>()
    for (const entity of entities.value) {
      counts.set(entity.domain, (counts.get(entity.domain) ?? 0) + 1)
    }
    const names = [...counts.keys()].sort()
    return [
      { value: 'all', label: `All (${entities.value.length})` },
      ...names.map((name) => ({ value: name, label: `${name} (${counts.get(name)})` })),
    ]
  })

  const visibleEntities = computed(() => {
    const part = search.value.trim() ? search.value.toLowerCase() : ''
    return entities.value.filter(
      (entity) =>
        (domain.value === 'all' || entity.domain === domain.value) &&
        (entity.entityId.toLowerCase().includes(part) ||
          (entity.friendlyName ?? '').toLowerCase().includes(part)),
    )
  })

  const visibleSelectedCount = computed(
    () => visibleEntities.value.filter(({ entityId }) => selectedIds.has(entityId)).length,
  )
  const isAllSelected = computed(
    () =>
      visibleEntities.value.length > 0 &&
      visibleSelectedCount.value === visibleEntities.value.length,
  )

  function toggle(entityId: string) {
    if (!selectedIds.delete(entityId)) selectedIds.add(entityId)
  }

  function toggleAll() {
    // Has to be read before the loop. With two selected entities, removing the first makes
    // `isAllSelected` false, and reading it again would leave the second one selected.
    const wasAll = isAllSelected.value
    for (const { entityId } of visibleEntities.value) {
      if (wasAll) selectedIds.delete(entityId)
      else selectedIds.add(entityId)
    }
  }

  return {
    entities,
    domain,
    search,
    selectedIds,
    domains,
    visibleEntities,
    isAllSelected,
    isSomeSelected: computed(() => visibleSelectedCount.value > 0 && !isAllSelected.value),
    toggle,
    toggleAll,
  }
}
