/** Typed events: `Events` maps each name to the values that its listeners get. */
export interface Emitter<Events extends Record<keyof Events, unknown[]>> {
  /** Gives the function that stops listening. */
  on<K extends keyof Events>(name: K, listener: (...values: Events[K]) => void): () => void;
  emit<K extends keyof Events>(name: K, ...values: Events[K]): void;
}

export function createEmitter<Events extends Record<keyof Events, unknown[]>>(): Emitter<Events> {
  type Listener = (...values: never) => void;
  // Lists are replaced, so a listener may add or remove listeners while an event is delivered.
  const listeners = new Map<keyof Events, readonly Listener[]>();
  return {
    on(name, listener) {
      listeners.set(name, [...(listeners.get(name) ?? []), listener]);
      return () => listeners.set(name, listeners.get(name)?.filter((other) => other !== listener) ?? []);
    },
    emit(name, ...values) {
      for (const listener of listeners.get(name) ?? []) listener(...(values as never));
    },
  };
}
