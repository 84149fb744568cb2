/**
 * What the platform hands to the bridge's page script. The script is the body of a function with one
 * argument, `link`, so neither the link nor the window's secret is ever reachable from the page.
 */
export interface PageLink {
  /** Opens the window's channel to the main process; text and binary messages keep their order. */
  connect(): {
    send(message: string | Uint8Array): void;
    onMessage(listener: (message: string | Uint8Array) => void): void;
  };
  /**
   * Opens a second channel, for requests with long answers. A thread of its own receives them, since each of their many
   * parts would interrupt the page. `onChange` gets its `send` once it is open, and null when it ends, which may be
   * before the page does.
   */
  connectThread(
    onMessage: (message: string | Uint8Array) => void,
    onChange: (send: ((message: string | Uint8Array) => void) | null) => void,
  ): void;
  /** Asks the main process and waits for the answer: for what must be known before the page starts. */
  ask(question: string): string;
  /** The path of a dropped or chosen file, "" when it has none. */
  pathOf(file: unknown): Promise<string>;
}
