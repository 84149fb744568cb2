/*
 * Switches one window between patients in many ways and checks that nothing of one is shown or
 * stored as another's. Each made-up patient has a mark that recurs in his name, ID and
 * descriptions, so a search for the marks tells whose data is where. The tests act inside the page
 * through `viewer.run` and with a real keyboard and mouse, often without waiting for a change to
 * finish. What was typed or measured is then read from the page, the report store or the notes on
 * disk.
 */
import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test, vi } from 'vitest';
import type { NotesFile } from '../../src/base/records/notes.ts';
import { testFolder } from '../programRig.ts';
import { type StudyDescription, writeStudy } from '../studies/study.ts';
import { type InViewer, startViewer, type ViewerPage } from './viewerPage.ts';

/** All that is recorded of a patient bears his mark. */
const MARKS = ['ALFA', 'BETA', 'GAMMA'];
/**
 * The dose tag gives the `ct-dose` analysis something to show for each patient.
 */
const series = { modality: 'CT', slices: 4, rows: 32, cols: 32, spacing: 1, tags: { CTDIvol: '10' } } as const;
/**
 * The same mark and date give the same uid, so a test can call this again to name a study that is
 * already open: ALFA's default is `1.0.20260301`. Another date makes a second study of the same
 * patient.
 */
const study = (mark: string, date = '20260301'): StudyDescription => ({
  uid: `1.${MARKS.indexOf(mark)}.${date}`,
  patient: { name: mark, id: mark },
  date,
  description: `${mark} chest`,
  series: ['thin', 'thick'].map((name) => ({ ...series, description: `${mark} ${name}` })),
});

/** Each turns the window to another patient; `next` has a study of his that is not on the screen. */
const ROADS: Record<string, (viewer: InViewer, next: string) => unknown> = {
  'the next patient': ({ commandOf }) => commandOf('nextPatient')!.run(),
  'the patient before': ({ commandOf }) => commandOf('prevPatient')!.run(),
  'opening an open study from the list': ({ app, loadPaths }, next) =>
    loadPaths(app.images.filter(({ studyUid }) => studyUid === next).map(({ filePath }) => filePath)),
  'its notes': ({ app }, next) => {
    // The entries of the column are told apart by the patient's name, so the uid is first turned
    // into a name through `app.studies`.
    const entries = [...document.querySelectorAll<HTMLElement>('#series .sc-study')];
    const { patientName } = app.studies.find(({ uid }) => uid === next)!;
    const name = (entry: HTMLElement) => entry.querySelector('.sc-patient-name')!.textContent;
    entries
      .find((entry) => name(entry) === patientName)!
      .querySelector<HTMLElement>('.sc-notes')!
      .click();
  },
  'a series dragged into every viewport': ({ app }, next) => {
    const dragged = app.studies.find(({ uid }) => uid === next)!.series[0]!;
    for (const { canvas } of app.viewports) {
      // Both events must carry the same `DataTransfer`, since the drop reads what the start of the
      // drag has put into it.
      const dataTransfer = new DataTransfer();
      dragged.el!.dispatchEvent(new DragEvent('dragstart', { dataTransfer, bubbles: true }));
      canvas.dispatchEvent(new DragEvent('drop', { dataTransfer, bubbles: true, cancelable: true }));
    }
  },
  'closing the study, and opening it again beside the next': async ({ app, loadPaths, setLayout }) => {
    // The uid and the paths are read before the click, because closing takes the images out of
    // `app.images`. After it `app.active` shows the next patient, and `focusStudy` keeps him in
    // front while the closed study is loaded beside him.
    const closed = app.active!.series!.images[0]!.studyUid;
    const paths = app.images.filter(({ studyUid }) => studyUid === closed).map(({ filePath }) => filePath);
    document.querySelector<HTMLElement>('#series .sc-close-study')!.click();
    await loadPaths(paths, { focusStudy: app.active!.series!.images[0]!.studyUid });
    setLayout('1x2');
  },
};

/**
 * Descriptions start with the mark, so `ALFA thin` gives `ALFA`. A viewport without a series gives
 * an empty string, which is no one's mark.
 */
const active = (viewer: ViewerPage) => viewer.run(({ app }) => app.active?.series?.desc.split(' ')[0] ?? '');

