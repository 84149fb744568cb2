/** ZIP archives for tests, honest ones and others. */
import { createWriteStream, readFileSync, writeFileSync } from 'node:fs';
import { pipeline } from 'node:stream/promises';
import { ZipFile } from 'yazl';

/** `edit` changes the finished bytes, for archives that no honest tool writes. */
export async function writeZip(
  path: string,
  files: Record<string, string | Uint8Array>,
  edit = (bytes: Buffer) => bytes,
): Promise<string> {
  const zip = new ZipFile();
  for (const [name, content] of Object.entries(files)) zip.addBuffer(Buffer.from(content), name);
  zip.end();
  await pipeline(zip.outputStream, createWriteStream(path));
  writeFileSync(path, edit(readFileSync(path)));
  return path;
}

export const replaceText = (from: string, to: string) => (bytes: Buffer) =>
  Buffer.from(bytes.toString('latin1').replaceAll(from, to), 'latin1');

/** Sets the encryption flag in every header. */
export function encrypted(bytes: Buffer): Buffer {
  for (const [signature, flags] of [
    ['PK\x01\x02', 8],
    ['PK\x03\x04', 6],
  ] as const)
    for (let at = bytes.indexOf(signature); at >= 0; at = bytes.indexOf(signature, at + 4)) bytes[at + flags]! |= 1;
  return bytes;
}
