/*
 * Checks which of several studies the open report belongs to while the doctor looks at others, and
 * that phrases, sizes, drafts and undo steps stay with their own study. The tests start a viewer
 * with two or three studies, turn it by clicking an image, loading from the list or pressing the
 * panel's button, and compare the study named in #report-study with the text of the report.
 * Looking at a study and reporting on it are separate states: app.active follows the click,
 * whereas the report follows rules of its own. The helpers wait until the viewer has taken in a
 * change, since a phrase sent too early could reach the wrong report.
 */
import { expect, test, vi } from 'vitest';
import { localServer } from '../localServer.ts';
import { startViewer, type ViewerPage } from './viewerPage.ts';

const SERIES = [{ slices: 3, rows: 64, cols: 64, spacing: 1 }];
const PATIENT = { name: 'Иванов^Иван', id: '7', birth: '19700101' };

const reportText = (viewer: ViewerPage) => viewer.run(({ Report }) => Report.text());

/** Activates the viewport of a study by a click on its image, and gives its place. */
async function clickInto(viewer: ViewerPage, date: string): Promise<number> {
  // Looks up the viewport by the date of its study, so the dates within a test must differ. A
  // viewport without a series matches nothing, and if no viewport shows the study the place is -1.
  const place = await viewer.run(
    ({ app }, wanted) =>
      app.viewports.findIndex(({ series }) =>
        app.studies.some((study) => study.date === wanted && study.series.includes(series!)),
      ),
    date,
  );
  await viewer.click(place, [50, 50]);
  // Callers act on the active viewport next, so the click must have taken effect before this
  // returns.
  await viewer.until(({ app }, wanted) => app.active === app.viewports[wanted], place);
  return place;
}

/**
 * Draws a horizontal line in the study of the given date. With a pixel spacing of 1 its length in
 * pixels is its size: from x 10 to x 22 for 12 mm.
 */
async function measure(viewer: ViewerPage, date: string, mm: number): Promise<void> {
  const place = await clickInto(viewer, date);
  await viewer.run(({ app }) => {
    app.tools.left = 'length';
  });
  await viewer.drag(place, [
    [10, 20],
    [10 + mm, 20],
  ]);
  // Puts the left button back to another tool, so that later clicks and drags draw no further
  // line.
  await viewer.run(({ app }) => {
    app.tools.left = 'wl';
  });
}

test('a look at a prior study leaves the report, its measurements and the paste key with the study being reported', async () => {
  vi.stubEnv('OSTV_SPEECH_TEST', '1');
  // The earlier one comes from another clinic.
  const viewer = await startViewer(
    {
      patient: { ...PATIENT, name: 'IVANOV^IVAN', id: 'A-7/24' },
      date: '20240301',
      description: 'Earlier',
      series: SERIES,
    },
    { patient: PATIENT, date: '20260301', description: 'Present', series: SERIES },
  );
  const { page } = viewer;
  const pasted = async () => ((await viewer.window.evaluate('api.report.testKey()')) as { text: string }).text;
  await viewer.showAllSeries();
  await clickInto(viewer, '20240301');
  await viewer.run(() => localStorage.setItem('osr_report_simple', '0'));
  await viewer.run(({ Report }) => Report.toggle(true));
  await page.waitForSelector('.rep-section');
  await viewer.settled();
  // The older one is there for comparison, whichever was clicked last.
  await viewer.shows('#report-study', 'Present');

  // The corner's notices stay beside the panel.
  const [notice, panel] = await viewer.run(() => {
    // The notice is shown by force, since nothing in this test would raise one at this moment.
    Object.assign(document.getElementById('toast')!, { hidden: false, textContent: 'Notice' });
    // toJSON makes plain objects of the rectangles, which can be handed from the page to the test.
    return ['#toast', '#report'].map((css) => document.querySelector(css)!.getBoundingClientRect().toJSON() as DOMRect);
  });
  // A hidden notice has an empty rectangle at 0, which would pass the next check without proving
  // anything.
  expect(notice!.width).toBeGreaterThan(0);
  expect(notice!.right).toBeLessThanOrEqual(panel!.left);

  // Nobody has read its ready text yet.
  const notify = vi.spyOn(viewer.program.platform, 'notify');
  await pasted();
  expect(notify.mock.lastCall![0].body).toMatch(/Иванов.* · В описании пока только готовый текст/);

  await viewer.run(({ Report }) => Report.heard('киста'));
  // This size belongs to the prior study. It must neither land between the two phrases nor be
  // offered for the present report, whereas the 15 mm measured in the present study is offered.
  await measure(viewer, '20240301', 12);
  await viewer.run(({ Report }) => Report.heard('плотная'));
  await viewer.shows('#report-study', 'Present');
  await expect.poll(() => reportText(viewer)).toMatch(/киста.* плотная/i);
  expect(await page.$('#report-waiting:not([hidden])')).toBe(null);
  await measure(viewer, '20260301', 15);
  await viewer.shows('#report-waiting', '15 мм');
  // The button for turning the report has no use while the active image belongs to the study being
  // reported.
  expect(await page.$('#report-turn:not([hidden])')).toBe(null);

  await clickInto(viewer, '20240301');
  // The active image is the prior study's again, and the key still has to deliver the present
  // report.
  await vi.waitFor(async () => expect(await pasted()).toMatch(/киста/i));
  await page.type('#report-typed', 'кальцинат');
  // The report changes its study only on this button. The click on the present image further down
  // leaves it with the earlier study.
  await page.click('#report-turn');
  await viewer.shows('#report-study', 'Earlier');
  await expect.poll(() => reportText(viewer)).not.toMatch(/киста/i);
  await clickInto(viewer, '20260301');
  await viewer.shows('#report-study', 'Earlier');
  // The phrase that was not entered yet stayed with the report that it was typed for.
  await page.click('#report-turn');
  await viewer.shows('#report-study', 'Present');
  await vi.waitFor(async () => expect(await reportText(viewer)).toMatch(/кальцинат/i));

  // What looks like an order is not carried out, and not lost either.
  const typed = () => page.$eval('input#report-typed', ({ value }) => value);
  await page.type('#report-typed', 'сотри это');
  await clickInto(viewer, '20240301');
  await page.click('#report-turn');
  await viewer.shows('#report-study', 'Earlier');
  // The line for typed phrases belongs to the report too: the other study starts with an empty
  // one, and the words return with their own report.
  expect(await typed()).toBe('');
  await clickInto(viewer, '20260301');
  await page.click('#report-turn');
  await viewer.shows('#report-study', 'Present');
  await expect.poll(typed).toBe('сотри это');
  expect(await reportText(viewer)).toMatch(/кальцинат/i);
});

