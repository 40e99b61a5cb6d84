import { watch, type WatchSource } from 'vue'
import { isTalking } from '@/calls/floor'

/**
 * Nobody talks against what plays on the same device: it goes on without its sound, and has it back
 * after the talk, unless it had none before.
 */
export function hushInTalks(player: WatchSource<HTMLMediaElement | null>) {
  watch([isTalking, player] as const, ([talking, element], _before, onCleanup) => {
    if (!talking || !element || element.muted) return
    element.muted = true
    onCleanup(() => (element.muted = false))
  })
}
