/*
 * Checks what imageHeaders tells a page about a file on disc. For many layouts its records must
 * equal those from parsing the whole file, although it reads only as much as it needs. Cut files,
 * text and documents without an image must each get their own kind of answer: a damaged record, a
 * word or an empty list.
 */
import { writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { testFolder } from '../../../test/programRig.ts';
import { noDecoder } from '../../../test/studies/images.ts';
import { grain } from '../../../test/studies/phantoms.ts';
import { makeStudy, type SeriesDescription } from '../../../test/studies/study.ts';
import type { ImageRecord } from '../../base/records/images.ts';
import { parseDicom } from '../parseDicom.ts';
import { imageHeaders } from './imageHeaders.ts';

/**
 * Stands before the pixel data and pushes them beyond the first piece of 32 KB, so a longer piece
 * has to be read.
 */
const LONG_ELEMENT = { '00291010': { vr: 'OB', value: new Uint8Array(100_000) } };

/** Each far longer than what is read first. */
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
])('the beginning of a file tells as much as the whole: %s', async (_, series) => {
  const [made] = await makeStudy({ series: [{ rows: 256, phantom: grain(500, 400), ...series }] });
  const file = join(testFolder(), 'image.dcm');
  // Twice the first piece, so that one can't be the whole file by chance.
  expect(made!.bytes.length).toBeGreaterThan(64 * 1024);
  writeFileSync(file, made!.bytes);
  // One image, several or none all become a list, as imageHeaders answers.
  const whole = [(await parseDicom(made!.bytes, file, noDecoder, { pixels: false })) ?? []].flat();
  // Siblings are left out there too. The strict comparison also notices a key that is present but
  // undefined.
  expect(await imageHeaders(file)).toStrictEqual(whole.map(({ siblings: _, ...image }) => image));
});

test('an image whose file was cut keeps its place, and is never taken for something else', async () => {
  const [made] = await makeStudy({ uid: '1.2', series: [{ rows: 64, slices: 1, phantom: grain(500, 400) }] });
  const file = join(testFolder(), 'image.dcm');
  const read = (bytes: Uint8Array | string) => {
    writeFileSync(file, bytes);
    return imageHeaders(file);
  };
  const [whole] = (await read(made!.bytes)) as ImageRecord[];
  // Only the last pixels are gone, so the header still gives the slice its position and size.
  expect(await read(made!.bytes.subarray(0, -10))).toMatchObject([
    { damaged: true, supported: false, position: whole!.position, sopUid: whole!.sopUid, rows: 64 },
  ]);
  // Here the cut leaves too little for a record, so the answer is a bare word.
  expect(await read(made!.bytes.subarray(0, 600))).toBe('damaged');
  // A file that is no DICOM gives an empty list; null is for one that can't be read.
  expect(await read('no image')).toEqual([]);
});

test.each([
  ['88.67', 'dose'],
  ['88.33', 'report'],
  ['104.1', 'pdf'],
  ['11.1', 'other'],
])('a file of class %s is called by its name: %s', async (sopClass, kind) => {
  // Without rows and columns there is no image to find, so the answer has to come from
  // withoutImage.
  const tags = { SOPClassUID: `1.2.840.10008.5.1.4.1.1.${sopClass}`, Rows: undefined, Columns: undefined };
  const [made] = await makeStudy({ series: [{ tags }] });
  const file = join(testFolder(), 'document.dcm');
  writeFileSync(file, made!.bytes);
  expect(await imageHeaders(file)).toBe(kind);
});