const openFromList = (viewer: ViewerPage, description: string) =>
  viewer.run(async ({ app, loadPaths, saveSession }, wanted) => {
    // Turns the window by loading the files of one study, collected from app.images by its uid.
    // The session is saved first, before the load changes what the window shows.
    saveSession();
    const { uid } = app.studies.find(({ desc }) => desc === wanted)!;
    const files = app.images.filter(({ studyUid }) => studyUid === uid).map(({ filePath }) => filePath);
    await loadPaths(files, { focusStudy: uid });
  }, description);

test('the report goes with the study that the window is turned to, never to an earlier one, and its line tells two of a day apart', async () => {
  const study = (date: string, description: string) => ({
    patient: PATIENT,
    date,
    description,
    series: [{ ...SERIES[0]!, modality: 'CT' as const }],
  });
  const viewer = await startViewer(
    study('20240301', 'Earlier'),
    study('20260301', 'Chest'),
    study('20260301', 'Abdomen'),
  );
  await openFromList(viewer, 'Earlier');
  await viewer.run(() => localStorage.setItem('osr_report_simple', '0'));
  await viewer.run(({ Report }) => Report.toggle(true));
  await viewer.shows('#report-study', '01.03.2024 · Earlier');
  // Each row gives the study opened, the study the report must then name, and a phrase for it. In
  // the fourth row the earlier study is opened but the report stays with the chest, so that phrase
  // belongs there.
  for (const [opened, reported, phrase] of [
    ['Chest', 'CT Chest', 'кальцинат'],
    ['Abdomen', 'CT Abdomen', 'стеатоз'],
    ['Chest', 'CT Chest', 'кальцинат'],
    ['Earlier', 'CT Chest', 'кальцинат'],
    ['Abdomen', 'CT Abdomen', 'стеатоз'],
  ] as const) {
    await openFromList(viewer, opened);
    // The report's line alone would not do as a signal: in the fourth row it reads «CT Chest»
    // before the study is opened as well.
    await viewer.until(({ app }, shown) => app.active?.image?.studyDesc === shown, opened);
    await viewer.shows('#report-study', reported);
    await viewer.page.waitForSelector('.rep-section');
    await viewer.run(({ Report }, said) => Report.heard(said), phrase);
  }
  // The abdomen was opened twice and got its phrase each time, so two are expected. The s flag
  // lets them stand on different lines.
  expect(await reportText(viewer)).toMatch(/стеатоз.*стеатоз/is);
  expect(await reportText(viewer)).not.toMatch(/кальцинат/i);
  await viewer.shows('#series .sc-study:has(.sc-entry.active)', 'CT Abdomen');
  await viewer.shows('.vh-study', 'CT Abdomen');
});

