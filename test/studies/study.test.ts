/*
 * Writes made studies to disk and reads them back through dcmdump and the other DCMTK tools,
 * dicom-parser and an OpenJPEG decoder, so the DCMTK programs must be on the path. One temporary
 * folder serves the whole run; each study gets a subfolder of its own in it. Header checks match
 * patterns in the text from `dump`, while pixel checks compare the stored numbers from
 * `samplesOf`, either with an uncompressed twin of the same study or with values worked out by
 * hand.
 */
import { execFileSync } from 'node:child_process';
import { mkdtempSync, readFileSync, rmSync } from 'node:fs';
import { createRequire } from 'node:module';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import dicomParser from 'dicom-parser';
import { afterAll, expect, test } from 'vitest';
import { SYNTAXES, type Syntax } from './file.ts';
import { block, diffusion, gradient, grain, sphere } from './phantoms.ts';
import { type StudyDescription, writeStudy } from './study.ts';

const folder = mkdtempSync(join(tmpdir(), 'quillora-studies-'));
afterAll(() => rmSync(folder, { recursive: true }));

/**
 * `+L` prints long values in full and `+U8` converts texts to UTF-8, which lets the tests match
 * Cyrillic names. A missing tool or a failing exit code throws and so fails the test.
 */
function dump(file: string): string {
  return execFileSync('dcmdump', ['+L', '+U8', file], {
    encoding: 'utf8',
    stdio: ['ignore', 'pipe', 'ignore'],
  });
}

/** The stored samples of one frame, decoded by other programs' means. */
async function samplesOf(file: string, syntax: Syntax): Promise<number[]> {
  // Only the header is needed here, to learn the sample width before any conversion.
  const own = dicomParser.parseDicom(readFileSync(file), { untilTag: 'x7fe00010' });
  const wide = own.uint16('x00280100') === 16;
  // The copy gives the bytes a buffer of their own: a subarray shares the buffer of the whole
  // file, and its offset may be odd, which `Uint16Array` refuses.
  const samples = (bytes: Uint8Array) => [...(wide ? new Uint16Array(Uint8Array.from(bytes).buffer) : bytes)];
  // Must come before the table below, where `/^JPEG/` would also catch "JPEG 2000". Only the first
  // fragment is decoded, so the frame must lie in one piece.
  if (/2000|HTJ2K/.test(syntax)) {
    const whole = readFileSync(file);
    const { position, length } = dicomParser.parseDicom(whole).elements.x7fe00010!.fragments![0]!;
    const { J2KDecoder } = await createRequire(import.meta.url)('@cornerstonejs/codec-openjpeg/decodewasmjs')({
      print: () => {},
    });
    const decoder = new J2KDecoder();
    decoder.getEncodedBuffer(length).set(whole.subarray(position, position + length));
    decoder.decode();
    return samples(decoder.getDecodedBuffer());
  }
  // The first match wins: JPEG-LS has to stand before JPEG, and the last pattern takes whatever is
  // left, such as deflated or big endian files.
  const tools: [RegExp, string][] = [
    [/^RLE/, 'dcmdrle'],
    [/^JPEG-LS/, 'dcmdjpls'],
    [/^JPEG/, 'dcmdjpeg'],
    [/./, 'dcmconv'],
  ];
  const plain = `${file}.plain`;
  // `+te` writes explicit little endian, the byte order in which `samples` reads 16-bit words on
  // common machines.
  execFileSync(tools.find(([name]) => name.test(syntax))![1], ['+te', file, plain]);
  const { elements, byteArray } = dicomParser.parseDicom(readFileSync(plain));
  const { dataOffset, length } = elements.x7fe00010!;
  return samples(byteArray.subarray(dataOffset, dataOffset + length));
}

/** How far a lossy compression may move a sample. */
const LOSS: Partial<Record<Syntax, number>> = {
  'JPEG baseline': 24,
  'JPEG extended': 40,
  'JPEG-LS near': 2,
  'JPEG 2000': 8,
  HTJ2K: 8,
};

