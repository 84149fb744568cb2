import { type FileHandle, open, rename, rm } from 'node:fs/promises';
import { dirname, join } from 'node:path';
import { onceFree } from '../../../../shell/main/files/busyFiles.ts';
import { COUNT_OFFSET, HEADER_BYTES, HEADER_START, MAX_TRIANGLES, TRIANGLE_BYTES } from '../format.ts';

/** An STL that grows in a hidden file beside its target, which is touched only once the surface is complete. */
export class StlFile {
  private written = 0;
  /** Known from the header on. */
  private expected: number | null = null;

  private constructor(
    private readonly handle: FileHandle,
    private readonly temporary: string,
    private readonly target: string,
  ) {}

  static async create(target: string, token: string): Promise<StlFile> {
    const temporary = join(dirname(target), `.quillora-stl-${token}.tmp`);
    return new StlFile(await open(temporary, 'wx', 0o600), temporary, target);
  }

  /** The header first, then whole triangles up to the count that it names. */
  async append(block: Uint8Array): Promise<void> {
    if (this.expected === null) this.expected = HEADER_BYTES + TRIANGLE_BYTES * triangleCount(block);
    else if (block.length % TRIANGLE_BYTES) throw new Error('A block holds a part of a triangle');
    if (this.written + block.length > this.expected) throw new Error('More triangles than the header names');
    await this.handle.appendFile(block);
    this.written += block.length;
  }

  async close(): Promise<void> {
    if (this.written !== this.expected) throw new Error('Fewer triangles than the header names');
    await this.handle.sync();
    await this.handle.close();
  }

  replaceTarget(): Promise<void> {
    return onceFree(() => rename(this.temporary, this.target));
  }

  /** Never fails: it cleans up after failures. */
  async discard(): Promise<void> {
    await this.handle.close().catch(console.warn);
    await rm(this.temporary, { force: true }).catch(console.warn);
  }
}

function triangleCount(block: Uint8Array): number {
  const header = Buffer.from(block);
  const isOurs = header.length === HEADER_BYTES && header.toString('latin1').startsWith(HEADER_START);
  const count = isOurs ? header.readUInt32LE(COUNT_OFFSET) : 0;
  if (count < 1 || count > MAX_TRIANGLES) throw new Error('Not the header of a surface');
  return count;
}
