import { hubList, isRecord } from '@/core/hubList'
import { apiJson } from '@/core/transport'
import { useHubRecord } from '@/core/useHubRecord'

/** A list that the hub keeps of what happened, newest first. Without a path there is none. */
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
      return hubList<T>((isRecord(answer) ? answer.entries : answer) ?? [], 'id', defaults)
    },
  })
