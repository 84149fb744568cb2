/*
 * Carries the commands and events of the browser and its pages over one pair of streams. A session
 * only adds its id to a command; the connection numbers it and keeps its promise in #waiting until
 * a message with the same number settles it. Messages without a number are events, handed to the
 * listeners of the session that they name. A session must first be made by session(), since
 * commands for an unknown id are rejected and its events are dropped.
 */
import type { Readable, Writable } from 'node:stream';
import type { ProtocolMapping } from 'devtools-protocol/types/protocol-mapping.js';

type Commands = ProtocolMapping.Commands;
type Events = ProtocolMapping.Events;
type Listener = (...values: never[]) => void;

interface Message {
  id?: number;
  sessionId?: string;
  method?: string;
  params?: unknown;
  result?: unknown;
  error?: { message: string };
}

/** The devtools of the browser or of one page. */
export interface Devtools {
  send<K extends keyof Commands>(command: K, ...params: Commands[K]['paramsType']): Promise<Commands[K]['returnType']>;
  on<K extends keyof Events>(event: K, listener: (...values: Events[K]) => void): void;
}

class Session implements Devtools {
  readonly #listeners = new Map<string, Listener[]>();

  constructor(
    readonly connection: DevtoolsConnection,
    readonly id?: string,
  ) {}

  send<K extends keyof Commands>(command: K, ...params: Commands[K]['paramsType']): Promise<Commands[K]['returnType']> {
    return this.connection.send(command, params[0], this.id) as Promise<Commands[K]['returnType']>;
  }

  on<K extends keyof Events>(event: K, listener: (...values: Events[K]) => void): void {
    // Stores a new array instead of pushing, so a listener that is added while hear() runs does
    // not join that round.
    this.#listeners.set(event, [...(this.#listeners.get(event) ?? []), listener as unknown as Listener]);
  }

  hear(event: string, params: unknown): void {
    for (const listener of this.#listeners.get(event) ?? []) listener(...([params] as never[]));
  }
}

/**
 * The browser's devtools over its pipe: JSON messages, each ended by a zero byte. This is the start-up path, so it
 * is kept slim: a library for it takes longer to load than the browser to open its window.
 */
export class DevtoolsConnection {
  readonly browser: Devtools;
  /**
   * The key undefined stands for the browser itself, whose messages carry no sessionId.
   */
  readonly #sessions = new Map<string | undefined, Session>();
  readonly #waiting = new Map<
    number,
    { sessionId?: string; command: string; resolve(result: unknown): void; reject(error: Error): void }
  >();
  #lastId = 0;
  /**
   * Pieces of a message whose zero byte has not come yet, in order of arrival.
   */
  #parts: Buffer[] = [];
  #closed = false;

  constructor(
    readonly output: Writable,
    input: Readable,
  ) {
    const browser = new Session(this);
    this.#sessions.set(undefined, browser);
    this.browser = browser;
    input.on('data', (data: Buffer) => this.#read(data));
    for (const stream of [input, output]) {
      stream.on('error', () => this.close());
      stream.on('close', () => this.close());
    }
  }

  session(id: string): Devtools {
    const session = this.#sessions.get(id) ?? new Session(this, id);
    this.#sessions.set(id, session);
    return session;
  }

  /** Forgets a page that is gone; nothing answers for it any more. */
  drop(id: string): void {
    this.#sessions.delete(id);
    this.#giveUp((sessionId) => sessionId === id);
  }

  send(command: string, params: unknown, sessionId: string | undefined): Promise<unknown> {
    // After close() or drop() no answer can settle a promise, so the command fails at once instead
    // of waiting forever.
    if (this.#closed || !this.#sessions.has(sessionId))
      return Promise.reject(new DevtoolsGone(`${command}: the page is gone`));
    const id = ++this.#lastId;
    this.output.write(`${JSON.stringify({ id, method: command, params, sessionId })}\0`);
    return new Promise((resolve, reject) => {
      this.#waiting.set(id, { ...(sessionId && { sessionId }), command, resolve, reject });
    });
  }

  close(): void {
    // Both streams may report an error and a close, so this can run several times; later runs find
    // nothing left to reject.
    this.#closed = true;
    this.#giveUp(() => true);
  }

  #giveUp(concerned: (sessionId: string | undefined) => boolean): void {
    for (const [id, { sessionId, command, reject }] of this.#waiting) {
      if (!concerned(sessionId)) continue;
      // A Map allows the entry being visited to be removed during the loop.
      this.#waiting.delete(id);
      reject(new DevtoolsGone(`${command}: the page is gone`));
    }
  }

  #read(data: Buffer): void {
    let start = 0;
    // A chunk may end anywhere: "A\0B" yields the message "A" and keeps "B" for the next chunk.
    // Bytes are joined before they are decoded, so a character split between two chunks stays
    // whole.
    for (let end = data.indexOf(0); end >= 0; end = data.indexOf(0, start)) {
      const text = Buffer.concat([...this.#parts, data.subarray(start, end)]).toString();
      this.#parts = [];
      start = end + 1;
      this.#receive(JSON.parse(text));
    }
    if (start < data.length) this.#parts.push(data.subarray(start));
  }

  #receive({ id, sessionId, method, params, result, error }: Message): void {
    if (id === undefined) {
      this.#sessions.get(sessionId)?.hear(method!, params);
      return;
    }
    // An answer that arrives after its page was dropped finds no entry and is ignored.
    const waiting = this.#waiting.get(id);
    this.#waiting.delete(id);
    if (error) waiting?.reject(new Error(`${waiting.command}: ${error.message}`));
    else waiting?.resolve(result);
  }
}

/** The page or the browser ended before it answered: for most commands as good as done. */
export class DevtoolsGone extends Error {}
