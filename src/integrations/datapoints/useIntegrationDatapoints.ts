import { ApiError } from '@/core/transport'
import { useHubRecord } from '@/core/useHubRecord'
import { reasonOf } from '@/ui/useActions'
import { readDatapoints, type DatapointSet } from './datapoints'

const ERROR_TEXT = 'Failed to load datapoints'

/**
 * Loads an integration's datapoints when the list is opened. The values aren't updated after that.
 */
export const useIntegrationDatapoints = (integrationId: () => string) =>
  useHubRecord<{ set: DatapointSet | null }>({
    initial: { set: null },
    // Deep reactivity isn't needed, because nothing here changes the datapoints, and there can be
    // thousands.
    shallow: true,
    key: () => `of ${integrationId()}`,
    async load() {
      if (!integrationId()) throw new Error('No integration ID provided')
      return { set: await readDatapoints(integrationId()) }
    },
    errorText: (error) =>
      error instanceof ApiError && error.status >= 400 ? ERROR_TEXT : reasonOf(error, ERROR_TEXT),
  })
