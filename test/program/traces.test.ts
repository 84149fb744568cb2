/*
 * Takes a study full of a patient's name, number and birth date through the ways out that drop
 * patient data: export, clipboard clip, print and disc image. Dialogs, clipboard and window
 * creation are replaced by spies that lead the results to folders and lists of this test. At the
 * end the files, their names, the printed pages and the text drawn into pictures are searched for
 * the patient's data in several spellings and encodings. The pictures are also sampled for marks
 * burnt into the pixels. Steps build on each other: the note and key marks made first are what
 * later exports and prints contain.
 */
import { readdirSync, readFileSync } from 'node:fs';
import { basename, join } from 'node:path';
import { expect, test, vi } from 'vitest';
import { WAIT_MS } from '../limits.ts';
import { testFolder } from '../programRig.ts';
import { sphere } from '../studies/phantoms.ts';
import { type SeriesDescription, writeStudy } from '../studies/study.ts';
import { colourIn } from './copiedPicture.ts';
import { runProgram } from './runProgram.ts';
import { pageOf, viewerPage } from './viewerPage.ts';

const NAME = 'Тростянецкая';
const GIVEN = 'Агриппина';
const ID = 'TR-880077';
const BIRTH = '19370411';
const WAIT = { timeout: WAIT_MS, interval: 50 };
/**
 * Common beginning of the DICOM storage class UIDs. Below, 7 makes a secondary capture, 104.1 an
 * encapsulated PDF and 88.11 a basic text report.
 */
const CLASS = '1.2.840.10008.5.1.4.1.1.';
const knee = sphere([0, 0, 0], 20, { value: 500 });
/**
 * A small, very bright ball away from the middle stands for writing burnt into the image. It lies
 * about 42 mm from the centre, well outside the knee with its radius of 20, so brightness there
 * gives away a picture that should have been held back.
 */
const burnt = sphere([-30, -30, 0], 6, { value: 4000 });
const text = (value: string) => ({ vr: 'LO', value });

/**
 * An overlay plane of 8 by 8 one-bit pixels takes 64 bits, hence 8 bytes, and 255 sets them all.
 * It starts at the top left pixel and its description carries the name as well.
 */
const overlay = {
  '60000010': { vr: 'US', value: 8 },
  '60000011': { vr: 'US', value: 8 },
  '60000022': { vr: 'LO', value: NAME },
  '60000050': { vr: 'SS', value: [1, 1] },
  '60003000': { vr: 'OW', value: new Uint8Array(8).fill(255) },
};

/**
 * The first series is the one that may leave. It hides the name in ordinary tags, in private
 * blocks, in a value of unknown type stored as UTF-16, and inside nested sequences. The others
 * have to be held back: burnt-in annotation, a screen capture, a PDF and a report. With 3 slices
 * against 2 + 2 + 1 + 1, an export of the study writes 3 and leaves out 6.
 */
const series: SeriesDescription[] = [
  {
    number: 1,
    description: `Колено ${NAME} 11.04.1937`,
    slices: 3,
    phantom: knee,
    tags: {
      ...overlay,
      ImageComments: `${NAME} ${ID}`,
      PatientComments: NAME,
      OperatorsName: NAME,
      ProtocolName: `PD ${GIVEN}`,
      ContrastBolusAgent: `Агент ${NAME}`,
      AcquisitionDeviceProcessingDescription: `${NAME}`,
      '00190010': text('ACME'),
      '00191001': text(`${NAME} ${ID}`),
      '00191002': { vr: 'UN', value: Buffer.from(NAME, 'utf16le') },
      '20050010': text('ACME'),
      '20051001': {
        vr: 'SQ',
        value: [{ PatientName: `${NAME}^${GIVEN}`, '20050010': text('ACME'), '20051002': text(NAME) }],
      },
      RequestAttributesSequence: [{ RequestedProcedureDescription: NAME }],
      ReferencedImageSequence: [{ PatientID: ID, StudyDescription: NAME }],
      IconImageSequence: [{ Rows: 1, Columns: 1, ImageComments: NAME }],
    },
  },
  { number: 2, description: 'Burnt', slices: 2, phantom: burnt, tags: { BurnedInAnnotation: 'YES' } },
  {
    number: 3,
    description: 'Capture',
    slices: 2,
    phantom: burnt,
    tags: { SOPClassUID: `${CLASS}7`, ConversionType: 'WSD' },
  },
  {
    number: 4,
    description: 'Doc',
    slices: 1,
    tags: {
      SOPClassUID: `${CLASS}104.1`,
      Modality: 'DOC',
      '00420011': { vr: 'OB', value: Buffer.from(`%PDF ${NAME} `) },
    },
  },
  {
    number: 5,
    description: 'SR',
    slices: 1,
    tags: { SOPClassUID: `${CLASS}88.11`, Modality: 'SR', ContentSequence: [{ TextValue: NAME }] },
  },
];

