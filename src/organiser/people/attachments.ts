/*
 * Asks the hub for the addresses of files in messages, and uploads new files. The watcher picks
 * the messages that have a file and haven't been requested yet, and `requestLink` puts the answers
 * into the reactive map that the caller already holds, so links appear one by one.
 */
import { reactive, watch } from 'vue'
import { apiPath } from '@/core/apiPath'
import { eachLimited } from '@/core/async'
import { hubFileUrl } from '@/core/hubFileUrl'
import { apiJson } from '@/core/transport'
import type { ChatMessage } from './types'

export const hasFile = ({ type, metadata, deletedAt }: ChatMessage): boolean =>
  type !== 'text' && Boolean(metadata?.storageKey) && !deletedAt

/**
 * Returns the addresses of the messages' files, by the message's id. Each address is requested only
 * once. After a failure it is requested again when the messages change.
 */
export function useAttachmentLinks(messages: () => ChatMessage[]): Map<string, string> {
  const links = reactive(new Map<string, string>())
  const requestedIds = new Set<string>()

  async function requestLink({ id }: ChatMessage) {
    try {
      const answer = await apiJson<{ url?: string } | null>(apiPath`/people/attachments/${id}`)
      const address = hubFileUrl(answer?.url)
      // An answer without a usable address leaves the id in `requestedIds`, so it isn't asked for
      // again.
      if (address) links.set(id, address.href)
    } catch (error) {
      console.error('[People] Failed to fetch attachment URL for', id, error)
      requestedIds.delete(id)
    }
  }

  watch(
    messages,
    (list) => {
      const newMessages = list.filter(
        (message) => hasFile(message) && !requestedIds.has(message.id),
      )
      // Marked before the requests start, so that a list that changes meanwhile doesn't request
      // the same id twice.
      newMessages.forEach(({ id }) => requestedIds.add(id))
      void eachLimited(newMessages, 4, requestLink)
    },
    { immediate: true },
  )
  return links
}

export async function sendFile(conversationId: string, file: File, caption: string): Promise<void> {
  const form = new FormData()
  form.set('file', file)
  if (caption) form.set('content', caption)
  await apiJson(apiPath`/people/conversations/${conversationId}/attachments`, {
    method: 'POST',
    body: form,
  })
}
