/*
 * Fills in a report by spoken phrases and takes pictures of its templates, its menus and the
 * assistant beside it. openReport prepares a viewer with the report open, with or without the
 * assistant column. The phrases go straight to the report as recognised text, so no microphone is
 * needed. What a phrase does depends on those before it, which makes their order part of both
 * tests.
 */
import { test, vi } from 'vitest';
import { localServer } from '../../test/localServer.ts';
import { startViewer, type ViewerPage } from '../../test/program/viewerPage.ts';
import { picture, standardSize } from './picture.ts';
import { brainMri } from './studies.ts';

async function openReport(withAssistant: boolean): Promise<ViewerPage> {
  const study = brainMri();
  const viewer = await startViewer({ ...study, series: study.series.slice(0, 1) });
  await standardSize(viewer.page);
  // The settings are stored before the report is opened, so that it finds them when it starts.
  // They are strings because localStorage holds nothing else. The side is passed in as an argument
  // since the function runs in the page.
  await viewer.run(
    async ({ Report }, side) => {
      Object.assign(localStorage, { osr_report_simple: '0', osr_report_side: side });
      await Report.toggle(true);
    },
    withAssistant ? '1' : '0',
  );
  return viewer;
}

async function say(viewer: ViewerPage, ...phrases: string[]): Promise<void> {
  // One phrase at a time, each awaited, so a phrase meets the report as the one before left it.
  for (const phrase of phrases) await viewer.run(({ Report }, text) => Report.heard(text), phrase);
}

/** Ends the smooth scrolling with this element at the top of the text. */
const showAtTop = ({ page }: ViewerPage, selector: string) =>
  page.$eval(selector, (element) => element.scrollIntoView({ block: 'start', behavior: 'instant' }));

test('the report and its templates', async () => {
  const viewer = await openReport(false);
  const { page } = viewer;
  await picture(page, '34-template', '#report');

  await say(viewer, 'В левой височной доле зона повышенного сигнала на Т2-ВИ.', 'Желудочки');
  // Hands over a length of 5.2 as if it had been measured on the slice now shown. The reference is
  // built from the active viewport, so it points to an image that exists.
  await viewer.run(({ Report, app }) => {
    const { series, orientation, slab, index } = app.active!;
    const ref = { seriesUid: series!.uid, orientation, slab, index };
    Report.receiveMeasurement({ study: app.studies[0]!.uid, ref, vals: [5.2], angle: false });
  });
  await showAtTop(viewer, '.rep-section:has(.rep-struck)');
  await picture(page, '34-written', '#report');
  // Opens the menu over the report; Escape closes it again before the template button is used.
  await page.click('#report-more');
  await picture(page, '34-more', '#report');
  await page.keyboard.press('Escape');

  await page.click('#report-template');
  await picture(page, '35-list', '.rep-templates');
  await page.click('.rep-templates summary');
  // A browser without a desktop has no global keys, and says so.
  await page.addStyleTag({ content: '.rep-paste > .rep-problem { display: none }' });
  await picture(page, '35-tools', '.rep-templates');
  await page.locator('::-p-text(Править названия и состав разделов)').click();
  await picture(page, '35-editing', '#report');
});

test('the assistant', async () => {
  // The column is there only where a model can be reached; nothing is asked of it here.
  vi.stubEnv('OSTV_RELAY_URL', (await localServer((_, response) => response.end())).url);
  const viewer = await openReport(true);
  const { page } = viewer;
  await viewer.shows('#report-assist', 'Головной мозг');
  await picture(page, '37-findings', '#report');

  // The first phrase names the finding, the second asks to remove the template, and the third
  // gives two sizes. The draft shows these as "32 × 21", which is what the next line waits for.
  await say(viewer, 'острый инфаркт в левой височной доле', 'убери шаблон', '32 на 21');
  await viewer.shows('.rep-draft', '32 × 21');
  await page.click('.assist-row[name="basin"]');
  await showAtTop(viewer, '.has-draft');
  await picture(page, '37-list', '#report');

  // Adds the third size, the vessel territory and the signal, then confirms the finding and asks
  // for the conclusion. The conclusion comes last because it is drawn from what has been said
  // before.
  await say(viewer, 'высота 24', 'бассейн СМА', 'флэр повышен', 'подтверждаю', 'заключение');
  await viewer.shows('.conclusion', 'Острый ишемический инфаркт');
  // Scrolls the list of the assistant to its end and then the report to its conclusion, so the
  // picture has the latest part of both.
  await page.$eval('.assist-scroll', (list) => list.scrollTo(0, list.scrollHeight));
  await showAtTop(viewer, '.conclusion');
  await picture(page, '37-conclusion', '#report');
});
