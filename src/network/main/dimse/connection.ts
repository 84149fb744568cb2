import type { Socket } from 'node:net';
import { DimseError } from './errors.ts';
import { ABORT, PDU, PDU_HEAD, shiftBytes } from './pdu.ts';

/** Far above what we announce, since some senders overstep that; a longer unit is garbage or an attack. */
const LONGEST_PDU = 4 * 2 ** 20;
/** With more than this unread the socket is paused, and TCP holds the sender back. */
const READ_AHEAD = 2 * 2 ** 20;
/** The peer gets this long to read our last words and hang up. */
const LINGER_MS = 5000;

/** A TCP connection as a sequence of PDUs. Whoever reads sets the pace. */
export class Connection {
  private chunks: Buffer[] = [];
  private unread = 0;
  private failure: Error | null = null;
  private wake: (() => void) | null = null;
  /** Since when the peer holds back a PDU; never while it waits for us. */
  silentSince = performance.now();

  /** `ended` hears once that nothing more will be read. */
  constructor(
    private readonly socket: Socket,
    private readonly ended = () => {},
  ) {
    socket.setNoDelay(true);
    socket.on('data', (chunk) => {
      if (this.failure) return;
      this.chunks.push(chunk);
      this.unread += chunk.length;
      if (this.unread > READ_AHEAD) socket.pause();
      this.wake?.();
    });
    socket.on('connect', () => this.wake?.());
    socket.on('drain', () => this.wake?.());
    socket.on('error', (error) => this.fail(error));
    socket.on('close', () => this.fail(new DimseError('closed')));
  }

  connected(limitMs: number): Promise<void> {
    return this.until(() => !this.socket.connecting && !this.socket.destroyed, performance.now() + limitMs);
  }

  /** The next PDU, its body in the pieces that it came in. An A-ABORT fails the call. */
  async read(limitMs: number): Promise<{ type: number; body: Buffer[] }> {
    const deadline = performance.now() + limitMs;
    this.silentSince = performance.now();
    const head = Buffer.concat(await this.take(PDU_HEAD, deadline));
    const [type, length] = [head[0]!, head.readUInt32BE(2)];
    if (type < PDU.associateRequest || type > PDU.abort) throw new DimseError('protocol', 'Unknown PDU type');
    if (length > LONGEST_PDU) throw new DimseError('protocol', 'The PDU is too long');
    if (type === PDU.abort) throw new DimseError('aborted');
    const body = await this.take(length, deadline);
    this.silentSince = Number.POSITIVE_INFINITY;
    return { type, body };
  }

  /** Settles when the socket takes more. */
  async write(parts: readonly Buffer[], limitMs: number): Promise<void> {
    if (this.failure) throw this.failure;
    this.socket.cork();
    for (const part of parts) this.socket.write(part);
    this.socket.uncork();
    await this.until(() => !this.socket.writableNeedDrain, performance.now() + limitMs);
  }

  /** Whatever the peer still sends is dropped unread. */
  close(lastWords?: Buffer): void {
    const { socket } = this;
    this.fail(new DimseError('closed'));
    this.chunks = [];
    this.unread = 0;
    if (socket.connecting) socket.destroy();
    if (!socket.writable) return;
    if (lastWords) socket.write(lastWords);
    socket.end().resume();
    const linger = setTimeout(() => socket.destroy(), LINGER_MS).unref();
    socket.once('close', () => clearTimeout(linger));
  }

  abort(): void {
    this.close(ABORT);
  }

  private fail(error: Error): void {
    if (!this.failure) this.ended();
    this.failure ??= error;
    this.wake?.();
  }

  private async until(isReady: () => boolean, deadline: number): Promise<void> {
    while (!isReady()) {
      if (this.failure) throw this.failure;
      if (performance.now() >= deadline) throw new DimseError('timeout');
      let timer: NodeJS.Timeout | undefined;
      await new Promise<void>((resolve) => {
        this.wake = resolve;
        timer = setTimeout(resolve, deadline - performance.now());
      });
      clearTimeout(timer);
    }
  }

  private async take(length: number, deadline: number): Promise<Buffer[]> {
    const isThere = () => {
      if (this.unread < length) this.socket.resume();
      return this.unread >= length;
    };
    if (!isThere()) await this.until(isThere, deadline);
    this.unread -= length;
    return shiftBytes(this.chunks, length);
  }
}
