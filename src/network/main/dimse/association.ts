import { COMMAND, type Command, decodeCommand, encodeCommand, isPending, NO_DATA_SET, RESPONSE } from './command.ts';
import type { Connection } from './connection.ts';
import { DimseError } from './errors.ts';
import {
  decodeFragments,
  encodeFragment,
  FRAGMENT_HEAD,
  type Fragment,
  PDU,
  RELEASE_REQUEST,
  RELEASE_RESPONSE,
} from './pdu.ts';

/** Real commands have a few hundred bytes. */
const LONGEST_COMMAND = 64 * 1024;
/** A response may list the UID of every image that failed. */
const LONGEST_IDENTIFIER = 8 * 2 ** 20;
/** Twice what uncompressed pixel data can hold. */
const LONGEST_DATA_SET = 8 * 2 ** 30;
const MEDIUM_PRIORITY = 0;

/** A presentation context that was accepted. */
export interface Context {
  id: number;
  abstractSyntax: string;
  transferSyntax: string;
}

/** The data set of a message, read while it arrives. */
export interface IncomingData {
  /** Null after the last piece, and at once for a message without a data set. */
  next(): Promise<Buffer | null>;
}

export interface Message {
  context: Context;
  command: Command;
  data: IncomingData;
}

type OutgoingData = Iterable<Buffer> | AsyncIterable<Buffer>;

/** What a request hears until its final response. */
export interface Listeners {
  /** Every response, the final one included. `identifier` is empty without a data set. */
  response?(command: Command, identifier: Buffer): void | Promise<void>;
  /** A request of the peer in between, such as an image of a C-GET; gives the status to answer with. */
  request?(message: Message): Promise<number>;
}

/** All that is left of a data set that is known to be small. */
export async function readWhole(data: IncomingData, limit = LONGEST_IDENTIFIER): Promise<Buffer> {
  const parts: Buffer[] = [];
  let length = 0;
  for (let part = await data.next(); part; part = await data.next()) {
    length += part.length;
    if (length > limit) throw new DimseError('protocol', 'The message is too long');
    if (part.length) parts.push(part);
  }
  return Buffer.concat(parts);
}

async function skip(data: IncomingData): Promise<void> {
  while (await data.next());
}

const NO_DATA: IncomingData = { next: async () => null };

/** DIMSE messages over an established association, one operation at a time, for either end. */
export class Association {
  private fragments: Fragment[] = [];
  private incoming = NO_DATA;
  private lastMessageId = 0;

  constructor(
    private readonly connection: Connection,
    readonly contexts: readonly Context[],
    private readonly maxPdu: number,
    private readonly pduTimeoutMs: number,
  ) {}

  contextFor(abstractSyntax: string, transferSyntax?: string): Context | undefined {
    return this.contexts.find(
      (context) =>
        context.abstractSyntax === abstractSyntax && (!transferSyntax || context.transferSyntax === transferSyntax),
    );
  }

  /** The next message; null when the peer has released the association. */
  async receive(): Promise<Message | null> {
    await skip(this.incoming);
    if (!(await this.moreFragments())) {
      this.connection.close(RELEASE_RESPONSE);
      return null;
    }
    const context = this.contexts.find(({ id }) => id === this.fragments[0]!.contextId);
    if (!context) throw new DimseError('protocol', 'A message in a context that was not accepted');
    const command = decodeCommand(await readWhole(this.piecesOf(context, true), LONGEST_COMMAND));
    const hasData = (command.dataSetType ?? NO_DATA_SET) !== NO_DATA_SET;
    this.incoming = hasData ? this.piecesOf(context, false) : NO_DATA;
    return { context, command, data: this.incoming };
  }

  /** Answers a request once all of it has arrived. */
  async respond(to: Message, response: Omit<Command, 'field'>, data?: OutgoingData): Promise<void> {
    await skip(to.data);
    const { field, messageId, sopClass, sopInstance } = to.command;
    const command = { field: field | RESPONSE, respondingTo: messageId, sopClass, sopInstance, ...response };
    await this.send(to.context, command, data);
  }

