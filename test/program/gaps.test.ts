/*
 * Checks what the program says and keeps when image files are cut short, moved away or out of
 * reach for a while. Real files of a made study are changed on disk under the running program. The
 * first test follows the study from the viewer into the database and back, and the second takes
 * the folder away from an open study and returns it.
 */
import { mkdirSync, readFileSync, renameSync, writeFileSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { expect, test, vi } from 'vitest';
import { WAIT_MS } from '../limits.ts';
import { testFolder } from '../programRig.ts';
import { writeStudy } from '../studies/study.ts';
import { runProgram } from './runProgram.ts';
import { startViewer } from './viewerPage.ts';

const WAIT = { timeout: WAIT_MS, interval: 50 };

test('damaged images keep their place, and images that are gone are told where the study is shown', async () => {
  const stick = join(testFolder(), 'stick');
  const study = { uid: '1.2', patient: { name: 'Иванов^Иван' }, series: [{ slices: 12, rows: 64 }] };
  const { files } = await writeStudy(stick, study);
  // Cuts 1000 bytes off the end of the images at indexes 4, 5 and 6. Their headers stay readable,
  // so they still count among the 12.
  for (const file of files.slice(4, 7)) writeFileSync(file, readFileSync(file).subarray(0, -1000));
  const { program } = await runProgram([stick]);
  await vi.waitFor(async () => {
    const viewer = program.windows.viewerTarget();
    expect(await viewer?.evaluate('document.getElementById("status")?.textContent')).toBe('12 изобр., повреждено: 3');
  }, WAIT);
  const viewer = program.windows.viewerTarget()!;
  // The first damaged image is still at index 4, neither dropped nor moved to the end.
  expect(await viewer.evaluate('app.active.series.images.map(({ damaged }) => Boolean(damaged)).indexOf(true)')).toBe(
    4,
  );

  const database = program.windows.database!;
  // The database must know all 12 images before two are moved, or it could not tell that any are
  // lacking.
  await vi.waitFor(async () => expect(await database.evaluate('api.db.list()')).toMatchObject([{ count: 12 }]), WAIT);
  // Two of the files are gone when the study is opened again.
  const away = join(dirname(stick), 'away');
  mkdirSync(away);
  for (const [i, file] of files.slice(0, 2).entries()) renameSync(file, join(away, `${i}`));
  // The viewer is emptied first, so the study really is opened again from the database's list of
  // files.
  await viewer.evaluate('clearStudy("")');
  await database.evaluate(`api.db.open('1.2').then(({ files }) => api.viewer.open(files, { focusStudy: '1.2' }))`);
  await vi.waitFor(async () => {
    expect(await viewer.evaluate('document.getElementById("toast").textContent')).toContain('Не хватает снимков: 2');
  }, WAIT);
  await vi.waitFor(async () => {
    expect(await database.evaluate('document.body.innerText')).toContain('Часть файлов недоступна');
  }, WAIT);
});

test('an open study whose disk is away says so, and its slice is there as soon as the disk is', async () => {
  const viewer = await startViewer({ series: [{ slices: 60 }] });
  const folder = dirname((await viewer.run(({ app }) => app.images[0]!.filePath))!);
  renameSync(folder, `${folder}-away`);
  // Goes to the last of 60 slices, whose pixels now have to come from a folder that is not there.
  await viewer.run(({ app }) => {
    app.active!.index = 59;
    app.active!.draw();
  });
  await viewer.until(({ app }) => app.active!.image!.away);
  renameSync(`${folder}-away`, folder);
  // Nothing is clicked or redrawn after the folder returns: the program has to notice by itself.
  await viewer.until(({ app }) => app.active!.image!.pixels);
});