/** Of whom the viewports, the unfolded part of the series column and all the rest of the window speak. */
const namedIn = (viewer: ViewerPage) =>
  viewer.run(({ app }, marks) => {
    // Text that is hidden does not count. Visible text in an unfolded entry goes to `column`.
    // Other text of the series column, which may list several patients, and that of the grid is
    // skipped; the viewports are judged by their series instead.
    const column: string[] = [];
    const rest = [document.title];
    const texts = document.createTreeWalker(document.body, NodeFilter.SHOW_TEXT);
    for (let text = texts.nextNode(); text; text = texts.nextNode()) {
      const { parentElement: holder, textContent } = text as Text;
      if (!holder!.checkVisibility()) continue;
      if (holder!.closest('.sc-entry')) column.push(textContent!);
      else if (!holder!.closest('#series, #grid')) rest.push(textContent!);
    }
    // What stands in an input or a textarea is no text node, so the walk above misses it.
    const fields = [...document.querySelectorAll<HTMLInputElement>('input, textarea')];
    rest.push(...fields.filter((field) => field.checkVisibility()).map(({ value }) => value));
    // The result follows the order of `MARKS` and names each mark once, so lists from different
    // places can be compared directly.
    const named = (all: string[]) => marks.filter((mark) => all.some((text) => text.includes(mark)));
    return {
      viewports: named(app.viewports.map(({ series }) => series?.desc ?? '')),
      column: named(column),
      rest: named(rest),
    };
  }, MARKS);

test('whatever road leads to another patient, all that the window tells is of him', async () => {
  // ALFA has an older study besides his current one, so three patients have four studies open.
  const viewer = await startViewer(...MARKS.map((mark) => study(mark)), study('ALFA', '20240301'));
  const { page, program } = viewer;
  // The rounds go on in the same window, so each starts with the patient that the last one led to,
  // and what earlier rounds left behind is put to the test as well.
  for (const [road, go] of Object.entries(ROADS))
    for (const panel of ['#notes', '#report']) {
      const before = await active(viewer);
      await viewer.run(
        ({ Notes, Report }, notes) => (notes ? Notes.toggle(true) : Report.toggle(true)),
        panel === '#notes',
      );
      // The dose card and the panel must show the old patient before the change; otherwise their
      // speaking of the new one would prove nothing.
      await viewer.run(({ runAnalysis }) => runAnalysis('ct-dose'));
      await viewer.shows('#ct-auto-card:not([hidden])', before);
      await viewer.shows(panel, before);
      if (panel === '#notes') await page.type('#note-text', `${before}. `);
      // ALFA is followed by BETA, BETA by GAMMA and GAMMA by ALFA. The commands for the next and
      // previous patient choose for themselves, so the checks below go by who is active afterwards
      // and not by this value.
      const next = MARKS[(MARKS.indexOf(before) + 1) % MARKS.length]!;
      await viewer.run(go, study(next).uid!);
      // Parts of the window change at different times, so the whole comparison is repeated until
      // it holds. The column may name two patients if the viewports show two, but the rest of the
      // window must name just the active one.
      await vi.waitFor(async () => {
        const now = await active(viewer);
        expect(now, road).not.toBe(before);
        const { viewports, column, rest } = await namedIn(viewer);
        expect({ column, rest }, `${road}, ${panel}`).toEqual({ column: viewports, rest: [now] });
      });
      const now = await active(viewer);
      await viewer.shows(`${panel}:not([hidden])`, now);
    }

  // Notes that are still waiting to be saved have to reach the disk before the files are read.
  await viewer.run(({ Notes }) => Notes.flush());
  for (const mark of MARKS) {
    const file = join(program.platform.paths.userData, 'annotations', `${study(mark).uid}.json`);
    const { note = '' } = JSON.parse(readFileSync(file, 'utf8')) as NotesFile;
    // A note of `ALFA. ALFA. ` becomes empty once ALFA's own sentences are removed. Anything typed
    // for one patient and saved with another would remain.
    expect(note.replaceAll(`${mark}. `, '')).toBe('');
  }
});

test('a name that is being typed stays with its measurement when the doctor turns to another patient, or closes his study', async () => {
  const viewer = await startViewer(study('ALFA'), study('BETA'));
  const { page } = viewer;
  // The paths are taken while both studies are open, as ALFA's are needed again after his study is
  // closed.
  const files = await viewer.run(({ app }) => app.images.map(({ filePath }) => filePath));
  // Leaves the name in the open field without pressing Enter, so that what follows has to save it.
  const type = async (name: string) => {
    await viewer.run(({ Notes }) => Notes.findingShortcut('nameFinding'));
    await page.waitForSelector('.finding-name input');
    await page.keyboard.type(name);
  };
  await viewer.run(({ Notes }) => Notes.toggle(true));
  await viewer.measure(10, 10);
  await type('first');
  await viewer.run(({ commandOf }) => commandOf('nextPatient')!.run());
  await viewer.shows('#notes-study', 'BETA');
  await viewer.run(({ commandOf }) => commandOf('prevPatient')!.run());
  await viewer.shows('#measure-list b', 'first');
  await page.click('#measure-list [data-action="nameFinding"]');
  await page.keyboard.type('second');
  await page.click('#series .sc-close-study');
  await viewer.shows('#notes-study', 'BETA');
  // Both studies' files are passed, and the focus goes to ALFA, whose closed study must return
  // with the name that was unfinished at its closing.
  await viewer.run(({ loadPaths }, paths) => loadPaths(paths, { focusStudy: '1.0.20260301' }), files);
  await viewer.shows('#measure-list b', 'second');

  await viewer.settled();
  await viewer.measure(10, 20);
  // Places count from 0. Naming the second measurement while the first name is still in its field
  // must keep `third` with the first.
  const nameOf = (place: number) => page.click(`[data-place="${place}"] [data-action="nameFinding"]`);
  await nameOf(0);
  await page.keyboard.type('third');
  await nameOf(1);
  await viewer.shows('#measure-list b', 'third');
});

