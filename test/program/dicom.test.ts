import { join } from 'node:path';
import { expect, test, vi } from 'vitest';
import { WAIT_MS } from '../limits.ts';
import { testFolder } from '../programRig.ts';
import { grain } from '../studies/phantoms.ts';
import { type SeriesDescription, writeStudy } from '../studies/study.ts';
import { runProgram } from './runProgram.ts';

const WAIT = { timeout: WAIT_MS, interval: 50 };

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
      const image = await parseDicom(await api.readFile(file), file, api.decodeFrame);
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

test('the tag window and the protocol read opened files, and no others', async () => {
  const { files } = await writeStudy(join(testFolder(), 'study'), {
    patient: { name: 'Ёлкин^Пётр' },
    series: [{ tags: { EchoTime: 90 } }],
  });
  const { program } = await runProgram(files);
  await vi.waitFor(() => expect(program.windows.viewerTarget()?.loading).toBe(false), WAIT);
  const viewer = program.windows.viewerTarget()!;
  const file = JSON.stringify(files[0]);
  const shown = await viewer.evaluate(`(async () => {
    Tags.show({ files: [${file}], index: 0, label: 'T2' });
    while (document.querySelector('.tag-window tbody').ariaBusy !== 'false') await new Promise(requestAnimationFrame);
    return document.querySelector('.tag-window tbody').textContent;
  })()`);
  expect(shown).toContain('Имя пациента PatientNamePNЁлкин^Пётр');
  expect(await viewer.evaluate(`api.dicomProtocol(${file}, { slices: 'many', bValues: ['x', 5] })`)).toEqual(
    expect.arrayContaining([
      { section: 'Время и контраст', label: 'TE', value: '90 мс' },
      { section: 'Диффузия', label: 'b-факторы серии', value: '5 с/мм²' },
    ]),
  );
  expect(await viewer.evaluate(`api.dicomTags('/etc/hostname')`)).toBe(null);
  program.files.allow(['/etc/hostname']);
  expect(await viewer.evaluate(`api.dicomTags('/etc/hostname')`)).toHaveProperty('error');
});
