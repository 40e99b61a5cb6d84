import { apiPath } from '@/core/apiPath'
import { apiSend } from '@/core/transport'

/** Raises why the hub did not do all of the scene: that can also stand in a good answer. */
export async function runScene(id: string): Promise<void> {
  const answer = await apiSend<{ success?: boolean; error?: string } | null>(
    'POST',
    apiPath`/scenes/${id}/execute`,
  )
  if (answer?.success === false) {
    throw new Error(answer.error || 'Not every action of the scene succeeded')
  }
}
