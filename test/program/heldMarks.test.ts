/*
 * Checks where measurements and key images appear when a study is opened with other files, with a
 * further block or beside other phases. openRig writes a study and starts the program; its open
 * function gives a viewer window and a run function for code in that window's page. Places are
 * compared in patient coordinates, as LOOK returns them, because slice numbers change with the
 * files that are open.
 */
import { expect, test, vi } from 'vitest';
import { WAIT_MS } from '../limits.ts';
import { testFolder } from '../programRig.ts';
import { type SeriesDescription, type StudyDescription, writeStudy } from '../studies/study.ts';
import { openViewer } from './openViewer.ts';
import { runProgram } from './runProgram.ts';

const LIMIT = { timeout: WAIT_MS, interval: 30 };

/** Where each measurement of a viewport shows, in the patient, and which slice is a key image. */
const LOOK = `
  const one = app.active;
  const found = {};
  const planes = { native: 'none', slab: 'avg', coronal: 'none' };
  for (const [name, mode] of Object.entries(planes)) {
    await one.setOrientation(name === 'slab' ? 'native' : name);
    await one.setSlab(mode, 20);
    found[name] = measureList(one).map((mark) => {
      one.index = measureSlice(one, mark);
      const [x, y, z] = one.worldAt(one.image, mark.pts[0]);
      return [measuresHere(one).includes(mark), x, y, z].join(' ');
    });
  }
  await one.setSlab('none', 20);
  await one.setOrientation('native');
  found.key = Notes.keysOf(app.studies[0].uid).map(({ index }) => one.stack.positionOf(index)?.[2]);
  return found;
`;

/** The program with a study, of which `open` shows some files. */
async function openRig(study: StudyDescription) {
  const written = await writeStudy(testFolder(), study);
  const { program } = await runProgram();
  // Resolves when there are as many images as paths and the active one has its pixels. With
  // newWindow false the files go to the window that is already there.
  async function open(paths: string[], newWindow = true) {
    const viewer = program.viewerOpening.open(paths, { newWindow })!;
    const run = (code: string) => viewer.evaluate(`(async () => { ${code} })()`);
    const ready = `return globalThis.app?.images.length === ${paths.length} && !!app.active.image?.pixels`;
    await vi.waitFor(async () => expect(await run(ready)).toBe(true), LIMIT);
    // Images are there before the viewports are as they were left, and loads wait for each other.
    await run(`await loadPaths([], { appendStudy: '' })`);
    return { viewer, run };
  }
  return { ...written, open };
}

test('marks stay on their images, whatever images of the study are opened', async () => {
  const { files, open } = await openRig({
    uid: '1.2.826.88',
    series: [{ slices: 10, rows: 21, cols: 21, spacing: 2, thickness: 3 }],
  });

  // The ten slices lie 3 mm apart from -13.5 to 13.5, so these five reach from -7.5 to 4.5: slice
  // 1 is at -4.5 and slice 3 at 1.5.
  const part = await open(files.slice(2, 7));
  await part.run(`
    const one = app.active;
    const draw = (slice, more) => commit(one, { type: 'length', slice, pts: [[3.5, 1.5], [7.5, 1.5]], ...more });
    one.index = 1;
    one.draw();
    while (!one.image.pixels) await new Promise(requestAnimationFrame);
    draw(1);
    one.draw();
    Notes.toggleKey();
    draw(3, { type: 'cobb', sl: [1, 1, 3, 3], pts: [[3.5, 3.5], [7.5, 3.5], [3.5, 3.5], [3.5, 9.5]] });
    await one.setSlab('avg', 20);
    draw(1);
    await one.setSlab('none', 20);
    await one.setOrientation('coronal');
    draw(7);
  `);
  // Column 3.5 is the middle of the fourth pixel, 6 mm from the first one at -20, hence -14;
  // coronal slice 7 gives -20 + 14 = -6 in the same way. The Cobb angle answers with its own slice
  // 3, at 1.5, though its first two points carry slice 1.
  const drawn = {
    native: ['true -14 -18 -4.5', 'true -14 -14 1.5'],
    slab: ['true -14 -18 -4.5'],
    coronal: ['true -14 -6 1.5'],
    key: [-4.5],
  };
  expect(await part.run(LOOK)).toEqual(drawn);

  const whole = await open(files, false);
  expect(whole.viewer).toBe(part.viewer);
  // The notes are read again meanwhile.
  await vi.waitFor(async () => expect(await whole.run(LOOK)).toEqual(drawn), LIMIT);
  whole.viewer.close();
  await vi.waitFor(() => expect(whole.viewer.destroyed).toBe(true), LIMIT);

  const look = async (paths: string[]) => {
    const { run } = await open(paths);
    // Four marks were drawn, but they lie in three entries. Waiting for these shows that the notes
    // are loaded, so an empty list afterwards means hidden marks and not marks still to come.
    await vi.waitFor(async () => expect(await run('return app.measures.size')).toBe(3), LIMIT);
    return run(LOOK);
  };
  // With all ten files the slice at -4.5 has the number 3 instead of 1. The part opened after that
  // begins at -1.5 and lacks this slice.
  expect(await look(files)).toEqual(drawn);
  // Better hidden than on another slice.
  expect(await look(files.slice(4))).toEqual({ native: [], slab: [], coronal: [], key: [null] });
});

