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
   * Opens a second channel, for long answers. A thread of its own receives them, since each of their many parts would
   * interrupt the page. It may end before the page does, and what was on its way is lost then.
   */
  receiveInThread(onMessage: (message: string | Uint8Array) => void, onChange: (isOpen: boolean) => void): void;
  /** Asks the main process and waits for the answer: for what must be known before the page starts. */
  ask(question: string): string;
  /** The path of a dropped or chosen file, "" when it has none. */
  pathOf(file: unknown): Promise<string>;
}
