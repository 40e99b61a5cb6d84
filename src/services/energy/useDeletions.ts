import { useAttempts } from '@/shell/useAttempts'
import { useEnergyStore } from './useEnergyStore'

/** Removes a source or a schedule at once; a toast tells how it went. */
export function useDeletions() {
  const energy = useEnergyStore()
  const { attempt } = useAttempts()
  return {
    deleteSource: (id: string) =>
      attempt(() => energy.deleteSource(id), {
        done: 'Source deleted',
        failed: 'Failed to delete source',
      }),
    deleteSchedule: (id: string) =>
      attempt(() => energy.deleteSchedule(id), {
        done: 'Schedule deleted',
        failed: 'Failed to delete schedule',
      }),
  }
}
