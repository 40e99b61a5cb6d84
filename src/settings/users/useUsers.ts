/*
 * Loads the hub's users into a record that starts as an empty list and gives an error text if
 * loading fails.
 */
import { parseRecords } from '@/core/parseRecords'
import { apiJson } from '@/core/transport'
import { useHubRecord } from '@/core/useHubRecord'
import { reasonOf } from '@/ui/useActions'
import { userDefaults, type HubUser } from './types'

export const useUsers = () =>
  useHubRecord<HubUser[]>({
    initial: [],
    shallow: true,
    load: async () => parseRecords<HubUser>(await apiJson('/users'), 'id', userDefaults),
    errorText: (error) => reasonOf(error, 'Failed to load users'),
  })
