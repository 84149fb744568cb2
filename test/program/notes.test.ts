/*
 * Runs the program on a written study and checks that marks and notes outlive the window they were
 * made in. `openRig` writes the study, starts one program and returns helpers that share it and
 * its settings folder. A window from `open` gets the page globals `mark` and `marks`; the tests
 * act on it through `run`, close it, wait with `closed`, then read the JSON file or open the study
 * again in the same program. What a page or the disk does later is polled with `vi.waitFor`.
 */
import { existsSync, mkdirSync, readdirSync, readFileSync, rmSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test, vi } from 'vitest';
import type { Measurement } from '../../src/base/records/measurements.ts';
import type { NotesFile } from '../../src/base/records/notes.ts';
import type { ProgramWindow } from '../../src/platform/types.ts';
import { WAIT_MS } from '../limits.ts';
import { testFolder } from '../programRig.ts';
import { type SeriesDescription, writeStudy } from '../studies/study.ts';
import { runProgram } from './runProgram.ts';

const LIMIT = { timeout: WAIT_MS, interval: 30 };
const UID = '1.2.826.77';

/** The program with one study, which `open` shows in a new window each time. */
async function openRig(more: SeriesDescription = {}) {
  const folder = testFolder();
  const { files } = await writeStudy(folder, {
    uid: UID,
    series: [{ slices: 5, rows: 64, cols: 64, phantom: 50, ...more }],
  });
  const { program, home } = await runProgram();
  const notes = join(home, 'settings/annotations');

  async function open() {
    const viewer = program.viewerOpening.open(files, { newWindow: true })!;
    // The code runs as the body of an async function, so it may use `await`, and gives back a
    // value only through its own `return`.
    const run = (code: string) => viewer.evaluate(`(async () => { ${code} })()`);
    // 4096 is 64 × 64, the pixels of one slice. Until they are there the optional chain gives
    // undefined, and the check is tried again.
    await vi.waitFor(
      async () => expect(await run('return globalThis.app?.active?.image?.pixels?.length')).toBe(4096),
      LIMIT,
    );
    await run(`
      globalThis.mark = (type, more) =>
        commit(app.active, { type, slice: app.active.index, pts: [[10, 10], [30, 20]], ...more });
      globalThis.marks = () => measureList(app.active).map(({ type }) => type);
    `);
    return { viewer, run };
  }

  const closed = (viewer: ProgramWindow) => vi.waitFor(() => expect(viewer.destroyed).toBe(true), LIMIT);
  // This reads at once and throws while there is no file, so callers first wait for the window to
  // close or for the file to appear.
  const stored = () => JSON.parse(readFileSync(join(notes, `${UID}.json`), 'utf8')) as NotesFile;
  const types = () => Object.values(stored().measures).flatMap((list) => list.map(({ type }: Measurement) => type));
  return { program, home, notes, open, closed, stored, types };
}

test('marks made in two windows just before both close are there when the study is opened again', async () => {
  const { open, closed, stored } = await openRig();
  const [a, b] = [await open(), await open()];
  await a.run(`mark('length'); Notes.addNote('${UID}', 'очаг слева'); Notes.toggleKey()`);
  // More than what arrives from a page that closes.
  await b.run(`mark('oval', { findingName: 'x'.repeat(3e6) }); Notes.addNote('${UID}', 'контроль')`);
  // Nothing waits between the last marks and the two closings, nor between the closings, so both
  // pages may have changes to hand over at the same time.
  b.viewer.close();
  a.viewer.close();
  await Promise.all([closed(a.viewer), closed(b.viewer)]);
  // Both texts end up in one note with an empty line between them. Which comes first is left open,
  // hence the sorting.
  expect(stored().note.split('\n\n').toSorted()).toEqual(['контроль', 'очаг слева']);

  const again = await open();
  const seen = `return [marks().toSorted(), Notes.keysOf('${UID}').length, Notes.isKey(app.active)]`;
  await vi.waitFor(async () => expect(await again.run(seen)).toEqual([['length', 'oval'], 1, true]), LIMIT);
});

test('marks that the disk refuses stay, even if the program closes, until it takes them', async () => {
  const { notes, home, open, closed, types } = await openRig();
  const status = `document.getElementById('status').textContent`;
  // Nobody can write a file where a folder lies, whoever runs the test.
  const obstacle = join(notes, `${UID}.json.tmp`);
  mkdirSync(obstacle, { recursive: true });
  const first = await open();
  await first.run(`mark('length')`);
  await vi.waitFor(
    async () => expect(await first.run(`return ${status}`)).toContain('Не удалось записать отметки'),
    LIMIT,
  );
  first.viewer.close();
  await closed(first.viewer);

  const second = await open();
  // The obstacle still stands and the first window is gone, so this mark cannot come from the
  // study's own file.
  await vi.waitFor(async () => expect(await second.run('return marks()')).toEqual(['length']), LIMIT);
  await second.run(`mark('oval')`);
  await vi.waitFor(
    async () => expect(await second.run(`return ${status}`)).toContain('Не удалось записать отметки'),
    LIMIT,
  );
  rmSync(obstacle, { recursive: true });
  // It is tried again by itself.
  await vi.waitFor(() => expect(existsSync(join(notes, `${UID}.json`))).toBe(true), LIMIT);
  expect(types()).toEqual(['length', 'oval']);
  // The folder has to exist and be empty, since reading a missing one throws. It may be emptied
  // only after the file appears, so this is polled too.
  await vi.waitFor(() => expect(readdirSync(join(home, 'settings/annotations-unsaved'))).toEqual([]), LIMIT);
});

test.each<[string, SeriesDescription]>([
  ['phases', { phases: 5, phaseSeconds: 10 }],
  ['b-values', { bValues: [0, 500, 1000] }],
])('a region on one of several %s shows on all of them, also when the study is opened again', async (_, more) => {
  const { open, closed } = await openRig(more);
  // Joined types from each series go into a Set, so a lone 'oval' means that each shows exactly
  // that one mark. The count above 2 proves there were several series to compare, and the 0 that a
  // slab shows no marks.
  const seen = `
    const all = app.studies[0].series.map((series) => {
      app.active.setSeries(series, 3);
      return measuresHere(app.active).map(({ type }) => type).join();
    });
    await app.active.setSlab('mip', 20);
    const slab = marks().length;
    await app.active.setSlab('none', 20);
    return [all.length > 2, new Set(all), slab, marks()].map((one) => (one instanceof Set ? [...one] : one));
  `;
  const shown = [true, ['oval'], 0, ['oval']];
  const first = await open();
  await first.run(`app.active.setSeries(app.studies[0].series.at(-1), 3); mark('oval')`);
  expect(await first.run(seen)).toEqual(shown);
  first.viewer.close();
  await closed(first.viewer);
  const again = await open();
  // `open` waits for pixels only, and the stored marks may come later.
  await vi.waitFor(async () => expect(await again.run('return marks().length')).toBe(1), LIMIT);
  expect(await again.run(seen)).toEqual(shown);
});
