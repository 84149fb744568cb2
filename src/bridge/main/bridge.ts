import type { ProgramWindow } from '../../platform/types.ts';
import type { Answer, Arguments, EventName, NoticeName, RequestName } from '../contract.ts';

/** Who sent a request: always the main frame of this window, and always one that the contract admits. */
export interface RequestSource {
  window: ProgramWindow;
}

/** What a page sends is anything until the handler has tested it. */
type Untested<T extends unknown[]> = { [I in keyof T]: unknown };

/** The main process's end of the bridge. */
export interface Bridge {
  /** Answers a request. The sender was tested by the contract; the arguments were not. */
  handle<K extends RequestName>(
    name: K,
    handler: (source: RequestSource, ...args: Untested<Arguments<K>>) => Answer<K> | Promise<Answer<K>>,
  ): void;
  /** Takes a one-way notice. */
  hear<K extends NoticeName>(name: K, listener: (source: RequestSource, ...args: Untested<Arguments<K>>) => void): void;
  /** Sends an event to one window, once its page has loaded. */
  send<K extends EventName>(window: ProgramWindow, name: K, ...values: Arguments<K>): void;
  /** Sends an event to every own window and the start window. */
  broadcast<K extends EventName>(name: K, ...values: Arguments<K>): void;
}
