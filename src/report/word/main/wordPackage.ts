/** A Word file is a ZIP archive of parts. It comes from outside, so what it may unpack to is limited. */
import { stat } from 'node:fs/promises';
import { buffer } from 'node:stream/consumers';
import * as yauzl from 'yauzl';
import { ZipFile } from 'yazl';

/** Parts by their names, in the order of the archive. */
export type WordPackage = Map<string, Buffer>;

export const DOCUMENT = 'word/document.xml';
export const CONTENT_TYPES = '[Content_Types].xml';

const STANDARD = 'http://schemas.openxmlformats.org';
export const NAMESPACES = {
  w: `${STANDARD}/wordprocessingml/2006/main`,
  r: `${STANDARD}/officeDocument/2006/relationships`,
  a: `${STANDARD}/drawingml/2006/main`,
  pic: `${STANDARD}/drawingml/2006/picture`,
  wp: `${STANDARD}/drawingml/2006/wordprocessingDrawing`,
  relationships: `${STANDARD}/package/2006/relationships`,
  contentTypes: `${STANDARD}/package/2006/content-types`,
};

/** A form of a few pages with logos and scans stays far below each. */
const MOST = { parts: 2000, bytes: 64_000_000, xmlBytes: 8_000_000 };

/** Fails for a file that is damaged, too large or no Word document. `wanted` chooses the parts to unpack. */
export async function readPackage(file: string, wanted = (_name: string) => true): Promise<WordPackage> {
  const about = await stat(file);
  if (!about.isFile() || about.size > MOST.bytes) throw new Error('The Word file is too large');
  // The reader fails when a part is longer than the archive says.
  const zip = await yauzl.openPromise(file, { autoClose: false });
  try {
    if (zip.entryCount > MOST.parts) throw new Error('The Word file is too large');
    const parts: WordPackage = new Map();
    let bytes = 0;
    for await (const entry of zip.eachEntry()) {
      const { fileName: name, uncompressedSize: size } = entry;
      bytes += size;
      if (bytes > MOST.bytes || (/\.(xml|rels)$/.test(name) && size > MOST.xmlBytes))
        throw new Error('The Word file is too large');
      if (!name.endsWith('/') && wanted(name)) parts.set(name, await buffer(await zip.openReadStreamPromise(entry)));
    }
    if (!parts.has(DOCUMENT)) throw new Error('Not a Word document');
    return parts;
  } finally {
    zip.close();
  }
}

export const readDocument = async (file: string): Promise<string> =>
  String((await readPackage(file, (name) => name === DOCUMENT)).get(DOCUMENT));

export function packageBytes(parts: WordPackage): Promise<Buffer> {
  const zip = new ZipFile();
  for (const [name, content] of parts) zip.addBuffer(content, name);
  zip.end();
  return buffer(zip.outputStream);
}
