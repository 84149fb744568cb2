/*
 * Follows studies into the database and back into a viewer. Scripts run in the database window and
 * the viewer window call the program's `api`, and the tests check that the copies are listed,
 * opened and used in place of the source files. Each window must have finished loading before a
 * script is sent to it.
 */
import { join } from 'node:path';
import { expect, test, vi } from 'vitest';
import { WAIT_MS } from '../limits.ts';
import { testFolder } from '../programRig.ts';
import { writeStudy } from '../studies/study.ts';
import { runProgram } from './runProgram.ts';
import { startViewer } from './viewerPage.ts';

const WAIT = { timeout: WAIT_MS, interval: 50 };

test('a study that was copied into the database opens from there, and keeps its marks', async () => {
  const disc = join(testFolder(), 'disc');
  await writeStudy(disc, { uid: '1.2', patient: { name: 'Иванов^Иван' }, series: [{ slices: 3 }] });
  const { program, home } = await runProgram();
  await vi.waitFor(() => expect(program.windows.database?.loading).toBe(false), WAIT);
  // Arguments are put into the script with `JSON.stringify`, which keeps quotes and backslashes in
  // a path intact.
  const inDatabase = (expression: string) => program.windows.database!.evaluate(expression);
  expect(await inDatabase(`api.db.importDrop([${JSON.stringify(disc)}])`)).toMatchObject({ copied: 3 });
  expect(await inDatabase('api.db.list()')).toMatchObject([
    { patientName: 'Иванов Иван', folder: join(home, 'Documents/Quillora/База/1.2') },
  ]);

  await inDatabase(`api.db.open('1.2').then(({ files }) => api.viewer.open(files, { focusStudy: '1.2' }))`);
  await vi.waitFor(() => expect(program.windows.viewerTarget()?.loading).toBe(false), WAIT);
  const viewer = program.windows.viewerTarget()!;
  await vi.waitFor(async () => expect(await viewer.evaluate('document.body.innerText')).toContain('3 изобр.'), WAIT);
  // A single length is saved under one key, and the database list must then count one measurement
  // for the study.
  const update = { partial: true, measures: { 'a|axial': [{ type: 'length', slice: 1, pts: [] }] }, updated: 1 };
  expect(await viewer.evaluate(`api.notes.save('1.2', ${JSON.stringify(update)})`)).toBe(true);
  expect(await inDatabase('api.db.list()')).toMatchObject([{ summary: { measures: 1 } }]);
});

test('a study that is copied while it is open is read from the copy: its stick may be pulled out', async () => {
  const viewer = await startViewer({ series: [{ slices: 3 }] });
  const files = await viewer.run(({ app }) => app.images.map(({ filePath }) => filePath));
  const copy = `api.db.importDrop(${JSON.stringify(files)})`;
  expect(await viewer.program.windows.database!.evaluate(copy)).toMatchObject({ copied: 3 });
  // The images already open must change their paths to the database folder, without the study
  // being opened again.
  await viewer.until(({ app }) => app.images.every(({ filePath }) => filePath?.includes('База')));
});
