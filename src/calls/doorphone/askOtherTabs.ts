import { onScopeDispose } from 'vue'

const CHANNEL_NAME = 'yavo-door-call'
/** Another tab responds within a few milliseconds, unless the device is very busy. */
const REPLY_MS = 500

/**
 * Lets the browser's tabs ask each other whether one of them is in a call. `isInCall` returns the
 * answer of this tab. The returned function resolves to true if another tab is in the call.
 */
export function askOtherTabs(isInCall: (callId: string) => boolean) {
  const channel = new BroadcastChannel(CHANNEL_NAME)
  const replies = new Set<string>()
  channel.onmessage = ({ data }: MessageEvent<{ question?: string; reply?: string }>) => {
    if (data.reply) replies.add(data.reply)
    else if (data.question && isInCall(data.question)) channel.postMessage({ reply: data.question })
  }
  onScopeDispose(() => channel.close())

  return async (callId: string): Promise<boolean> => {
    replies.delete(callId)
    channel.postMessage({ question: callId })
    await new Promise((resolve) => setTimeout(resolve, REPLY_MS))
    return replies.has(callId)
  }
}
