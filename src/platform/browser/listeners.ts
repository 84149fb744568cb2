/** Listeners by event name. */
export class Listeners<Events extends { [K in keyof Events]: unknown[] }> {
  #lists: { [K in keyof Events]?: Set<(...values: Events[K]) => void> } = {};

  /**
   * The same function added twice to one event is kept once, and a single call of the returned
   * function removes it.
   */
  on<K extends keyof Events>(event: K, listener: (...values: Events[K]) => void): () => void {
    const list = this.#lists[event] ?? new Set<(...values: Events[K]) => void>();
    this.#lists[event] = list;
    list.add(listener);
    return () => list.delete(listener);
  }

  emit<K extends keyof Events>(event: K, ...values: Events[K]): void {
    // Goes through a copy, so a listener that adds or removes others doesn't change the current
    // round.
    for (const listener of [...(this.#lists[event] ?? [])]) listener(...values);
  }
}
