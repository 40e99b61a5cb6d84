import { noticeDialog } from '@/ui/confirmDialog'

/** Answers whether the hub did it. A refusal is told so that nobody misses it. */
export async function attempted(request: () => Promise<unknown>, fallback: string) {
  try {
    await request()
    return true
  } catch (error) {
    void noticeDialog((error as Error).message || fallback)
    return false
  }
}
