import { watch, type WatchSource } from 'vue'
import { isTalking } from '@/calls/talks'

/**
 * Mutes a player while the user talks to someone through this device. The player keeps running, and
 * gets its sound back after the talk, unless it was muted before.
 */
export function muteDuringTalks(player: WatchSource<HTMLMediaElement | null>) {
  watch([isTalking, player] as const, ([talking, element], _before, onCleanup) => {
    if (!talking || !element || element.muted) return
    element.muted = true
    onCleanup(() => (element.muted = false))
  })
}
