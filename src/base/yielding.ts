/** Long work between frames. Runs in pages, workers and Node.js alike. */

/** What the message ports of browsers and of Node.js have in common. */
interface Channel {
  port1: { onmessage: (() => void) | null; close(): void };
  port2: { postMessage(value: null): void };
}

/** Lets input and drawing have their turn. A timer would wait 4 ms each time, and a second in a hidden window. */
export function yieldToPage(): Promise<void> {
  return new Promise((resolve) => {
    const { port1, port2 } = new MessageChannel() as unknown as Channel;
    port1.onmessage = () => {
      port1.close();
      resolve();
    };
    port2.postMessage(null);
  });
}

/** Work that can stop at each `yield`, for whoever needs its result at once and for whoever has to let others in between. */
export type Steps<T> = Generator<void, T>;

export function inOneGo<T>(work: Steps<T>): T {
  for (;;) {
    const { done, value } = work.next();
    if (done) return value;
  }
}

export async function inSlices<T>(work: Steps<T>): Promise<T> {
  const pause = timeSlicer();
  for (;;) {
    const { done, value } = work.next();
    if (done) return value;
    await pause();
  }
}

/** Gives what a long loop awaits in every round: it yields only once `budgetMs` of work have gone by. */
export function timeSlicer(budgetMs = 12): () => Promise<void> | undefined {
  let since = performance.now();
  return () =>
    performance.now() - since < budgetMs
      ? undefined
      : yieldToPage().then(() => {
          since = performance.now();
        });
}
