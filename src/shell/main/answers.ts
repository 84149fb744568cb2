/** What servers answer is taken within limits of size and time, whoever may have answered in their place. */
import { createWriteStream } from 'node:fs';
import { mkdir } from 'node:fs/promises';
import { dirname } from 'node:path';
import { pipeline } from 'node:stream/promises';
import type { ReadableStream } from 'node:stream/web';

/** A transfer that brings nothing for so long is given up. */
const STALL_MS = 60_000;
/** One that only trickles, too. */
const LONGEST_MS = 6 * 3_600_000;
/** For a file whose size nobody has published. */
const LARGEST_FILE = 8 * 1024 ** 3;

/** The server itself said nothing. */
export class NoAnswer extends Error {
  readonly code = 'ERR_NO_ANSWER';
}

/** A page for people comes from a clinic's proxy or a hotel's login, never from a service of the program's. */
export function refusePage(reply: Response): Response {
  if (!reply.headers.get('content-type')?.startsWith('text/html')) return reply;
  void reply.body?.cancel();
  throw new NoAnswer('a page came in place of the answer');
}

export class TooLong extends Error {}

/** Fails beyond `longest` bytes. They count unpacked: a short answer may be packed from a thousand times its length. */
export async function answerText(reply: Response, longest: number): Promise<string> {
  const parts: Uint8Array[] = [];
  let length = 0;
  for await (const part of reply.body ?? []) {
    length += part.length;
    if (length > longest) throw new TooLong('the answer is too long');
    parts.push(part);
  }
  return Buffer.concat(parts).toString();
}

export interface Receiving {
  /** In bytes. */
  largest?: number;
  stallMs?: number;
  signal?: AbortSignal;
  /** Hears every part that came, and how many bytes the server has announced; 0 when it did not. */
  onPart(part: Uint8Array, announced: number): void;
}

/** Downloads into a file. After a failure the caller removes it. */
export async function receiveFile(address: string, path: string, receiving: Receiving): Promise<void> {
  const { largest = LARGEST_FILE, stallMs = STALL_MS, signal, onPart } = receiving;
  const stalled = new AbortController();
  const watch = setTimeout(() => stalled.abort(new Error('download stalled')), stallMs);
  const limits = [stalled.signal, AbortSignal.timeout(LONGEST_MS), ...(signal ? [signal] : [])];
  try {
    const reply = refusePage(await fetch(address, { signal: AbortSignal.any(limits) }));
    if (!reply.ok || !reply.body) throw new Error(`HTTP ${reply.status}`);
    const announced = Number(reply.headers.get('content-length')) || 0;
    let done = 0;
    async function* count(parts: AsyncIterable<Uint8Array>) {
      for await (const part of parts) {
        watch.refresh();
        done += part.length;
        if (done > largest) throw new Error('bad archive size');
        onPart(part, announced);
        yield part;
      }
    }
    await mkdir(dirname(path), { recursive: true });
    await pipeline(reply.body as ReadableStream<Uint8Array>, count, createWriteStream(path));
  } finally {
    clearTimeout(watch);
  }
}
