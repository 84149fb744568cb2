/*
 * Checks that text typed without Enter isn't lost when a window goes away, either by an orderly
 * quit or by sudden destruction. The first test reads the annotation file after the program has
 * quit. The second opens the same images in two new windows and follows the phrase until it is in
 * the report.
 */
import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test, vi } from 'vitest';
import { startViewer, type ViewerPage, viewerPage } from './viewerPage.ts';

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
  // The click on the image leaves the name field without Enter and opens a text note, which is
  // then left unfinished as well.
  await viewer.click(0, [40, 40]);
  await page.waitForSelector('.text-note:focus');
  await page.keyboard.type('контроль');

  const file = join(program.platform.paths.userData, 'annotations/1.2.826.91.json');
  program.platform.quit();
  // The file is read straight after the window is gone, so saving has to be finished by then.
  await vi.waitUntil(() => viewer.window.destroyed);
  expect(readFileSync(file, 'utf8')).toMatch(/"findingName":"Киста"/);
  expect(readFileSync(file, 'utf8')).toMatch(/"text":"контроль"/);
});

test('a phrase without Enter outlives the page, and is entered once by the two windows that show it', async () => {
  const first = await startViewer({ uid: '1.2.826.93', series: [{ slices: 3, rows: 64 }] });
  const { program } = first;
  // Read while the page still exists; the new windows are opened from these paths.
  const paths = await first.run(({ app }) => app.images.map(({ filePath }) => filePath));
  const openReport = async (viewer: ViewerPage) => {
    await viewer.run(() => localStorage.setItem('osr_report_simple', '0'));
    await viewer.run(({ Report }) => Report.toggle(true));
    await viewer.page.waitForSelector('.rep-section');
  };
  const open = async () => {
    const viewer = await viewerPage(program, program.viewerOpening.open(paths, { newWindow: true })!);
    await openReport(viewer);
    return viewer;
  };
  const typed = ({ page }: ViewerPage) => page.$eval('input#report-typed', ({ value }) => value);
  await openReport(first);
  await first.page.type('#report-typed', 'кальцинат');
  // As in a crash: nobody asks the page for what it has.
  first.window.destroy();

  const [one, other] = [await open(), await open()];
  // Both windows show the kept phrase, so both could enter it.
  expect([await typed(one), await typed(other)]).toEqual(['кальцинат', 'кальцинат']);
  await other.page.focus('#report-typed');
  await other.page.keyboard.press('Enter');
  // Enter in one window has to empty the field in the other, or the phrase could be entered a
  // second time.
  await vi.waitFor(async () => expect(await typed(one)).toBe(''));
  await vi.waitFor(async () => {
    const text = await one.run(({ Report }) => Report.text());
    // Ignores case, so a capitalised phrase in the report counts too. While there is no match yet
    // the check fails and is tried again.
    expect(text.match(/кальцинат/gi)).toHaveLength(1);
  });
});
