/*
 * Runs the program on phantom studies written to disk and checks what leaves it: pictures, videos,
 * DICOM files, clipboard copies, prints and a medium with a viewer of its own. The system's edges
 * are replaced: dialogs answer with a test folder, clipboard pictures are caught by a spy, and a
 * print goes to a PDF named by an environment variable. The tests read the results back from disk,
 * or patch the page's canvas to record the texts drawn on pictures. Work goes on after a command
 * has returned, so the helpers wait for a status text, a file or a closed window before the next
 * step. A dialog must be open before anything is chosen in it, and a print must have ended before
 * another is asked for.
 */
import { readdirSync, readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { pathToFileURL } from 'node:url';
import { ALL_FORMATS, BufferSource, Input } from 'mediabunny';
import puppeteer, { type Page } from 'puppeteer-core';
import { expect, onTestFinished, test, vi } from 'vitest';
import { findBrowser } from '../../src/platform/browser/findBrowser.ts';
import type { Program } from '../../src/shell/main/program.ts';
import { WAIT_MS } from '../limits.ts';
import { testFolder } from '../programRig.ts';
import { sphere } from '../studies/phantoms.ts';
import { type StudyDescription, writeStudy } from '../studies/study.ts';
import { testDisk } from '../testDisk.ts';
import { colourIn, copiedBy } from './copiedPicture.ts';
import { runProgram } from './runProgram.ts';
import { newViewer } from './sharedViewer.ts';
import { pageOf, startViewer, type ViewerPage } from './viewerPage.ts';

/**
 * For polling files, windows and spies: looks again after 30 ms and gives up after WAIT_MS.
 */
const WAIT = { timeout: WAIT_MS, interval: 30 };
/**
 * The surname comes back in lower case in some series descriptions below, so that de-identifying
 * has to find it there too, whatever its case.
 */
const patient = { name: 'IVANOV^IVAN', id: 'P-778899' };
const phantom = sphere([0, 0, 0], 60, { value: 800 });

/** The system's dialogs answer with a folder of the test. */
function chooseFolder({ platform }: Program): string {
  const folder = testFolder();
  // Answers all later calls with the same folder, so the results of several exports in one test
  // lie side by side in it.
  vi.spyOn(platform.dialogs, 'openFolder').mockResolvedValue(folder);
  // The name takes the first extension of the first filter that the program offers. Tests
  // therefore look for a file that starts with "saved" instead of naming its type.
  vi.spyOn(platform.dialogs, 'saveFile').mockImplementation(async (_, { filters }) =>
    join(folder, `saved.${filters![0]!.extensions[0]}`),
  );
  return folder;
}

/** White over the first eight columns and rows, as scanners write a name there. */
const overlay: StudyDescription['tags'] = {
  '60000010': { vr: 'US', value: 8 },
  '60000011': { vr: 'US', value: 8 },
  '60000050': { vr: 'SS', value: [1, 1] },
  '60003000': { vr: 'OW', value: new Uint8Array(8).fill(255) },
};

/** The brightness of a picture's first corner. */
const cornerOf = async (page: Page, picture: Uint8Array) => (await colourIn(page, picture, [0.03, 0.03]))[0]!;

/**
 * A PNG begins with 8 bytes of signature, then the length and the type of its header chunk at 4
 * bytes each. So the width stands at byte 16 and the height at byte 20, both big-endian.
 */
const pngSize = (png: Uint8Array) => [16, 20].map((at) => Buffer.from(png).readUInt32BE(at));
const choose = (page: Page, name: string, value: string) => page.click(`[name=${name}][value="${value}"]`);

/**
 * Needs the export dialog to be open already. It stays open afterwards, after an error too, so a
 * test can change one choice and run again.
 */
async function runExport(viewer: ViewerPage, result: string): Promise<void> {
  await viewer.page.click('#exp-go');
  await viewer.shows('#exp-state', result);
}

/**
 * Sends the menu's message straight to the viewer's page, so a viewer window must exist. Waiting
 * for the open attribute keeps the clicks that follow from coming before the dialog.
 */
async function openDialog({ program, page }: ViewerPage): Promise<void> {
  program.bridge.send(program.windows.viewerTarget()!, 'onMenu', 'export');
  await page.waitForSelector('#export-dialog[open]');
}

/** Waits for the end of a print. The viewer ignores whoever asks for another one before it has heard of that. */
async function printedInto(pdf: string, { page, program }: ViewerPage): Promise<void> {
  // Reading throws while there is no file yet, and the check fails while it doesn't begin as a
  // PDF. Both just make waitFor try again.
  await vi.waitFor(() => {
    expect(readFileSync(pdf, 'latin1')).toMatch(/^%PDF/);
    // The file can be there while the print window still is, so its going is awaited as well.
    expect(program.platform.windows().some(({ role }) => role === 'print')).toBe(false);
  }, WAIT);
  // Answered after the print.
  await page.evaluate('api.settings.zoom()');
}

/** The page that a command prints. */
async function printedBy(viewer: ViewerPage, command: string): Promise<string> {
  // A new folder for each call: the PDF of an earlier print would otherwise satisfy the wait at
  // once.
  const pdf = join(testFolder(), 'print.pdf');
  vi.stubEnv('OSTV_PRINT_PDF', pdf);
  let page = '';
  const { platform } = viewer.program;
  const { createWindow } = platform;
  // Once matters when a test prints repeatedly. The function kept above is then already this spy,
  // and calling it has to fall through to the real one instead of coming back here without end.
  vi.spyOn(platform, 'createWindow').mockImplementationOnce((options) => {
    // Read before the window is made, so the result doesn't depend on what becomes of the page's
    // file after the print.
    page = readFileSync(new URL(options.page), 'utf8');
    return createWindow(options);
  });
  // The command's promise is dropped on purpose, so this returns before the print is done. The
  // wait for its end is left to printedInto.
  await viewer.run(({ commandOf }, id) => void commandOf(id)!.run(), command);
  await printedInto(pdf, viewer);
  return page;
}

/**
 * Takes the data between "base64," and the closing quote, so the pictures come in the order in
 * which they stand on the page.
 */
const picturesOf = (page: string) =>
  [...page.matchAll(/base64,([^"]+)/g)].map(([, data]) => Buffer.from(data!, 'base64'));

// One dialog goes through all its formats in turn, so each block starts from the choices that the
// block before it left.
test('the dialog writes a range as pictures, a study by series, a video and de-identified files', async () => {
  const viewer = await newViewer({
    patient,
    series: [
      { number: 5, description: 'Knee ivanov', slices: 14, cols: 256, rows: 128, spacing: [2, 1], phantom },
      { number: 7, description: 'T1/T2', slices: 2, phantom },
      { number: 7, description: 'T1/T2', slices: 2, plane: 'coronal', phantom },
    ],
  });
  const { page, program } = viewer;
  const out = chooseFolder(program);
  await viewer.showAllSeries();
  // Replaces the method for the whole page. Canvases in the document are the viewports on the
  // screen, so those outside it are taken for exported pictures. The original is still called, or
  // the pictures would lose their texts.
  await viewer.run(() => {
    const written: [string, number, number][] = [];
    const { fillText } = CanvasRenderingContext2D.prototype;
    CanvasRenderingContext2D.prototype.fillText = function (text, x, y) {
      if (!this.canvas.isConnected) written.push([text, x, y]);
      fillText.call(this, text, x, y);
    };
    // Made global because the list is read later by a string that is evaluated in the page.
    Object.assign(globalThis, { written });
  });
  await openDialog(viewer);
  await choose(page, 'exp-what', 'range');
  await choose(page, 'exp-format', 'png');
  // The series has 14 slices, so 10 to 15 must be refused. With 12 as the last, both ends count
  // and three files come out.
  await page.locator('#exp-first').fill('10');
  await page.locator('#exp-last').fill('15');
  await runExport(viewer, 'Ошибка: Укажите первый и последний срез');
  await page.locator('#exp-last').fill('12');
  // The series number is padded to three digits, and the surname in the description has become
  // ANON.
  await runExport(viewer, 'Готово: 3 PNG в «005 Knee ANON»');
  expect(readdirSync(join(out, '005 Knee ANON'))).toEqual(['010.png', '011.png', '012.png']);
  // 128 rows of 2 mm and 256 columns of 1 mm are both 256 mm long, so the picture has to be square
  // although the pixels aren't.
  expect(pngSize(readFileSync(join(out, '005 Knee ANON/010.png')))).toEqual([512, 512]);
  // On a picture of 512 the letter A stands at the middle of the upper side, R at the middle of
  // the left one and the slice number near the lower left corner. Other texts may be there too.
  expect(await page.evaluate('written')).toEqual(
    expect.arrayContaining([
      ['A', 256, 16],
      ['R', 8, 256],
      ['10 / 14', 8, 505.6],
    ]),
  );

  await choose(page, 'exp-what', 'study');
  await choose(page, 'exp-format', 'jpeg');
  // 14 + 2 + 2 slices make 18 pictures.
  await runExport(viewer, 'Готово: 18 JPEG в «Phantom 31.01.2024»');
  // The slash can't stand in a folder's name and becomes an underscore. The last two series share
  // number and description, so the second gets "(2)" and doesn't write over the first.
  expect(readdirSync(join(out, 'Phantom 31.01.2024'))).toEqual(['005 Knee ANON', '007 T1_T2', '007 T1_T2 (2)']);

  // A study makes no video, so the choice falls back to the series.
  await choose(page, 'exp-format', 'video');
  await runExport(viewer, 'Видео сохранено: saved.');
  const saved = readFileSync(join(out, readdirSync(out).find((name) => name.startsWith('saved'))!));
  const track = await new Input({ source: new BufferSource(saved), formats: ALL_FORMATS }).getPrimaryVideoTrack();
  // One picture for each of the 14 slices. At 1.4 seconds in all, each is shown for a tenth of a
  // second.
  expect((await track!.computePacketStats()).packetCount).toBe(14);
  expect(await track!.computeDuration()).toBeCloseTo(1.4);

  await choose(page, 'exp-format', 'dicom');
  await page.locator('#exp-id').fill('CASE-1');
  await runExport(viewer, 'Готово: 14 файлов (обезличено)');
  // Read as latin1, each byte becomes one character, so plain text can be looked for inside a
  // binary file.
  expect(readFileSync(join(out, 'ANON CASE-1/S0005/IM0001.dcm'), 'latin1')).toContain('Knee ANON');

  // From here the viewport shows a plane that was computed from the series. It can still become a
  // video, but not a DICOM file.
  await viewer.run(({ app }) => app.viewports[0]!.setOrientation('coronal'));
  await viewer.settled();
  await choose(page, 'exp-format', 'video');
  await runExport(viewer, 'Видео сохранено: saved.');
  // The plane's images have no files, and those of the series show other places.
  await choose(page, 'exp-format', 'dicom');
  await choose(page, 'exp-what', 'image');
  await runExport(viewer, 'Ошибка: У этого снимка нет своего файла DICOM');
  await page.keyboard.press('Escape');
  await page.waitForSelector('#export-dialog', { hidden: true });
  // The video went through all slices of the plane, of which only some are kept.
  await viewer.run(({ app, Notes }) => Notes.toggleKey(app.viewports[0]));
  await viewer.shows('#status', 'Ключевое изображение');
});

// Ends the program's work in the middle of an export of 40 pictures, in two ways, and counts the
// files once the window is gone.
test.each(['closing the window', 'quitting'])('%s waits until the pictures of an export are written', async (end) => {
  const viewer = await startViewer({ patient, series: [{ slices: 40, phantom }] });
  const { page, program, window } = viewer;
  const out = chooseFolder(program);
  const quit = vi.spyOn(program.platform, 'quit');
  await openDialog(viewer);
  await choose(page, 'exp-what', 'series');
  await choose(page, 'exp-format', 'png');
  await page.click('#exp-go');
  // Looks into subfolders as well, because the pictures of a series get a folder of their own.
  const written = () => readdirSync(out, { recursive: true, encoding: 'utf8' }).filter((name) => name.endsWith('.png'));
  await expect.poll(written, WAIT).not.toEqual([]);
  // Proves that the export is still running. Had all 40 been written by now, closing the window
  // would have nothing to wait for and the test would show nothing.
  expect(written().length).toBeLessThan(40);
  if (end === 'quitting') program.platform.quit();
  else window.close();
  await vi.waitFor(() => expect(window.destroyed).toBe(true), WAIT);
  // Counted without waiting: the last picture must be on the disk by the time the window is
  // destroyed.
  expect(written()).toHaveLength(40);
  quit.mockRestore();
});

// Copies in four ways and compares sizes, then marks key images, prints them without the patient's
// name and checks that the viewports are left as they were.
test('pictures reach the clipboard by keys and by the camera button, and key images are printed', async () => {
  const viewer = await newViewer({
    patient,
    description: 'Knee',
    series: [
      { description: 'PD ivanov', slices: 6, rows: 256, spacing: 1, phantom },
      { description: 'T1', slices: 4, phantom },
    ],
  });
  const { page, program } = viewer;
  // A narrower toolbar has no room for the camera.
  await page.setViewport({ width: 1280, height: 800 });
  // Keeps the pictures away from the system's clipboard and lets the test read their bytes from
  // the recorded call. The answer true stands for a copy that worked.
  const copied = vi.spyOn(program.platform.clipboard, 'writePicture').mockResolvedValue(true);
  const nextCopy = async (action: () => Promise<unknown>) => {
    // Forgets the earlier copies. Otherwise the wait below would end at once, and the first
    // recorded call would be an old picture.
    copied.mockClear();
    await action();
    await vi.waitFor(() => expect(copied).toHaveBeenCalled(), WAIT);
    // Answered after the copy, so that the page is ready for the next one.
    await page.evaluate('api.settings.zoom()');
    await viewer.shows('#status', 'скопирован');
    return pngSize(copied.mock.calls[0]![0]);
  };
  await viewer.showAllSeries();
  await page.keyboard.down('Control');
  expect(await nextCopy(() => page.keyboard.press('KeyC'))).toEqual([1024, 1024]);
  await page.keyboard.down('Shift');
  const [width] = await nextCopy(() => page.keyboard.press('Digit1'));
  // The whole grid is copied at about twice its size on the screen, with a little room for
  // rounding.
  expect(width).toBeGreaterThan(1.9 * (await page.$eval('#grid', (grid) => grid.clientWidth)));
  await page.keyboard.up('Shift');
  await page.keyboard.up('Control');

  await page.click('#snapshot-pick');
  await page.keyboard.press('ArrowRight');
  expect(await nextCopy(() => page.keyboard.press('Enter'))).toEqual([256, 256]);
  await page.click('#snapshot-pick');
  // Here the picture is picked with the mouse in the second viewport. The check below makes sure
  // that this click doesn't also make that viewport the active one.
  expect(await nextCopy(() => viewer.click(1, [30, 30]))).toEqual([256, 256]);
  expect(await viewer.run(({ app }) => app.active === app.viewports[0])).toBe(true);

  // Pairs of viewport and slice index, counted from zero. The two series are mixed on purpose: the
  // captions below come in this order of marking, not sorted by series.
  for (const [place, index] of [
    [0, 1],
    [1, 3],
    [0, 4],
  ] as const) {
    // A step is relative, so the wanted index becomes a difference: from slice 2 to slice 4 it is
    // a step of 2.
    await viewer.run(({ app }, at, slice) => app.viewports[at]!.step(slice - app.viewports[at]!.index), place, index);
    await viewer.settled();
    await viewer.run(({ app, Notes }, at) => Notes.toggleKey(app.viewports[at]), place);
  }
  // All that a print could disturb in a viewport: its series, its slice and its view. It is taken
  // before the print and compared after it.
  const shown = () =>
    viewer.run(({ app }) => app.viewports.map(({ series, index, view }) => [series!.uid, index, view]));
  // The note holds both the surname and a tag, so it must be de-identified and escaped. The view
  // and the slice are moved away from what was marked, so that a print which doesn't put them back
  // is noticed.
  await viewer.run(({ app, Notes }) => {
    Notes.addNote(app.studies[0]!.uid, 'Ivanov: <tear>');
    Object.assign(app.viewports[0]!.view, { ww: 77, zoom: 2, rot: 1 });
    app.viewports[0]!.step(1);
  });
  const before = await shown();
  let printed = '';
  const { createWindow } = program.platform;
  vi.spyOn(program.platform, 'createWindow').mockImplementation((options) => {
    // The picture data is cut out, because the search for the name and the ID below could hit such
    // letters in base64 by chance.
    printed = readFileSync(new URL(options.page), 'utf8').replace(/base64,[^"]+/g, '');
    return createWindow(options);
  });
  const pdf = join(testFolder(), 'print.pdf');
  vi.stubEnv('OSTV_PRINT_PDF', pdf);
  await viewer.run(({ app, viewportMenu, onViewportMenu, setActive }) => {
    viewportMenu(app.viewports[0]!, null, [0, 0]);
    onViewportMenu(app.viewports[0]!, 'printKeysAnonymous', null);
    // The doctor goes on in the other viewport, which the print must leave alone.
    setActive(app.viewports[1]!);
  });
  await printedInto(pdf, viewer);
  // Indexes 1, 3 and 4 are printed as slices 2, 4 and 5, as captions count from one.
  expect(printed.match(/(?<=<figcaption>)[^<]+/g)).toEqual([
    'PD ANON · срез 2 из 6',
    'T1 · срез 4 из 4',
    'PD ANON · срез 5 из 6',
  ]);
  expect(printed).toContain('ANON: &lt;tear&gt;');
  expect(printed).not.toMatch(/ivan|778899/i);
  expect(await shown()).toEqual(before);

  // The folder "missing" doesn't exist, so the PDF can't be written and the doctor must read that
  // in the status line.
  vi.stubEnv('OSTV_PRINT_PDF', join(testFolder(), 'missing', 'print.pdf'));
  await viewer.run(({ commandOf }) => void commandOf('print')!.run());
  await viewer.shows('#status', 'Не удалось подготовить печать: файл или папка не найдены');
});

// Marks a slice in an unusual state, undoes that state and compares prints. The look must stay as
// it was when marked, while measurements added later must appear.
test('a key image leaves as it was marked, with the marks that it has now', async () => {
  const viewer = await newViewer({
    patient,
    series: [
      { slices: 9, thickness: 5, description: 'T1', phantom: sphere([-30, 0, 0], 20, { value: 800 }) },
      { slices: 9, thickness: 5, description: 'PET', phantom: sphere([30, 0, 0], 20, { value: 800 }) },
    ],
  });
  const { page } = viewer;
  await viewer.run(async ({ app, allSeries, setLayout, Fusion, Notes }) => {
    setLayout('1x1');
    const viewport = app.viewports[0]!;
    const [own, other] = allSeries();
    viewport.setSeries(own!);
    // The slab, the mirroring and the other series over it make up the state that the key image
    // has to remember.
    await viewport.setSlab('mip', 10);
    viewport.view.flipH = true;
    await Fusion.start(viewport, other!);
    viewport.draw();
    Notes.toggleKey(viewport);
    // The doctor goes on with something else, first on the same slice.
    Fusion.stop(viewport);
    viewport.view.flipH = false;
    viewport.draw();
  });
  const before = await printedBy(viewer, 'printKeys');
  // Moves the viewport off the marked slice. Equal pictures then show that the print is made from
  // the mark and not from what is on the screen.
  await viewer.run(({ app }) => app.viewports[0]!.step(-3));
  expect(picturesOf(await printedBy(viewer, 'printKeys'))).toEqual(picturesOf(before));
  expect(before).toContain('<figcaption>T1 · срез 5 из 9 · MIP 10 мм · + PET</figcaption>');
  const [picture] = picturesOf(before);
  // The grey ball was mirrored to the right, and the other one lay over the image in colours.
  const [[red, , blue], right] = (await Promise.all([0.35, 0.65].map((x) => colourIn(page, picture!, [x, 0.5])))) as [
    number[],
    number[],
  ];
  // The left point lies on the ball of the other series, which is in colours, so red and blue
  // differ clearly. The right one lies on the series' own ball: its channels are nearly equal, yet
  // bright enough not to be background.
  expect(red! - blue!).toBeGreaterThan(60);
  expect(Math.max(...right) - Math.min(...right)).toBeLessThan(10);
  expect(right[0]).toBeGreaterThan(60);

  // Another colour table chosen after marking must not change the picture either.
  await viewer.run(({ app }) => {
    app.clut = 'rainbow';
  });
  expect(picturesOf(await printedBy(viewer, 'printKeys'))[0]).toEqual(picture);

  // Slice 4 counts from zero, so it is the marked slice, "срез 5" in the caption. The new length
  // has to show on the print.
  await viewer.run(({ app, commit }) =>
    commit(app.viewports[0]!, {
      type: 'length',
      slice: 4,
      pts: [
        [5, 5],
        [50, 50],
      ],
    } as never),
  );
  expect(picturesOf(await printedBy(viewer, 'printKeys'))[0]).not.toEqual(picture);
});

// Builds images whose values lie 1000 apart, so that a narrow window which suits one shows the
// others black or white.
test.each([
  ['radiographs without a window', 'CR', undefined],
  ['runs of angiography', 'XA', 300],
])('%s that were exposed differently are all seen, on the screen and as pictures', async (_, modality, width) => {
  const viewer = await newViewer({
    patient,
    series: [
      {
        modality: 'CR',
        slices: 3,
        phantom: ({ col, index }) => 500 + 1000 * index + 2 * col,
        // The modality given here takes the place of the one above. Without a width both window
        // tags are undefined; with 300 the centres are 564, 1564 and 2564.
        tags: ({ index }) => ({
          Modality: modality,
          WindowCenter: width && 564 + 1000 * index,
          WindowWidth: width,
        }),
      },
    ],
  });
  const { page, program } = viewer;
  const out = chooseFolder(program);
  const shown: number[] = [];
  for (let i = 0; i < 3; i++) {
    shown.push(await viewer.run(({ app }) => app.viewports[0]!.view.wc));
    await page.keyboard.press('ArrowDown');
    await viewer.settled();
  }
  // In column 32 the values are 564, 1564 and 2564, which round to 6, 16 and 26 hundreds. So each
  // image has its own level, whether it was given or worked out.
  expect(shown.map((level) => Math.round(level / 100))).toEqual([6, 16, 26]);
  await openDialog(viewer);
  for (const what of ['series', 'study']) {
    await choose(page, 'exp-what', what);
    await choose(page, 'exp-format', 'png');
    await runExport(viewer, 'Готово: 3 PNG');
  }
  const pictures = readdirSync(out, { recursive: true, encoding: 'utf8' }).filter((name) => name.endsWith('.png'));
  // Three pictures from the series and three from the study, which go to different folders.
  expect(pictures).toHaveLength(6);
  for (const name of pictures) {
    const [grey] = await colourIn(page, readFileSync(join(out, name)), [0.5, 0.5]);
    // The middle of each picture lies near the middle of its window, so it must be a medium grey.
    // Under one narrow window for all, others would be near 0 or 255.
    expect(grey, name).toBeGreaterThan(100);
    expect(grey, name).toBeLessThan(150);
  }
});

/**
 * The box and the letter height of one text. The vertical lengths are divided by the picture's
 * width too, so that boxes can be compared in one unit.
 */
interface WrittenText {
  text: string;
  left: number;
  right: number;
  top: number;
  bottom: number;
  font: number;
}

/** Lists the texts on pictures that are drawn from now on. Lengths are parts of the picture's width. */
const recordTexts = (viewer: ViewerPage) =>
  viewer.run(() => {
    const written: WrittenText[] = [];
    const { fillText } = CanvasRenderingContext2D.prototype;
    CanvasRenderingContext2D.prototype.fillText = function (text, x, y, ...rest) {
      if (!this.canvas.isConnected) {
        // What one unit of the drawing is as a part of the width: at a scale of 2 on a canvas 512
        // wide, 2 / 512. The horizontal scale serves for heights as well, and a shift isn't
        // counted, so this holds for evenly scaled drawings that start at the corner.
        const part = this.getTransform().a / this.canvas.width;
        const box = this.measureText(text);
        written.push({
          text: String(text),
          left: (x - box.actualBoundingBoxLeft) * part,
          right: (x + box.actualBoundingBoxRight) * part,
          top: (y - box.actualBoundingBoxAscent) * part,
          bottom: (y + box.actualBoundingBoxDescent) * part,
          font: Number(/([\d.]+)px/.exec(this.font)![1]) * part,
        });
      }
      fillText.call(this, text, x, y, ...rest);
    };
    Object.assign(globalThis, { written });
  });

/**
 * Emptying the list in place returns what was drawn since the last call, while the patched method
 * goes on filling the same list.
 */
const writtenTexts = async ({ page }: ViewerPage) => (await page.evaluate('written.splice(0)')) as WrittenText[];

test('values can be read on the smallest picture and on paper', async () => {
  const viewer = await newViewer({
    patient,
    series: [64, 512].map((rows) => ({ slices: 2, rows, spacing: 230 / rows, thickness: 5, phantom })),
  });
  const { page, program } = viewer;
  chooseFolder(program);
  await viewer.showAllSeries();
  // Their values would stand on the letter of the lower side and on the slice number.
  await viewer.run(({ app, commit }) => {
    // The factor k suits the finer image and also picks the viewport: two lengths go to the first,
    // one to the second. All three come out at about 32 mm.
    for (const { x, y, k } of [
      { x: 19, y: 54, k: 1 },
      { x: 1, y: 60, k: 1 },
      { x: 152, y: 432, k: 8 },
    ])
      commit(app.viewports[k === 1 ? 0 : 1]!, {
        type: 'length',
        slice: app.viewports[0]!.index,
        pts: [
          [x, y],
          [x + 8 * k, y + 4 * k],
        ],
      } as never);
  });
  await recordTexts(viewer);
  await openDialog(viewer);
  await choose(page, 'exp-what', 'image');
  await choose(page, 'exp-format', 'png');
  await choose(page, 'exp-size', '1');
  await runExport(viewer, 'Готово: 1 PNG');
  const texts = await writtenTexts(viewer);
  expect(texts.filter(({ text }) => text.endsWith(' см'))).toHaveLength(2);
  // Two boxes overlap when each begins before the other ends, both across and down. Boxes that
  // just touch don't count, and a text isn't compared with itself.
  const covered = texts.filter((one) =>
    texts.some(
      (other) =>
        other !== one &&
        one.left < other.right &&
        other.left < one.right &&
        one.top < other.bottom &&
        other.top < one.bottom,
    ),
  );
  expect(covered).toEqual([]);
  await page.keyboard.press('Escape');
  await page.waitForSelector('#export-dialog', { hidden: true });

  await viewer.run(({ app, Notes }) => {
    for (const viewport of app.viewports.slice(0, 2)) Notes.toggleKey(viewport);
  });
  await printedBy(viewer, 'printKeys');
  const columnMm = 90;
  const values = (await writtenTexts(viewer)).filter(({ text }) => text.endsWith(' см'));
  // Two lengths on the first key image and one on the second.
  expect(values).toHaveLength(3);
  // A font is a part of the picture's width, so times the column's 90 mm it is a height on paper.
  // More than 3 mm means more than a thirtieth of the width.
  expect(Math.min(...values.map(({ font }) => font * columnMm))).toBeGreaterThan(3);
});

test('a 3D view is printed as it is seen, and its hidden slice comes back before it can be marked', async () => {
  const viewer = await newViewer({
    patient,
    series: [{ modality: 'CT', description: 'CT', slices: 12, rows: 32, thickness: 3, phantom }],
  });
  await viewer.run(({ commandOf }) => {
    commandOf('notes')!.run();
    commandOf('vr3d')!.run();
  });
  // The 3D view needs time to draw. Until its picture has a width there is nothing to print.
  await viewer.until(({ View3d }) => View3d.picture()?.width);
  // While the 3D view covers the slice, marking is refused with a message, so that nobody marks an
  // image they can't see.
  await viewer.page.click('#key-add');
  await viewer.shows('#status', 'Срез сейчас не виден');
  expect(await printedBy(viewer, 'print')).toContain('<figcaption>CT · 3D</figcaption>');

  // What is picked in the panel is shown, also when it lies on that slice.
  await viewer.run(({ app, commit }) =>
    commit(app.active!, {
      type: 'length',
      slice: app.active!.index,
      pts: [
        [5, 5],
        [9, 9],
      ],
    }),
  );
  await viewer.page.locator('.finding-main').click();
  // The 3D view must have closed, and the viewport must have a width again, which shows that it is
  // laid out.
  await viewer.until(({ View3d, app }) => !View3d.open3d && app.active!.size[0]);
});

test('what a scanner drew over an image is only on the screen and on prints under the name', async () => {
  const viewer = await newViewer({ patient, series: [{ slices: 1, phantom, tags: overlay }] });
  const { page, program } = viewer;
  // Reads the pixel on the screen where image point (4, 4) lies, the middle of the eight by eight
  // overlay. The transform gives page units, while getImageData counts device pixels, hence the
  // ratio.
  const shown = () =>
    viewer.run(({ app }) => {
      const [viewport] = app.viewports;
      const { a, d, e, f } = viewport!.transform(viewport!.image!);
      const [x, y] = [4 * a + e, 4 * d + f].map((at) => Math.round(at * devicePixelRatio));
      return viewport!.ctx.getImageData(x!, y!, 1, 1).data[0];
    });
  await expect.poll(shown).toBe(255);

  // A copied picture leaves the overlay out, because a name may be written in it.
  const copy = await copiedBy(program, () => viewer.run(({ commandOf }) => void commandOf('copySnapshot')!.run()));
  expect(await cornerOf(page, copy)).toBe(0);

  for (const [choice, corner] of [
    ['print', 255],
    ['printAnonymous', 0],
  ] as const) {
    const [picture] = picturesOf(await printedBy(viewer, choice));
    // A precision of -1 lets the brightness differ by less than 5.
    expect(await cornerOf(page, picture!)).toBeCloseTo(corner, -1);
  }

  await viewer.run(({ app }) => {
    app.annotations = 'anon';
    app.viewports[0]!.draw();
  });
  await expect.poll(shown).toBe(0);
});

// Opens the dialog for two patients in turn and compares the IDs that it offers, then exports both
// together.
test('the next patient is de-identified under another ID, unless the doctor typed one', async () => {
  const { program } = await runProgram();
  const database = await vi.waitUntil(() => program.windows.database, WAIT);
  await vi.waitUntil(() => !database.loading, WAIT);
  const uids: string[] = [];
  for (const name of ['IVANOV^IVAN', 'PETROV^PETR']) {
    const { uid, files } = await writeStudy(testFolder(), { patient: { name, id: name }, series: [{ slices: 1 }] });
    // Enters the files in the program's list of studies. The open database page shows them after
    // the refresh below.
    await program.studies.noteOpened(uid, files);
    uids.push(uid);
  }
  const page = await pageOf(program, database);
  await page.evaluate('Database.refresh()');
  let warning = '';
  // Opens the dialog, types an ID if one is given, reads what stands there and closes it without
  // exporting. The message line goes into the outer variable as a second result.
  const offeredId = async (study: number, typed = '') => {
    // An index without a study, such as -1, leaves the selection as it is. That is how the dialog
    // is opened for two selected studies further down.
    if (uids[study]) await page.locator(`[data-uid="${uids[study]}"]`).click();
    await page.click('[data-command=anonymous]');
    await page.waitForSelector('#export-dialog[open]');
    if (typed) await page.locator('#exp-id').fill(typed);
    const id = await page.$eval('#exp-id', (field) => (field as HTMLInputElement).value);
    warning = await page.$eval('#exp-state', (line) => line.textContent);
    await page.keyboard.press('Escape');
    await page.waitForSelector('#export-dialog', { hidden: true });
    return id;
  };
  const first = await offeredId(0);
  // A patient keeps the offered ID when the dialog is opened again, even though nothing was
  // exported.
  expect(await offeredId(0)).toBe(first);
  expect(await offeredId(1)).not.toBe(first);
  expect(await offeredId(0)).toBe(first);
  await offeredId(1, 'CASE-7');
  expect(warning).toBe('');
  // The typed ID is offered for the other patient too, this time with a warning that it is already
  // taken.
  expect(await offeredId(0)).toBe('CASE-7');
  expect(warning).toMatch(/^Этот ID уже дан другому пациенту/);

  // Both together: each has a folder and an ID.
  const out = chooseFolder(program);
  // The first patient is still selected from the last call, so this click adds the second.
  await page.keyboard.down('Control');
  await page.click(`[data-uid="${uids[1]}"]`);
  await page.keyboard.up('Control');
  expect(await offeredId(-1, 'CASE-8')).toBe('CASE-8');
  await page.click('[data-command=anonymous]');
  await page.locator('#exp-go').click();
  await page.waitForSelector('#exp-reveal', { visible: true });
  const [folder] = readdirSync(out);
  // Cuts each name off where the date begins. The IDs that are left must differ, so the second
  // patient gets "-2".
  expect(readdirSync(join(out, folder!)).map((name) => name.replace(/ \d\d\..*/, ''))).toEqual([
    'ANON CASE-8',
    'ANON CASE-8-2',
  ]);
});

test('a medium of two studies opens in a browser, from the disk alone', async () => {
  const { program } = await runProgram();
  const out = chooseFolder(program);
  // The first description holds a replacement pattern of String.replace and a closing script tag.
  // Either would spoil the viewer's page if it were put in carelessly.
  const studies: StudyDescription[] = [
    {
      patient,
      date: '20240305',
      series: [
        { description: '$& </script>', slices: 7, phantom, tags: overlay },
        { description: 'film', slices: 5, phantom, layout: 'multi-frame' },
      ],
    },
    { patient, date: '20230101', series: [{ description: 'DWI', slices: 3, layout: 'enhanced', phantom }] },
  ];
  const database = await vi.waitUntil(() => program.windows.database, WAIT);
  await vi.waitUntil(() => !database.loading, WAIT);
  for (const study of studies) {
    const { uid, files } = await writeStudy(testFolder(), study);
    await program.studies.noteOpened(uid, files);
  }
  const page = await pageOf(program, database);
  await page.evaluate('Database.refresh()');
  await page.keyboard.press('ArrowDown');
  await page.locator('#b-burn').click();
  await page.locator('[name=burn-what][value=patient]').click();
  await expect
    .poll(() => page.$eval('#burn-source', (line) => line.textContent))
    .toMatch(/^IVANOV IVAN · .*2024.* · 9 изобр\.$/);
  await page.click('#burn-go');
  await page.waitForSelector('#burn-reveal', { visible: true });
  // Seven single files, one with five frames and one enhanced file make 9.
  expect(await page.$eval('#burn-state', (line) => line.textContent)).toBe(
    'Готово: DICOM: 9 файлов + DICOMDIR · Просмотр.html',
  );

  const medium = join(out, readdirSync(out)[0]!);
  // The overlay is in one series only, and the test doesn't rely on which folder that series gets.
  // The brighter of the two corners therefore decides.
  const brightestCorner = async (folder: string) => {
    const pictures = ['S001', 'S002'].map((series) => readFileSync(join(folder, 'VIEWER', series, '001.jpg')));
    return Math.max(...(await Promise.all(pictures.map((picture) => cornerOf(page, picture)))));
  };
  expect(await brightestCorner(medium)).toBeGreaterThan(200);
  const browser = await puppeteer.launch({ executablePath: findBrowser(), args: ['--no-sandbox'] });
  onTestFinished(() => browser.close());
  const viewer = await browser.newPage();
  // Without a network the page has to find its pictures and scripts on the medium.
  await viewer.setOfflineMode(true);
  await viewer.goto(pathToFileURL(join(medium, 'Просмотр.html')).href);
  const rows = await viewer.$$eval('nav button', (all) => all.map((row) => row.textContent));
  // Name and count stand together without a space: "кадр 1 из 5" is followed by "1 сним.". Sorting
  // a copy leaves the rows in page order, which the click below needs.
  expect(rows.toSorted()).toEqual([
    '$& </script>7 сним. · 05.03.2024',
    'DWI3 сним. · 01.01.2023',
    'film · кадр 1 из 51 сним. · 05.03.2024',
  ]);
  // nth-child counts from one and findIndex from zero.
  await viewer.click(`nav button:nth-child(${rows.findIndex((row) => row!.startsWith('$')) + 1})`);
  const position = () => viewer.$eval('#position', (text) => text.textContent);
  // A series opens at its middle slice. Four steps from 4 would lead to 8, so the next check shows
  // that it stops at the last one.
  expect(await position()).toBe('4 / 7');
  await viewer.waitForFunction(`document.querySelector('#picture').naturalWidth === 64`);
  for (let i = 0; i < 4; i++) await viewer.keyboard.press('ArrowDown');
  expect(await position()).toBe('7 / 7');
  await viewer.mouse.move(300, 300);
  await viewer.mouse.down();
  await viewer.mouse.move(790, 300);
  // The drag goes 490 pixels to the right and not up or down, so the contrast changes and the
  // brightness stays at 1.
  expect(await viewer.$eval('#picture', (picture) => (picture as HTMLElement).style.filter)).toBe(
    'brightness(1) contrast(4)',
  );

  await page.click('#burn-anon');
  await page.click('#burn-go');
  // It can't be pressed until all is written.
  await page.waitForSelector('#burn-go:enabled');
  const anonymous = readdirSync(out).find((name) => name.includes('ANON'))!;
  // The same overlay is bright on the medium with the name and must be gone from the one without
  // it.
  expect(await brightestCorner(join(out, anonymous))).toBeLessThan(50);

  const before = readdirSync(out);
  // Closes the database window while the folder is being chosen. The medium must still be written
  // completely.
  vi.spyOn(program.platform.dialogs, 'openFolder').mockImplementationOnce(async () => {
    database.close();
    return out;
  });
  await page.click('#burn-go');
  await vi.waitFor(() => expect(database.destroyed).toBe(true), WAIT);
  await vi.waitFor(() => {
    // Until the new folder is there, the name is undefined and join throws, which makes waitFor
    // try again.
    const last = readdirSync(out).find((name) => !before.includes(name))!;
    expect(readdirSync(join(out, last)).sort()).toEqual(['DICOM', 'DICOMDIR', 'VIEWER', 'Просмотр.html']);
  }, WAIT);
});

// Uses a real disk of 4 MB and is skipped where the system can't give one.
test('a stick that is full before all is written gets nothing, and the doctor reads why', async (context) => {
  const stick = testDisk('size=4m');
  if (!stick) return context.skip();
  const { program } = await runProgram();
  vi.spyOn(program.platform.dialogs, 'openFolder').mockResolvedValue(stick);
  const database = await vi.waitUntil(() => program.windows.database, WAIT);
  await vi.waitUntil(() => !database.loading, WAIT);
  const { uid, files } = await writeStudy(testFolder(), { patient, series: [{ slices: 12, rows: 512, phantom }] });
  const page = await pageOf(program, database);
  const state = () => page.$eval('#burn-state', (line) => line.textContent);
  // The DICOM files alone are too much, or the pictures beside them.
  for (const [count, other] of [
    [12, 0],
    [7, 480_000],
  ] as const) {
    writeFileSync(join(stick, 'other'), new Uint8Array(other));
    // Without this the second round could keep the twelve files of the first. In the first round
    // there is nothing to remove yet.
    await program.studies.remove(uid, async () => {});
    await program.studies.noteOpened(uid, files.slice(0, count));
    await page.evaluate('Database.refresh()');
    await page.keyboard.press('ArrowDown');
    await page.locator('#b-burn').click();
    await page.locator('#burn-go').click();
    await expect.poll(state, WAIT).toBe('Ошибка: на диске не хватает места');
    // What was begun must be deleted again, while a file that was on the stick before stays.
    expect(readdirSync(stick)).toEqual(['other']);
    await page.keyboard.press('Escape');
  }
});
