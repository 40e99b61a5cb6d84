/**
 * Keeps a list of handlers per event; `emit` calls them synchronously, in the order in which they
 * were added.
 */
export class Emitter<Events extends object> {
  private handlers = new Map<keyof Events, ((value: never) => void)[]>()

  on<K extends keyof Events>(event: K, handler: (value: Events[K]) => void): void {
    this.handlers.set(event, [...(this.handlers.get(event) ?? []), handler])
  }

  off<K extends keyof Events>(event: K, handler: (value: Events[K]) => void): void {
    const handlers = this.handlers.get(event) ?? []
    // -1 if the handler isn't registered, so nothing is removed. A handler that was added twice
    // loses only its first entry.
    const first = handlers.indexOf(handler)
    this.handlers.set(
      event,
      handlers.filter((_, index) => index !== first),
    )
  }

  emit<K extends keyof Events>(
    event: K,
    ...[value]: Events[K] extends void ? [] : [value: Events[K]]
  ): void {
    // `on` and `off` store a new array, so a handler that calls them doesn't disturb this loop.
    for (const handler of this.handlers.get(event) ?? []) handler(value as never)
  }

  removeAllListeners(): void {
    this.handlers.clear()
  }
}
