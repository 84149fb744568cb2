/*
 * Writes the same grainy slice once in each lossless syntax, lets a viewer page decode the files
 * and compares the pixels with those that `readImage` gives for the description.
 */
import { expect, test, vi } from 'vitest';
import { WAIT_MS } from '../limits.ts';
import { testFolder } from '../programRig.ts';
import { SYNTAXES, type Syntax } from '../studies/file.ts';
import { readImage } from '../studies/images.ts';
import { gradient, grain } from '../studies/phantoms.ts';
import { type SeriesDescription, writeStudy } from '../studies/study.ts';
import { runProgram } from './runProgram.ts';

const LIMIT = { timeout: WAIT_MS, interval: 20 };
/** Those that keep every bit, and whose pixels a page shows at all. */
const LOSSLESS = (Object.keys(SYNTAXES) as Syntax[]).filter(
  (syntax) => !/^(deflated|JPEG baseline|JPEG extended|JPEG-LS near|JPEG 2000|HTJ2K)$/.test(syntax),
);

test('a viewer reads the same values from a slice however it is stored', async () => {
  const slice: SeriesDescription = {
    modality: 'CT',
    rows: 37,
    cols: 50,
    phantom: grain(gradient('col', -800, 60), 200),
  };
  const [expected, { files }, { program }] = await Promise.all([
    readImage(slice),
    writeStudy(testFolder(), { series: LOSSLESS.map((syntax) => ({ ...slice, syntax })) }),
    runProgram(),
  ]);
  // The page reads these files by path without their being opened as a study, so they are allowed
  // beforehand.
  program.files.allow(files);
  const viewer = program.windows.createViewer();
  await vi.waitFor(() => expect(viewer.loading).toBe(false), LIMIT);
  for (const [i, file] of files.entries()) {
    // An error is returned in place of the pixels, so the comparison prints its message.
    // `LOSSLESS[i]` names the syntax, which relies on one file per series in the same order.
    const read = `(async () => {
      const file = ${JSON.stringify(file)};
      const image = await parseDicom(await api.readFile(file), file, api.decodeFrame);
      return image.error ?? Array.from(image.pixels);
    })()`;
    expect(await viewer.evaluate(read), LOSSLESS[i]).toEqual(Array.from(expected.pixels!));
  }
});
