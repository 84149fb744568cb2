/** What comes first in a file is enough for most questions, and a multi-frame file may be hundreds of megabytes long. */
import { closeSync, fstatSync, openSync, readSync } from 'node:fs';

const LENGTHS = [32 * 1024, 256 * 1024];

export interface FilePiece {
  bytes: Uint8Array;
  /** How much of the file comes after them. */
  rest: number;
  /** When the file was written, in ms since 1970. */
  written: number;
}

/** Ever longer beginnings of a file, at last the whole of it; nobody needs to take them all. Waits for the disc. */
export function* filePieces(file: string): Generator<FilePiece, undefined> {
  const descriptor = openSync(file, 'r');
  try {
    const { size, mtimeMs: written } = fstatSync(descriptor);
    for (const length of [...LENGTHS.filter((length) => length < size), size]) {
      const bytes = new Uint8Array(length);
      readSync(descriptor, bytes, 0, length, 0);
      yield { bytes, rest: size - length, written };
    }
  } finally {
    closeSync(descriptor);
  }
}