const needles = [
  ...[NAME, GIVEN].flatMap((word) => [word, word.toLowerCase(), word.toUpperCase()]),
  ID,
  BIRTH,
  '11.04.1937',
  '1937-04-11',
];
/**
 * Moves Cyrillic letters from Unicode to windows-1251 by a fixed distance: U+0410 less 0x350 is
 * 0xC0. This holds from U+0410 to U+044F, which covers the letters in `needles`; a letter such as
 * ё would need its own case.
 */
const ansi = (word: string) =>
  Buffer.from([...word].map((c) => (c.charCodeAt(0) < 0x80 ? c.charCodeAt(0) : c.charCodeAt(0) - 0x350)));
/**
 * Ten needles in three encodings make thirty byte patterns. Text in pure ASCII gives the same
 * bytes in utf8 and cp1251, so one trace of the number or a date can be listed twice.
 */
const patterns = needles.flatMap((word) => [
  [word, 'utf8', Buffer.from(word)] as const,
  [word, 'utf16', Buffer.from(word, 'utf16le')] as const,
  [word, 'cp1251', ansi(word)] as const,
]);

function traces(name: string, bytes: Uint8Array): string[] {
  const found = patterns
    .filter(([, , pattern]) => Buffer.from(bytes).includes(pattern))
    .map(([word, how]) => `${word} ${how}`);
  // File systems may return names with letters and accents separated, so the name is composed
  // before it is compared.
  const inName = needles.filter((word) => name.normalize('NFC').includes(word));
  return [...inName.map((word) => `NAME ${word}`), ...found].map((what) => `${name}: ${what}`);
}

const filesIn = (folder: string) =>
  readdirSync(folder, { recursive: true, withFileTypes: true }).flatMap((entry) =>
    entry.isFile() ? join(entry.parentPath, entry.name) : [],
  );

