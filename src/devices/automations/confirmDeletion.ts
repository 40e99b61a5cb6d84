/*
 * Asks the user to confirm a deletion that can be recognised by name.
 */
import { confirmDialog } from '@/ui/confirmDialog'

export const confirmDeletion = ({ name }: { name: string }) =>
  confirmDialog({
    title: `Are you sure you want to delete "${name}"?`,
    confirmLabel: 'Delete',
    danger: true,
  })
