import { writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { testFolder } from '../../../test/programRig.ts';
import { noDecoder } from '../../../test/studies/images.ts';
import { grain } from '../../../test/studies/phantoms.ts';
import { makeStudy, type SeriesDescription } from '../../../test/studies/study.ts';
import { parseDicom } from '../parseDicom.ts';
import { imageHeaders } from './imageHeaders.ts';

const LONG_ELEMENT = { '00291010': { vr: 'OB', value: new Uint8Array(100_000) } };

/** Each far longer than what is read first, and once with its end cut off. */
test.each<[string, SeriesDescription]>([
  ['plain', {}],
  ['implicit', { syntax: 'implicit', openSequences: true }],
  ['big endian', { syntax: 'big endian' }],
  ['deflated', { syntax: 'deflated' }],
  ['compressed', { syntax: 'RLE' }],
  ['compressed in parts', { syntax: 'RLE', fragments: 3, offsetTable: false }],
  ['compressed frames', { syntax: 'RLE', layout: 'enhanced', slices: 3 }],
  ['frames', { layout: 'enhanced', slices: 3 }],
  ['a long header', { tags: LONG_ELEMENT }],
  ['a spine slice, which has a digest of all its bytes', { tags: { BodyPartExamined: 'LSPINE' } }],
  ['a radiograph', { modality: 'DX', tags: { WindowCenter: [500, 700], WindowWidth: [900, 300] } }],
  ['no picture', { tags: { Rows: undefined } }],
])('the beginning of a file tells as much as the whole: %s', async (_, series) => {
  const [made] = await makeStudy({ series: [{ rows: 256, phantom: grain(500, 400), ...series }] });
  const file = join(testFolder(), 'image.dcm');
  for (const bytes of [made!.bytes, made!.bytes.subarray(0, -1000)]) {
    expect(bytes.length).toBeGreaterThan(64 * 1024);
    writeFileSync(file, bytes);
    const whole = [(await parseDicom(bytes, file, noDecoder, { pixels: false })) ?? []].flat();
    expect(await imageHeaders(file)).toStrictEqual(whole.map(({ siblings: _, ...image }) => image));
  }
});
