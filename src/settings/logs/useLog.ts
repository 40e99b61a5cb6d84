import { parseRecords, isRecord } from '@/core/parseRecords'
import { apiJson } from '@/core/transport'
import { useHubRecord } from '@/core/useHubRecord'

/** Loads one of the hub's logs. If `path` returns false, nothing is loaded. */
export const useLog = <T extends { id: string }>(
  path: () => string | false,
  defaults: Partial<T>,
) =>
  useHubRecord<T[]>({
    initial: [],
    shallow: true,
    key: path,
    async load(address) {
      const answer = await apiJson(address)
      return parseRecords<T>((isRecord(answer) ? answer.entries : answer) ?? [], 'id', defaults)
    },
  })