test.each(Object.keys(SYNTAXES) as Syntax[])(
  'other readers find the same pixels in a file of syntax "%s"',
  async (syntax) => {
    // `stored` alone differs between the two studies. The bit depth follows the outer `syntax`, so
    // the uncompressed twin of a baseline file has 8 bits too and the samples stay comparable.
    const study = (stored: Syntax): StudyDescription => ({
      series: [
        {
          syntax: stored,
          rows: 30,
          cols: 41,
          // The baseline syntax has 8 bits.
          pixels: syntax === 'JPEG baseline' ? { allocated: 8 } : {},
          phantom: grain(sphere([0, 0, 0], 40, { value: 220, background: gradient('col', 20) }), 4),
        },
        { syntax: stored, rows: 30, cols: 41, phantom: [gradient('col', 0, 5), gradient('row', 0, 5), 40] },
      ],
    });
    const packed = await writeStudy(join(folder, syntax), study(syntax));
    const plain = await writeStudy(join(folder, `${syntax} plain`), study('explicit'));
    for (const [i, file] of packed.files.entries()) {
      const expected = await samplesOf(plain.files[i]!, 'explicit');
      const found = await samplesOf(file, syntax);
      // A shorter result would otherwise pass, since the loop below visits only the samples found.
      expect(found.length).toBe(expected.length);
      const worst = found.reduce((most, sample, at) => Math.max(most, Math.abs(sample - expected[at]!)), 0);
      // A syntax without an entry in `LOSS` must give back exactly the same samples.
      expect(worst).toBeLessThanOrEqual(LOSS[syntax] ?? 0);
    }
  },
);

test('a diffusion series has its values, geometry and texts where they belong', async () => {
  const { files } = await writeStudy(join(folder, 'diffusion'), {
    patient: { name: 'Ёлкин^Пётр' },
    tags: { SpecificCharacterSet: ['', 'ISO 2022 IR 144'] },
    series: [
      {
        description: 'ep2d_diff',
        slices: 3,
        plane: 'sagittal',
        step: 6,
        bValues: [0, 1000],
        phantom: block([10, 20], [12, 20, 1], { value: diffusion(1000, 800) }),
      },
    ],
  });
  expect(files.length).toBe(6);
  // Slices run fastest, then b-values: file 4 is 1 × 3 + 1, the middle slice at b = 1000.
  const last = dump(files[4]!);
  expect(last).toContain('PN [Ёлкин^Пётр]');
  expect(last).toMatch(/FD 1000 .*DiffusionBValue/);
  // Sagittal slices go from the left to the right of the patient; the middle one lies in the centre.
  expect(last).toMatch(/\[0\\-94.5\\94.5\] .*ImagePositionPatient/);
  const [first, weighted, outside] = await Promise.all([0, 4, 5].map((i) => samplesOf(files[i]!, 'explicit')));
  // Rows have 64 pixels, so row 20, column 10 is at 20 × 64 + 10. The block spans columns 10 to 12
  // on slices 0 and 1: at b = 1000 it holds 1000 × exp(−0.8) ≈ 449, while column 13 and slice 2
  // fall outside.
  expect([first![20 * 64 + 10], weighted![20 * 64 + 12], weighted![20 * 64 + 13], outside![20 * 64 + 10]]).toEqual([
    1000, 449, 0, 0,
  ]);
});

test('an enhanced file describes each of its frames', async () => {
  const { files } = await writeStudy(join(folder, 'enhanced'), {
    series: [{ layout: 'enhanced', slices: 2, echoes: [4.5, 9], syntax: 'RLE', openSequences: true }],
  });
  const text = dump(files[0]!);
  expect(files.length).toBe(1);
  expect(text).toMatch(/EnhancedMRImageStorage/);
  // Both slices of an echo come before the next echo, hence the pairs.
  expect(text.match(/FD [\d.]+ .*EffectiveEchoTime/g)?.map((line) => line.slice(3, 6).trim())).toEqual([
    '4.5',
    '4.5',
    '9',
    '9',
  ]);
  // The second frame is slice 1 of 2, half a step of 5 mm above the centre: z = 2.5.
  expect(text.match(/DS .*ImagePositionPatient/g)?.[1]).toContain('[-94.5\\-94.5\\2.5]');
});

test('slices of one series may lie in planes of their own', async () => {
  const { series } = await writeStudy(join(folder, 'localizer'), {
    series: [
      {
        slices: 3,
        phantom: sphere([30, 0, 0], 4, { value: 100 }),
        // All three planes cross at the origin, as `place` sets each centre and the even spacing
        // of a stack no longer applies.
        place: (slice) => ({ centre: [0, 0, 0], plane: (['axial', 'coronal', 'sagittal'] as const)[slice] }),
      },
    ],
  });
  const seen = await Promise.all(series[0]!.map(async (file) => (await samplesOf(file, 'explicit')).includes(100)));
  // The ball lies to the left of the sagittal plane through the middle.
  expect(seen).toEqual([true, true, false]);
  expect(dump(series[0]![2]!)).toContain('DS [0\\1\\0\\0\\0\\-1]');
});
