/** The package comes without types; this is what the global key uses of it. */
declare module 'x11' {
  // The error comes first, and the result is read back by the package: `true` marks the error as
  // dealt with.
  type Done<T> = (error: Error | null | undefined, value: T) => unknown;

  export interface XTest {
    KeyPress: number;
    KeyRelease: number;
    FakeInput(type: number, keycode: number, time: number, window: number, x: number, y: number): void;
  }

  export interface Client {
    /**
     * Lets the process end although the connection is still open.
     */
    stream: { unref(): void };
    on(event: 'event', listener: (event: { name: string; keycode: number }) => void): void;
    on(event: 'error', listener: (error: Error) => void): void;
    require(extension: 'xtest', done: Done<XTest>): void;
    /**
     * One row of symbols for each key code: row i belongs to code `first` + i.
     */
    GetKeyboardMapping(first: number, count: number, done: Done<number[][]>): void;
    /**
     * One bit for each key code, lowest bit first: code 55 is bit 7 of byte 6.
     */
    QueryKeymap(done: Done<Uint8Array>): void;
    GrabKey(
      window: number,
      ownerEvents: number,
      modifiers: number,
      keycode: number,
      pointerMode: number,
      keyboardMode: number,
      done: Done<void>,
    ): void;
    UngrabKey(window: number, keycode: number, modifiers: number): void;
  }

  export interface Display {
    client: Client;
    screen: { root: number }[];
    min_keycode: number;
    max_keycode: number;
  }

  const x11: { createClient(options: { display?: string }, done: Done<Display>): Client };
  export default x11;
}
