/*
 * Derives a filtered list from the entities, the domain and the search text, and from that list
 * how much of it is selected. The selection is a separate set of IDs, so changing a filter alters
 * the flags but not the set.
 */
import { computed, reactive, ref, shallowRef } from 'vue'
import type { HaEntity } from '../homeAssistant'

/**
 * Filters the entities and holds which are selected. Entities that a filter hides stay selected.
 */
export function useEntityChoice() {
  // Shallow, so the computed values follow when the whole array is replaced, not when an entity in
  // it is changed.
  const entities = shallowRef<HaEntity[]>([])
  const domain = ref('all')
  const search = ref('')
  const chosen = reactive(new Set<string>())

  const domains = computed(() => {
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

  const visible = computed(() => {
    // A search of nothing but spaces becomes the empty text, which every ID contains. Otherwise
    // the spaces stay part of the search.
    const part = search.value.trim() ? search.value.toLowerCase() : ''
    return entities.value.filter(
      (entity) =>
        (domain.value === 'all' || entity.domain === domain.value) &&
        (entity.entityId.toLowerCase().includes(part) ||
          (entity.friendlyName ?? '').toLowerCase().includes(part)),
    )
  })

  const chosenInSight = computed(
    () => visible.value.filter(({ entityId }) => chosen.has(entityId)).length,
  )
  // The length check keeps an empty list from counting as fully selected, since 0 equals 0.
  const isAllChosen = computed(
    () => visible.value.length > 0 && chosenInSight.value === visible.value.length,
  )

  function toggle(entityId: string) {
    // `delete` returns false if the ID wasn't in the set, and then it is added.
    if (!chosen.delete(entityId)) chosen.add(entityId)
  }

  function toggleAll() {
    const wasAll = isAllChosen.value
    for (const { entityId } of visible.value) {
      if (wasAll) chosen.delete(entityId)
      else chosen.add(entityId)
    }
  }

  return {
    entities,
    domain,
    search,
    chosen,
    domains,
    visible,
    isAllChosen,
    isSomeChosen: computed(() => chosenInSight.value > 0 && !isAllChosen.value),
    toggle,
    toggleAll,
  }
}