test('what is being typed while the next patient is opened stays with the last one, and picks no tool', async () => {
  const viewer = await startViewer(study('ALFA'));
  const { page, program } = viewer;
  // BETA is written to disk but not opened yet, so the first change of patient has to load him
  // while the typing goes on.
  const beta = await writeStudy(testFolder(), study('BETA'));
  const files = { ALFA: await viewer.run(({ app }) => app.images.map(({ filePath }) => filePath)), BETA: beta.files };
  await page.setViewport({ width: 1600, height: 900 });
  await viewer.run(async ({ Notes, Report }) => {
    localStorage.setItem('osr_report_simple', '0');
    Notes.toggle(true);
    await Report.toggle(true);
  });
  const tools = await viewer.run(({ app }) => app.tools);
  // Even rounds type for ALFA and odd ones for BETA, and the round's number is part of the text.
  // So `ALFA0` belongs in the note, `BETA1` and `BETA3` in the report and `ALFA2` in a text mark
  // on the picture.
  for (const [i, field] of ['#note-text', '.active > .rep-said', '.text-note', '#report-typed'].entries()) {
    const [now, next] = i % 2 ? (['BETA', 'ALFA'] as const) : (['ALFA', 'BETA'] as const);
    await viewer.shows('#report-study', now);
    await page.waitForSelector('.active > .rep-said');
    // This field does not exist until a click on the picture with the text tool creates it.
    if (field === '.text-note') {
      await viewer.run(({ app }) => {
        app.tools.left = 'text';
      });
      await viewer.settled();
      await viewer.click(0, [10, 10]);
      await page.waitForSelector('.text-note:focus');
    } else await page.click(field);
    await page.keyboard.type(`${now}${i}`);
    // The opening is not awaited. Keys keep coming until the active patient changes, and twelve
    // more follow, when the old field may be gone and a stray `k` could reach the new patient or
    // act as a shortcut.
    program.viewerOpening.open(files[next], { focusStudy: study(next).uid });
    while ((await active(viewer)) === now) await page.keyboard.type('k');
    await page.keyboard.type('kkkkkkkkkkkk');
    // The round with the text mark changes the left tool, so it is put back before the next one.
    await viewer.run(({ app }, { left }) => {
      app.tools.left = left;
    }, tools);
  }
  const typedFor = (mark: string) =>
    viewer.run(async ({ Notes, app }, uid) => {
      const file = await api.report.load(uid);
      const sections = file && 'sections' in file ? file.sections : [];
      return {
        note: Notes.noteOf(uid),
        // What looks like an order comes back in the line that it was typed into.
        report: [...sections.map(({ said }) => said), localStorage.getItem(`kvt_typed_${uid}`)]
          .filter(Boolean)
          .join(' '),
        marks: [...app.measures.values()].flat().map((mark) => mark.type === 'text' && mark.text),
        keys: Notes.keysOf(uid),
      };
    }, study(mark).uid!);
  // The marks are read from the whole window and not by uid, so the same single mark is expected
  // in both answers. The number of `k` that still reached a field depends on timing and is left
  // open.
  const marks = [expect.stringMatching(/^ALFA2k*$/)];
  const note = expect.stringMatching(/^ALFA0k*$/);
  // The images are there before the notes and the report.
  await expect.poll(() => typedFor('ALFA')).toEqual({ note, report: '', marks, keys: [] });
  // The two pieces of BETA's report were typed in separate rounds and may be parted by a line
  // break or punctuation, but nothing of ALFA's may stand between them.
  const report = expect.stringMatching(/^BETA1k*(?:<br>|\W)+BETA3k*\W*$/);
  await expect.poll(() => typedFor('BETA')).toEqual({ note: '', report, marks, keys: [] });
});

