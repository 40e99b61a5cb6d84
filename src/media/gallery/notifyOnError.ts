import { noticeDialog } from '@/ui/confirmDialog'

/**
 * Returns true if the request succeeded. A failure is shown in a dialog, so that the user can't
 * miss it.
 */
export async function notifyOnError(request: () => Promise<unknown>, fallback: string) {
  try {
    await request()
    return true
  } catch (error) {
    void noticeDialog((error as Error).message || fallback)
    return false
  }
}
