/*
 * Feeds dictated text to the report of a made brain MRI and takes pictures on the way to a
 * finished draft. The first test gives a leftover sentence its section by hand and then accepts
 * the offered conclusion. The second puts a local server in place of the relay, so the answer is
 * fixed and differs from the dictation in one number. Both wait for text on the page before they
 * go on.
 */
import { test, vi } from 'vitest';
import { localServer } from '../../test/localServer.ts';
import { startViewer, type ViewerPage } from '../../test/program/viewerPage.ts';
import { picture, standardSize } from './picture.ts';
import { brainMri } from './studies.ts';

const SAID =
  'В правой лобной доле очаг глиоза 4 мм. Срединные структуры не смещены. Киста левой верхнечелюстной пазухи 14 мм.';

async function openReport(): Promise<ViewerPage> {
  const viewer = await startViewer(brainMri());
  await standardSize(viewer.page);
  await viewer.run(({ Report }) => Report.toggle(true));
  return viewer;
}

test('from the words to the report', async () => {
  const viewer = await openReport();
  const { page } = viewer;
  await picture(page, '36-start', '#report');
  await viewer.run(({ Report }, said) => Report.heard(said), `${SAID} Накопления контраста нет.`);
  await page.locator('#report-assemble').click();
  await viewer.shows('#report-notes', 'Без раздела');
  await picture(page, '36-review', '#report');
  await page.locator('.rep-note-row button').click();
  await page.locator('.rep-menu ::-p-text(Вещество головного мозга)').click();
  await page.locator('#report-offer button').click();
  await viewer.shows('.conclusion .rep-draft-editor', '14 мм');
  await picture(page, '36-conclusion', '#report');
});

test('the cloud notice, and a number that the model changed', async () => {
  // The second text says 40 mm where the dictation says 14 mm; that mismatch is what the wait for
  // .rep-check relies on.
  const sections = [
    { n: 4, text: 'В правой лобной доле очаг глиоза 4 мм. Базальные ядра, таламусы и мозолистое тело не изменены.' },
    { n: 13, text: 'Киста левой верхнечелюстной пазухи 40 мм.' },
  ];
  // The reply is JSON whose text field holds another JSON string, hence the two calls of
  // stringify. The request is ignored.
  const relay = await localServer((_, response) =>
    response.end(JSON.stringify({ text: JSON.stringify({ sections }) })),
  );
  // Set before openReport starts the program, so the address is in place whenever it is read.
  vi.stubEnv('OSTV_RELAY_URL', relay.url);
  const viewer = await openReport();
  const { page } = viewer;
  await viewer.run(({ Report }, said) => Report.heard(said), SAID.replace(' Срединные структуры не смещены.', ''));
  await viewer.shows('#report-assemble', 'Собрать с AI');
  await page.locator('#report-assemble').click();
  await picture(page, '36-notice', 'dialog[open]');
  await page.locator('dialog .primary').click();
  await viewer.shows('.rep-check', '14 мм');
  await page.$eval('.rep-draft-editor .rep-check', (mark) => mark.scrollIntoView({ block: 'center' }));
  await picture(page, '36-doubt', '#report');
});