test('an offer or a question leaves with its patient, also one that still waits for the database', async () => {
  const viewer = await startViewer(study('ALFA', '20240301'), study('ALFA'), study('BETA'));
  // ALFA's study of 2024 is left out, so after the clearing the program can know of it from its
  // database and offer it.
  const files = await viewer.run(
    ({ app }, uids) =>
      uids.map((uid) => app.images.filter(({ studyUid }) => studyUid === uid).map(({ filePath }) => filePath)),
    ['BETA', 'ALFA'].map((mark) => study(mark).uid),
  );
  /** Opens both patients, and may go on to the first before the database has told of the second's earlier study. */
  const open = (goOn: boolean) =>
    viewer.run(
      async ({ clearStudy, loadPaths, commandOf }, [beta, alfa], turn) => {
        clearStudy('');
        await loadPaths(beta!);
        await loadPaths(alfa!);
        if (turn) commandOf('nextPatient')!.run();
      },
      files,
      goOn,
    );
  const OFFER = 'другое исследование';
  const offered = () => viewer.run((_, text) => document.getElementById('toast')!.textContent!.includes(text), OFFER);
  // First the ordinary case: the offer appears, and a question to confirm is opened as well.
  // Seeing both is needed, as their absence after the change would otherwise mean nothing.
  await open(false);
  await viewer.shows('#toast', OFFER);
  await viewer.run(({ commandOf }) => commandOf('startOver')!.run());
  await viewer.shows('.qz-confirm', 'Вернуть исследование к началу?');
  await viewer.run(({ commandOf }) => commandOf('nextPatient')!.run());
  expect(await offered()).toBe(false);
  expect(await viewer.page.$('.qz-confirm')).toBe(null);

  // Now the doctor goes on as soon as ALFA is loaded, when the offer may not have come yet. A late
  // answer must not bring it up beside BETA.
  await open(true);
  // Answered after the question that the offer waits for.
  await viewer.window.evaluate(`api.db.ofPatient({ patientId: 'ALFA', patientName: 'ALFA', birth: '' })`);
  await viewer.settled();
  expect(await offered()).toBe(false);
});

test('a comparison that is still being opened does not call the doctor back from the next patient', async () => {
  const viewer = await startViewer(study('ALFA', '20240301'), study('ALFA'), study('BETA'));
  await viewer.run(
    async ({ app, clearStudy, loadPaths }, uids) => {
      // The paths of both studies are collected before `clearStudy` empties the list. BETA is
      // loaded first and ALFA second, which leaves ALFA in front with his older study on offer.
      const files = uids.map((uid) =>
        app.images.filter(({ studyUid }) => studyUid === uid).map(({ filePath }) => filePath),
      );
      clearStudy('');
      for (const paths of files) await loadPaths(paths);
    },
    ['BETA', 'ALFA'].map((mark) => study(mark).uid),
  );
  // Accepting the offer starts loading the older study, and the next command leaves for BETA
  // without waiting for it.
  await viewer.page.locator('#toast .primary').click();
  await viewer.run(({ commandOf }) => commandOf('nextPatient')!.run());
  // Three open studies mean that the older one has arrived. Before that, BETA being active would
  // not show that the arrival leaves him alone.
  await viewer.until(({ app }) => app.studies.length === 3);
  await viewer.run(({ loadPaths }) => loadPaths([], { appendStudy: '' }));
  await viewer.settled();
  expect(await active(viewer)).toBe('BETA');
  expect(await viewer.run(({ app }) => app.compare)).toBeNull();
});

test('a study that was left with another patient beside it comes back with its own viewport active', async () => {
  const viewer = await startViewer(study('ALFA'), study('BETA'));
  const shown = () => viewer.run(({ app }) => app.viewports.map(({ series }) => series?.desc));
  // BETA's series is placed as a guest in ALFA's second viewport and made active, so at the moment
  // of leaving the active viewport is not ALFA's own.
  await viewer.run(({ app, setActive, allSeries }) => {
    const guest = app.viewports[1]!;
    guest.setSeries(allSeries().find(({ desc }) => desc.startsWith('BETA'))!);
    setActive(guest);
  });
  const left = await shown();
  expect(left).toEqual(['ALFA thin', 'BETA thin']);
  await viewer.run(({ commandOf }) => commandOf('nextPatient')!.run());
  // The guest was active on leaving, yet ALFA's own viewport must be active on return. The layout
  // itself, guest included, has to be the same as before.
  await viewer.until(({ app }) => app.active?.series?.desc === 'ALFA thin');
  await expect.poll(() => shown()).toEqual(left);
});