test('a block that comes later joins the scroll and leaves the marks on it', async () => {
  const block = (z: number): SeriesDescription => ({
    description: 't2_tra',
    slices: 3,
    thickness: 4,
    centre: [0, 0, z],
  });
  const { files, series, open } = await openRig({
    tags: { BodyPartExamined: 'LSPINE' },
    series: [block(40), block(5), block(-30)],
  });
  const scroll = `
    const one = app.active;
    one.setSeries(app.studies[0].series.find(({ blocks }) => blocks), 1);
  `;
  // Opens the blocks around 5 and -30. Slice 1 of their common scroll is the middle of the block
  // at 5.
  const { run } = await open(series.slice(1).flat());
  await run(`${scroll} commit(one, { type: 'length', slice: 1, pts: [[10, 10], [20, 20]] })`);
  // The block around 40 joins in the same window. The mark must still be found at 5, whatever
  // number its slice has now.
  await open(files, false);
  const seen = `${scroll} return measureList(one).map((mark) => one.stack.positionOf(measureSlice(one, mark))[2])`;
  // The notes are read again meanwhile.
  await vi.waitFor(async () => expect(await run(seen)).toEqual([5]), LIMIT);
});

test('what was measured on one phase lies at the same level of the others', async () => {
  const phase = (description: string, more: SeriesDescription = {}): SeriesDescription => ({
    description,
    slices: 10,
    thickness: 5,
    ...more,
  });
  // The same level has different numbers here: -2.5 is slice 4 of the first phase, which begins at
  // -22.5, and slice 3 of the second, which begins at -17.5. The third has instance numbers that
  // run backwards.
  const run = await openViewer({
    series: [
      phase('t1_pre'),
      phase('t1_art', { slices: 9, centre: [0, 0, 2.5] }),
      phase('t1_ven', { tags: ({ index }) => ({ InstanceNumber: 10 - index }) }),
    ],
  });
  const seen = await run(`
    const [pre, art, ven] = viewports();
    art.index = 3;
    for (const type of ['length', 'oval']) commit(art, { type, slice: 3, pts: [[10, 10], [20, 20]] });
    pre.index = 0;
    commit(pre, { type: 'length', slice: 0, pts: [[10, 10], [20, 20]] });
    const seen = viewports().map((one) =>
      measureList(one).map((mark) => one.stack.positionOf(measureSlice(one, mark))?.[2]));
    // An unfinished shape would go on with points of two planes.
    pre.draft = { type: 'angle', slice: 0, pts: [[10, 10], [20, 20]] };
    for (const one of viewports()) await one.setOrientation('coronal');
    const { draft } = pre;
    commit(pre, { type: 'length', slice: 3, pts: [[10, 1], [20, 1]] });
    return [...seen, viewports().map((one) => measureSlice(one, measureList(one)[0])), draft];
  `);
  // The two marks drawn at -2.5 are found in all three phases. The one at -22.5 lies outside the
  // second phase, which gives null. The last null is the draft, dropped by the change of plane.
  expect(seen).toEqual([
    [-2.5, -2.5, -22.5],
    [-2.5, -2.5, null],
    [-2.5, -2.5, -22.5],
    // One phase has fewer rows in this plane.
    [3, -1, 3],
    null,
  ]);
});
