import { join } from 'node:path';
import { expect, test, vi } from 'vitest';
import { testFolder } from '../programRig.ts';
import { grain } from '../studies/phantoms.ts';
import { type SeriesDescription, writeStudy } from '../studies/study.ts';
import { runProgram } from './runProgram.ts';

const WAIT = { timeout: 20_000, interval: 50 };

test('a page gets compressed frames decoded, and the reason when one can not be', async () => {
  const slice: SeriesDescription = { phantom: grain(500, 400), rows: 40 };
  const { files } = await writeStudy(join(testFolder(), 'study'), {
    series: [
      slice,
      ...(['JPEG 2000 lossless', 'JPEG-LS', 'JPEG baseline'] as const).map((syntax) => ({ ...slice, syntax })),
    ],
  });
  const { program } = await runProgram(files);
  await vi.waitFor(() => expect(program.windows.viewerTarget()?.loading).toBe(false), WAIT);
  const viewer = program.windows.viewerTarget()!;
  const read = (file: string) =>
    viewer.evaluate(`(async () => {
      const file = ${JSON.stringify(file)};
      const image = await Dicom.parseDicom(await api.readFile(file), file, api.decodeFrame);
      return image.error ?? [...image.pixels].join();
    })()`);
  const [plain, wavelets, prediction, cosines] = await Promise.all(files.map(read));
  expect(String(plain).split(',').length).toBe(1600);
  expect([wavelets, prediction]).toEqual([plain, plain]);
  // Only 8 of its 16 bits survived.
  expect(cosines).toMatch(/16 bit/);

  const refused = (request: string) => viewer.evaluate(`api.decodeFrame(${request}).catch((error) => error.message)`);
  expect(await refused('"1.2.840.10008.1.2.5", "text", {}')).toBe('bad frame');
  const info = { rows: 1, cols: 1, bitsAllocated: 8, samples: 1 };
  for (const wrong of [{ rows: 0 }, { cols: 16385 }, { rows: 12.5 }, { bitsAllocated: 12 }, { samples: 2 }])
    expect(await refused(`"1.2.840.10008.1.2.5", new Uint8Array(64), ${JSON.stringify({ ...info, ...wrong })}`)).toBe(
      'bad frame info',
    );
  expect(await refused(`"1.2.840.10008.1.2.4.100", new Uint8Array(64), ${JSON.stringify(info)}`)).toBe(
    'Unsupported transfer syntax 1.2.840.10008.1.2.4.100',
  );
});
