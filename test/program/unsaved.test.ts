import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test, vi } from 'vitest';
import { startViewer } from './viewerPage.ts';

test('a text note and a name that are still being typed are kept when the program quits', async () => {
  const viewer = await startViewer({ uid: '1.2.826.91', series: [{ slices: 3, rows: 64, cols: 64, spacing: 1 }] });
  const { page, program } = viewer;
  await viewer.run(({ app, commit, Notes }) => {
    commit(app.active!, {
      type: 'length',
      slice: app.active!.index,
      pts: [
        [10, 10],
        [30, 20],
      ],
    });
    Notes.toggle(true);
    app.tools.left = 'text';
  });
  await page.click('[data-action="nameFinding"]');
  await page.keyboard.type('Киста');
  await viewer.click(0, [40, 40]);
  await page.waitForSelector('.text-note:focus');
  await page.keyboard.type('контроль');

  const file = join(program.platform.paths.userData, 'annotations/1.2.826.91.json');
  program.platform.quit();
  await vi.waitUntil(() => viewer.window.destroyed);
  expect(readFileSync(file, 'utf8')).toMatch(/"findingName":"Киста"/);
  expect(readFileSync(file, 'utf8')).toMatch(/"text":"контроль"/);
});
