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
  /** True while the options of the table's selects are being loaded. */
  isLoading: boolean
}

/**
 * The tables of values that a scene can set, one for each room. A table is made when its room is
 * first shown, and keeps the user's choices while another room is shown.
 */
export function useValueTables(
  shownRoomId: () => string | null,
  actions: () => readonly SceneAction[],
) {
  const entities = useEntitiesStore()
  const tables = reactive(new Map<string, ValueTable>())

  watch(shownRoomId, async (roomId) => {
    if (!roomId || tables.get(roomId)?.rows.length) return
    const table = reactive({
      rows: createValueRows(entities.devices, roomId, actions()),
      isLoading: true,
    })
    tables.set(roomId, table)
    await eachLimited(table.rows, PARALLEL_READS, readOptions)
    table.isLoading = false
  })

  /**
   * Loads the options of a select. If the request fails, the select has no options, and the row
   * keeps its value.
   */
  async function readOptions(row: ValueRow) {
    if (row.trait.trait_type !== 'Enum') return
    const answer = await apiJson<{ enum_options?: EnumOption[] } | null>(
      apiPath`/devices/values/${row.valueId}/options`,
    ).catch(() => null)
    row.trait.enum_options = answer?.enum_options ?? []
    const [firstOption] = row.trait.enum_options
    if (firstOption && !row.included) row.targetValue = firstOption.value
  }

  return {
    table: computed(() => tables.get(shownRoomId() ?? '')),
    rows: () => [...tables.values()].flatMap(({ rows }) => rows),
  }
}
