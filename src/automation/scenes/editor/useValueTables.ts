import { computed, reactive, watch } from 'vue'
import { apiPath } from '@/core/apiPath'
import { eachLimited } from '@/core/async'
import { apiJson } from '@/core/transport'
import type { EnumOption } from '@/devices/model/types'
import { useEntitiesStore } from '@/devices/model/useEntitiesStore'
import type { SceneAction } from '../types'
import { rowsOf, type ValueRow } from './valueRows'

const PARALLEL_READS = 4

export interface ValueTable {
  rows: ValueRow[]
  /** Its choices are still being read. */
  building: boolean
}

/**
 * What a scene can set, a table for each room. It is made when it is first shown, and keeps what was
 * chosen in it when people look elsewhere.
 */
export function useValueTables(
  shownRoom: () => string | null,
  actions: () => readonly SceneAction[],
) {
  const entities = useEntitiesStore()
  const tables = reactive(new Map<string, ValueTable>())

  watch(shownRoom, async (room) => {
    if (!room || tables.get(room)?.rows.length) return
    const table = reactive({ rows: rowsOf(entities.devices, room, actions()), building: true })
    tables.set(room, table)
    await eachLimited(table.rows, PARALLEL_READS, readOptions)
    table.building = false
  })

  /** Without an answer there is nothing to choose from; the value stays as it is. */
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
