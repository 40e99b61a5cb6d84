import { ApiError } from '@/core/transport'
import { useHubRecord } from '@/core/useHubRecord'
import { reasonOf } from '@/ui/useActions'
import { readDatapoints, type DatapointSet } from './datapoints'

const FAILED = 'Failed to load datapoints'

/** What an integration reaches, as it stood when the list was opened. */
export const useDatapointSet = (integrationId: () => string) =>
  useHubRecord<{ set: DatapointSet | null }>({
    initial: { set: null },
    // A wiring has thousands of addresses, and none of them changes here.
    shallow: true,
    key: () => `of ${integrationId()}`,
    async load() {
      if (!integrationId()) throw new Error('No integration ID provided')
      return { set: await readDatapoints(integrationId()) }
    },
    reason: (error) =>
      error instanceof ApiError && error.status >= 400 ? FAILED : reasonOf(error, FAILED),
  })