test('a current study beside an earlier one takes the report, until the doctor asks for the earlier one', async () => {
  const viewer = await startViewer(
    { patient: PATIENT, date: '20240301', description: 'Earlier', series: SERIES },
    { patient: PATIENT, date: '20260301', description: 'Present', series: SERIES },
  );
  await openFromList(viewer, 'Earlier');
  await viewer.run(({ Report }) => Report.toggle(true));
  await viewer.shows('#report-study', 'Earlier');
  // The comparison brings in the newer study, and the report moves to it without being asked.
  await viewer.page.click('#btn-compare');
  await viewer.shows('#report-study', 'Present');
  await viewer.page.click('#report-turn');
  await viewer.shows('#report-study', 'Earlier');
  // After the doctor has asked for the earlier study, a click on the newer image no longer takes
  // the report away.
  await clickInto(viewer, '20260301');
  await viewer.shows('#report-study', 'Earlier');
  await viewer.run(({ commandOf }) => commandOf('reportFrames')!.run());
  await viewer.page.waitForSelector('.rep-frames');
  // The doctor looks at it already, and yet asks for it.
  await openFromList(viewer, 'Present');
  await viewer.shows('#report-study', 'Present');
  // Its key images are others.
  await viewer.page.waitForSelector('.rep-frames', { hidden: true });
});

test('a draft that is ready after the doctor went on to the next patient waits in its own report', async () => {
  // Answers of the local server are kept here unsent, so that the test decides when the draft is
  // ready.
  const held: (() => void)[] = [];
  const pieces = [{ h: 'Киста правой почки 12 мм', t: 'Киста правой почки 12 мм.', to: [3] }];
  const relay = await localServer((_request, response) => {
    // The answer is JSON whose text field is itself a JSON string, hence the two calls of
    // stringify.
    held.push(() => response.end(JSON.stringify({ text: JSON.stringify({ p: pieces }) })));
  });
  // Set before the viewer starts, so that it sends its requests to the local server.
  vi.stubEnv('OSTV_RELAY_URL', relay.url);
  const viewer = await startViewer(
    { patient: { name: 'Первый', id: '1' }, series: SERIES },
    { patient: { name: 'Второй', id: '2' }, series: SERIES },
  );
  const turnTo = async (name: string) => {
    await viewer.run(
      ({ app, showStudy }, wanted) => showStudy(app.studies.find(({ patientName }) => patientName === wanted)!),
      name,
    );
    await viewer.shows('#report-study', name);
    // The line names the next patient before the report has been read.
    await viewer.page.waitForSelector('.rep-section');
  };
  await viewer.run(({ Report }) => Report.toggle(true));
  await turnTo('Первый');
  await viewer.run(({ Report }) => Report.heard('Киста правой почки 12 мм'));
  await viewer.page.locator('#report-assemble').click();
  await viewer.page.locator('dialog .primary').click();
  // The request must have arrived before the patient is changed, or the draft would not be under
  // way for the first one.
  await vi.waitUntil(() => held.length > 0);

  await turnTo('Второй');
  await viewer.run(({ Report }) => Report.heard('Печень не увеличена'));
  for (const answer of held) answer();
  // The button is enabled again once the draft has been dealt with, so what is checked afterwards
  // is the final state.
  await viewer.until(() => !document.querySelector<HTMLButtonElement>('#report-assemble')!.disabled);
  // It is on the disk already, should the window close before the doctor comes back.
  const kept = `api.report.load(app.studies.find(({ patientName }) => patientName === 'Первый').uid)`;
  // The piece was addressed to section 3 and is stored under the key 2. Polling allows for the
  // time the saving takes.
  await vi.waitFor(async () =>
    expect(JSON.stringify(await viewer.window.evaluate(kept))).toContain('"secs":{"2":"Киста правой почки 12 мм."'),
  );
  // The second patient's report is open, and the first one's draft must not show in it.
  expect(await viewer.page.$('.assembled > .rep-said')).toBe(null);
  // The steps of the first report are not for undoing here.
  await viewer.page.click('#report-undo');
  // The click on undo has taken back the one phrase of this report. The spoken order then has to
  // find nothing, which shows that no step of the first patient is within reach.
  await viewer.run(({ Report }) => Report.heard('отмени'));
  await viewer.shows('#status', 'Отменять в описании нечего');
  await turnTo('Первый');
  await viewer.shows('.assembled > .rep-said', 'Киста правой почки 12 мм.');
});