test('nothing that leaves without patient data names the patient', async () => {
  const folder = testFolder();
  // The source folder bears the patient's name too, so a name derived from the path would be
  // found.
  const { uid, files } = await writeStudy(join(folder, `${NAME} ${GIVEN}`), {
    patient: { name: `${NAME}^${GIVEN}`, id: ID, birth: BIRTH },
    description: `КТ ${NAME}`,
    series,
  });
  const { program } = await runProgram([folder]);
  const { platform } = program;
  const window = await vi.waitUntil(() => program.windows.viewerTarget(), WAIT);
  const viewer = await viewerPage(program, window);
  const { page } = viewer;
  const out = testFolder();
  vi.spyOn(platform.dialogs, 'openFolder').mockResolvedValue(out);
  // Keeps the file name that the program suggests, so the search at the end covers that name too.
  vi.spyOn(platform.dialogs, 'saveFile').mockImplementation(async (_, { suggested }) => join(out, basename(suggested)));

  // What is drawn as text into pictures, and a doctor who doesn't want captured screens to go along.
  await viewer.run(() => {
    // The original is kept first, since the replacement has to call it. Text on a canvas within
    // the document is left out, because the screen may show the patient; a detached canvas is
    // taken for a picture that leaves. The timer presses cancel in whatever confirmation appears
    // during the exports.
    const { fillText } = CanvasRenderingContext2D.prototype;
    const drawn = new Set<string>();
    CanvasRenderingContext2D.prototype.fillText = function (text, ...rest) {
      if (!this.canvas.isConnected) drawn.add(String(text));
      fillText.call(this, text, ...rest);
    };
    Object.assign(globalThis, { drawn });
    setInterval(() => document.querySelector<HTMLElement>('.qz-confirm .cancel')?.click(), 50);
  });
  const show = async (number: number) => {
    await viewer.run(({ app }, wanted) => {
      const one = app.studies[0]!.series.find((series) => series.number === wanted)!;
      app.viewports[0]!.setSeries(one);
    }, number);
    await viewer.settled();
  };
  await show(1);
  await viewer.run(({ app }) => {
    app.tools.left = 'text';
  });
  await viewer.click(0, [20, 50]);
  await page.waitForSelector('.text-note:focus');
  await page.keyboard.type(`${NAME} слева`);
  await page.keyboard.press('Enter');
  // Series 1 comes last, so it is the one on screen for the series export. Series 2 gets a key
  // image that must not leave, which gives the counts of one written and one left out.
  for (const number of [2, 1]) {
    await show(number);
    await viewer.run(({ app, Notes }) => Notes.toggleKey(app.viewports[0]));
  }

  for (const [what, format, result] of [
    ['study', 'dicom', 'Готово: 3 файлов (обезличено) · УЗИ, снимки экрана и документы не записаны: 6'],
    ['study', 'png', 'Готово: 3 PNG'],
    ['keys', 'jpeg', 'Готово: 1 ключевых в JPEG · УЗИ, снимки экрана и документы не записаны: 1'],
    ['series', 'video', 'Видео сохранено'],
  ] as const) {
    program.bridge.send(window, 'onMenu', 'export');
    await page.waitForSelector('#export-dialog[open]');
    for (const [name, value] of [
      ['format', 'png'],
      ['what', what],
      ['format', format],
    ])
      await page.click(`[name=exp-${name}][value="${value}"]`);
    await page.click('#exp-go');
    // The result has to appear before Escape, and the dialog has to be gone before the next round
    // opens it again.
    await viewer.shows('#exp-state', result);
    await page.keyboard.press('Escape');
    await page.waitForSelector('#export-dialog', { hidden: true });
  }

  const clips = vi.spyOn(platform.clipboard, 'writeFiles').mockResolvedValue(undefined);
  await viewer.run(({ commandOf }) => void commandOf('clip')!.run());
  await vi.waitFor(() => expect(clips).toHaveBeenCalled(), WAIT);
  const [clip] = clips.mock.calls[0]![0];

  const printed: string[] = [];
  // Taken before the spy is set, otherwise the replacement would call itself.
  const { createWindow } = platform;
  vi.spyOn(platform, 'createWindow').mockImplementation((options) => {
    // Reads the page that is about to be printed at the moment its window is asked for.
    printed.push(readFileSync(new URL(options.page), 'utf8'));
    return createWindow(options);
  });
  // Nothing is printed while the last print comes to its end, so the doctor tries again.
  const print = (command: string, isDone: () => Promise<boolean> | boolean) =>
    vi.waitUntil(async () => {
      // Checked before the command as well as after it, so a retry doesn't print again what has
      // come through in the meantime.
      if (await isDone()) return true;
      await viewer.run(({ commandOf }, id) => void commandOf(id)!.run(), command);
      return isDone();
    }, WAIT);
  for (const [i, command] of ['printAnonymous', 'printKeysAnonymous'].entries()) {
    const pdf = join(testFolder(), 'print.pdf');
    vi.stubEnv('OSTV_PRINT_PDF', pdf);
    // The first print must bring the list to one page and the second to two. Each has a PDF path
    // of its own, so a file left by the first can't pass for the second.
    await print(command, () => printed.length > i);
    await vi.waitFor(() => expect(readFileSync(pdf, 'latin1')).toMatch(/^%PDF/), WAIT);
  }
  await viewer.shows('#status', 'УЗИ, снимки экрана и документы не напечатаны: 1');
  await show(3);
  const status = () => viewer.run(() => document.querySelector('#status')?.textContent ?? '');
  await print('printAnonymous', async () => (await status()).includes('Снимок не напечатан'));
  // The refused capture opened no print window: the count is still that of the two earlier prints.
  expect(printed).toHaveLength(2);

  await program.studies.noteOpened(uid, files);
  program.windows.showDatabase();
  const database = await vi.waitUntil(() => program.windows.database, WAIT);
  await vi.waitUntil(() => !database.loading, WAIT);
  const list = await pageOf(program, database);
  await list.bringToFront();
  await list.evaluate('Database.refresh()');
  await list.locator(`[data-uid="${uid}"]`).click();
  for (const target of ['#b-burn', '#burn-anon', '#burn-iso', '#burn-go']) await list.locator(target).click();
  await list.waitForSelector('#burn-reveal', { visible: true });

  const pictures = printed.flatMap((html) =>
    [...html.matchAll(/base64,([^"]+)/g)].map(([, data]) => Buffer.from(data!, 'base64')),
  );
  const written = [...filesIn(out), clip!];
  const texts = [...(await viewer.run(() => [...(globalThis as unknown as { drawn: Set<string> }).drawn])), ...printed];
  // Proves that the note was drawn and recorded with the name replaced. Without this, an empty
  // recording would pass the search below.
  expect(texts.join()).toContain('ANON слева');
  expect([
    ...written.flatMap((path) => traces(path, readFileSync(path))),
    ...texts.flatMap((text) => traces(text.slice(0, 40), Buffer.from(text))),
  ]).toEqual([]);
  for (const path of written.filter((path) => /(png|jpg)$/.test(path))) pictures.push(readFileSync(path));
  // Keeps the loop below from passing with few or no pictures to look at.
  expect(pictures.length).toBeGreaterThan(8);
  for (const picture of pictures) expect((await colourIn(page, picture, [0.04, 0.04]))[0]).toBeLessThan(60);
});