  /** Sends a request and gives its final response. */
  async request(context: Context, request: Command, data?: OutgoingData, listeners: Listeners = {}): Promise<Command> {
    this.lastMessageId = (this.lastMessageId % 0xffff) + 1;
    const priority = request.field === COMMAND.echo ? undefined : MEDIUM_PRIORITY;
    const head = { sopClass: context.abstractSyntax, messageId: this.lastMessageId, priority };
    await this.send(context, { ...head, ...request }, data);
    for (;;) {
      const message = await this.receive();
      if (!message) throw new DimseError('closed');
      const { command } = message;
      if (command.field === (request.field | RESPONSE) && command.status !== undefined) {
        const identifier = await readWhole(message.data);
        await listeners.response?.(command, identifier);
        if (!isPending(command.status)) return command;
      } else if (listeners.request && !(command.field & RESPONSE)) {
        await this.respond(message, { status: await listeners.request(message) });
      } else throw new DimseError('protocol', 'A message that answers nothing');
    }
  }

  /** Never fails: the work is done, whether or not the peer confirms. */
  async release(limitMs: number): Promise<void> {
    try {
      await this.connection.write([RELEASE_REQUEST], limitMs);
      await this.connection.read(limitMs);
      this.connection.close();
    } catch {
      this.abort();
    }
  }

  abort(): void {
    this.connection.abort();
  }

  /** False when the peer asks for the release instead. */
  private async moreFragments(): Promise<boolean> {
    while (!this.fragments.length) {
      const { type, body } = await this.connection.read(this.pduTimeoutMs);
      if (type === PDU.releaseRequest) return false;
      if (type !== PDU.data) throw new DimseError('protocol', 'Unexpected PDU');
      this.fragments = decodeFragments(body);
    }
    return true;
  }

  private piecesOf(context: Context, ofCommand: boolean): IncomingData {
    let ended = false;
    let length = 0;
    return {
      next: async () => {
        if (ended) return null;
        if (!(await this.moreFragments())) throw new DimseError('protocol', 'Released in the middle of a message');
        const { contextId, isCommand, isLast, bytes } = this.fragments.shift()!;
        if (contextId !== context.id || isCommand !== ofCommand) throw new DimseError('protocol', 'Mixed messages');
        length += bytes.length;
        if (length > LONGEST_DATA_SET) throw new DimseError('protocol', 'The message is too long');
        ended = isLast;
        return bytes;
      },
    };
  }

  private async send(context: Context, command: Command, data?: OutgoingData): Promise<void> {
    await this.sendPieces(context, true, [encodeCommand({ ...command, dataSetType: data ? 0 : NO_DATA_SET })]);
    if (data) await this.sendPieces(context, false, data);
  }

  private async sendPieces({ id }: Context, isCommand: boolean, pieces: OutgoingData): Promise<void> {
    // Fragments have an even length.
    const size = (this.maxPdu - FRAGMENT_HEAD) & ~1;
    const write = (piece: Buffer, isFinal: boolean) => {
      const parts: Buffer[] = [];
      for (let at = 0; at === 0 || at < piece.length; at += size) {
        const isLast = isFinal && at + size >= piece.length;
        parts.push(...encodeFragment({ contextId: id, isCommand, isLast, bytes: piece.subarray(at, at + size) }));
      }
      return this.connection.write(parts, this.pduTimeoutMs);
    };
    // Only the next piece tells whether this one is the last.
    let held: Buffer | undefined;
    for await (const piece of pieces) {
      if (held) await write(held, false);
      held = piece;
    }
    const last = held ?? Buffer.alloc(0);
    // A deflated data set may be odd, and so is a file with a byte after its end: peers abort what isn't filled up.
    await write(last.length % 2 ? Buffer.concat([last, Buffer.alloc(1)]) : last, true);
  }
}
