import { useActions } from '@/ui/useActions'
import { useEnergyStore } from './useEnergyStore'

/**
 * Functions that delete a source or schedule without asking first, and show the result in a toast.
 */
export function useDeletions() {
  const energy = useEnergyStore()
  const { run } = useActions('toast')
  return {
    deleteSource: (id: string) =>
      run(() => energy.deleteSource(id), {
        done: 'Source deleted',
        failed: 'Failed to delete source',
      }),
    deleteSchedule: (id: string) =>
      run(() => energy.deleteSchedule(id), {
        done: 'Schedule deleted',
        failed: 'Failed to delete schedule',
      }),
  }
}
