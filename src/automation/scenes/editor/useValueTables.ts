import { computed, reactive, watch } from 'vue'
import { apiPath } from '@/core/apiPath'
import { eachLimited } from '@/core/async'
import { apiJson } from '@/core/transport'
import type { EnumOption } from '@/devices/model/types'
import { useEntitiesStore } from '@/devices/model/useEntitiesStore'
import type { SceneAction } from '../types'
import { createValueRows, type ValueRow } from './valueRows'

const PARALLEL_READS = 4

export interface ValueTable {
  rows: ValueRow[]
  /** The options of its selects are still being loaded. */
  building: boolean
}

/**
 * The tables of values that a scene can set, one for each room. A table is made when its room is
 * first shown, and keeps the user's choices while another room is shown.
 */
export function useValueTables(
  shownRoom: () => string | null,
  actions: () => readonly SceneAction[],
) {
  const entities = useEntitiesStore()
  const tables = reactive(new Map<string, ValueTable>())

  watch(shownRoom, async (room) => {
    if (!room || tables.get(room)?.rows.length) return
    const table = reactive({
      rows: createValueRows(entities.devices, room, actions()),
      building: true,
    })
    tables.set(room, table)
    await eachLimited(table.rows, PARALLEL_READS, readOptions)
    table.building = false
  })

  /** Loads the options of a select. If that fails, the list stays empty and the value unchanged. */
  async function readOptions(row: ValueRow) {
    if (row.trait.trait_type !== 'Enum') return
    const answer = await apiJson<{ enum_options?: EnumOption[] } | null>(
      apiPath`/devices/values/${row.valueId}/options`,
    ).catch(() => null)
    row.trait.enum_options = answer?.enum_options ?? []
    const [first] = row.trait.enum_options
    if (first && !row.included) row.targetValue = first.value
  }

  return {
    table: computed(() => tables.get(shownRoom() ?? '')),
    rows: () => [...tables.values()].flatMap(({ rows }) => rows),
  }
}
