/*
 * Drives the report panel of a running viewer through real clicks, keys and mouse drags, and
 * checks what the doctor would see, copy or paste. A test usually takes a viewer with a new
 * patient, opens the panel in one of its two modes, feeds it phrases through Report.heard, typing
 * or measuring, and then reads the result back from the page or from Report.text. The simple mode
 * collects words in one free text, .rep-raw, while the detailed mode has a section per organ, with
 * ready text beside the doctor's own words. Callbacks given to viewer.run work inside the page, so
 * values from the test have to be handed over as arguments. Because the page reports typing and
 * caret moves late, the helpers for key combinations and pasting first let one task pass.
 */
import { expect, test, vi } from 'vitest';
import { nextPatient } from './sharedViewer.ts';
import { startViewer, type ViewerPage } from './viewerPage.ts';

/**
 * With a spacing of 1, one pixel is 1 mm, so the coordinates in the tests can be subtracted to get
 * the expected size: a line from x 10 to x 30 reads 20 mm.
 */
const SERIES = [{ modality: 'MR' as const, slices: 5, rows: 64, cols: 64, spacing: 1 }];

const study = (description: string) => ({ description, series: SERIES });

/**
 * The mode is stored before the panel is switched on, so that it opens in that mode. The wait for
 * a section and for the viewer to settle lets callers click and type at once.
 */
async function openReportIn(viewer: ViewerPage, mode: 'simple' | 'detailed'): Promise<ViewerPage> {
  await viewer.run((_, simple) => localStorage.setItem('osr_report_simple', simple), mode === 'simple' ? '1' : '0');
  await viewer.run(({ Report }) => Report.toggle(true));
  await viewer.page.waitForSelector('.rep-section');
  await viewer.settled();
  return viewer;
}

const openReport = async (mode: 'simple' | 'detailed', description = 'Abdomen') =>
  openReportIn(await nextPatient(study(description)), mode);

/** The part of the doctor's own words. */
const saidIn = (title: string) => `.rep-said[aria-label="${title}"]`;
/**
 * Empty texts are dropped, so the result lists just the sections that hold words, in page order.
 * An index in it is no section number.
 */
const said = ({ page }: ViewerPage) =>
  page.$$eval('.rep-section > .rep-said', (parts) => parts.map(({ textContent }) => textContent).filter(Boolean));
/** The page tells of a moved caret or a typed letter in a task of its own, which the next key or command could overtake. */
const nextTask = ({ page }: ViewerPage) => page.evaluate(() => new Promise<void>((done) => void setTimeout(done)));
/**
 * Waits before the keys, not after them: a caller that has just typed can call this directly, but
 * one that reads the clipboard or the report without such a wait must call nextTask itself.
 */
const combination = async (viewer: ViewerPage, key: 'KeyA' | 'KeyZ' | 'KeyY' | 'End') => {
  const { page } = viewer;
  await nextTask(viewer);
  await page.keyboard.down('Control');
  await page.keyboard.press(key);
  await page.keyboard.up('Control');
};

/** At the caret. */
async function paste(viewer: ViewerPage, text: string, html = ''): Promise<void> {
  await nextTask(viewer);
  await viewer.run(
    (_, plain, markup) => {
      const clipboardData = new DataTransfer();
      clipboardData.setData('text/plain', plain);
      clipboardData.setData('text/html', markup);
      // An event made by script inserts nothing by itself, so whatever appears afterwards was put
      // there by the program's own handler. It bubbles to reach a handler on an ancestor, and is
      // cancelable so that preventDefault has its usual effect.
      const event = new ClipboardEvent('paste', { clipboardData, bubbles: true, cancelable: true });
      document.activeElement!.dispatchEvent(event);
    },
    text,
    html,
  );
}

/** What the selected text gives to the clipboard. */
const copied = ({ page }: ViewerPage) =>
  page.evaluate(() => {
    // The copy handler is expected to fill this object. If none does, both strings come back
    // empty.
    const clipboardData = new DataTransfer();
    document.activeElement!.dispatchEvent(new ClipboardEvent('copy', { clipboardData, bubbles: true }));
    return { text: clipboardData.getData('text/plain'), html: clipboardData.getData('text/html') };
  });

test('the report says what was said, measured and chosen, and so does the paste key', async () => {
  // Set before startViewer, so that the program finds the variable when it starts.
  vi.stubEnv('OSTV_SPEECH_TEST', '1');
  const viewer = await openReportIn(await startViewer(study('Knee')), 'detailed');
  const { page } = viewer;
  const text = () => viewer.run(({ Report }) => Report.text());
  // This is evaluated in the window through its api, not by way of Report, so it tells what the
  // paste key delivers rather than what the panel holds.
  const pasted = async () => ((await viewer.window.evaluate('api.report.testKey()')) as { text: string }).text;
  expect(await text()).toContain('МРТ коленного сустава выполнена');
  await viewer.run(({ Report }) => Report.heard('Показания: МРТ левого коленного сустава'));
  expect(await text()).toContain('МРТ левого коленного сустава выполнена');
  await viewer.shows('.rch > .on', 'левого');
  // The phrase has switched the choice to the left side. The click takes the first option that
  // matches, and the sentence changes to the right side.
  await page.click('.rch > i');
  expect(await text()).toContain('МРТ правого коленного сустава выполнена');
  // The key's text may lag behind the report, hence the polling. Both sides are read anew at each
  // attempt.
  await vi.waitFor(async () => expect(await pasted()).toBe(await text()));
  // The key may follow the last letter at once.
  await page.click(saidIn('Кости'));
  await page.keyboard.type('Контуры ровные');
  // One task is the whole delay allowed here: the next check does not poll, so the last letter has
  // to be known to the key by then.
  await nextTask(viewer);
  expect(await pasted()).toContain('Контуры ровные');

  // Nothing that waits for a question or is hidden leaves by the key.
  const { platform } = viewer.program;
  await platform.clipboard.writeText('');
  // The mode is changed while the panel is open. The phrase heard next then belongs to the free
  // text and is not yet part of the report, so the key has to give an empty text.
  await page.evaluate(() => localStorage.setItem('osr_report_simple', '1'));
  await viewer.run(({ Report }) => Report.heard('Разрыв мениска'));
  await vi.waitFor(async () => expect(await pasted()).toBe(''));
});

test('undo takes back typing by itself, and redo brings back all of it', async () => {
  const viewer = await openReport('detailed');
  const { page } = viewer;
  await viewer.run(({ Report }) => Report.heard('Печень: киста'));
  await page.click(saidIn('Жёлчный пузырь'));
  await page.keyboard.type('отёк стенки');
  await page.click(saidIn('Почки'));
  await page.keyboard.type('камень');
  // Three steps exist by now: the dictated phrase and two typed texts, each of which counts as one
  // step however many letters it has. The button takes back the last and the two key presses the
  // others, so three redos are needed to restore them.
  await page.click('#report-undo');
  expect(await said(viewer)).toEqual(['Киста.', 'отёк стенки']);
  await combination(viewer, 'KeyZ');
  await combination(viewer, 'KeyZ');
  expect(await said(viewer)).toEqual([]);
  for (let i = 0; i < 3; i++) await combination(viewer, 'KeyY');
  expect(await said(viewer)).toEqual(['Киста.', 'отёк стенки', 'камень']);

  // The caret stays where the doctor types.
  await page.click(saidIn('Жёлчный пузырь'));
  await page.keyboard.press('End');
  await page.keyboard.press('Backspace');
  // Undo restores the letter that Backspace removed. The exclamation mark typed next shows where
  // the caret was left: it has to land behind the restored letter.
  await combination(viewer, 'KeyZ');
  await page.keyboard.type('!');
  expect(await said(viewer)).toEqual(['Киста.', 'отёк стенки!', 'камень']);

  // What was selected comes back by itself, also when it was deleted right after it had been typed.
  await combination(viewer, 'KeyA');
  // The deletion must be a step apart from the typing before it. If both were joined, undo would
  // give back «отёк стенки» without its exclamation mark.
  await page.keyboard.press('Delete');
  await combination(viewer, 'KeyZ');
  expect(await said(viewer)).toEqual(['Киста.', 'отёк стенки!', 'камень']);

  // A choice takes no caret, but it is taken back by the same key.
  await page.keyboard.press('Escape');
  await page.click('.rch > i');
  await page.waitForSelector('.rch > .on');
  await combination(viewer, 'KeyZ');
  // A choice group without a chosen option is what undo has to bring back.
  await page.waitForSelector('.rch:not(:has(.on))');
});

test('what is typed in any text of a section is in the report', async () => {
  const viewer = await openReport('detailed');
  const { page } = viewer;
  const words = [];
  for (const part of await page.$$('.rep-section:nth-of-type(5) > .rep-part')) {
    // Hidden parts cannot be clicked, so they get no word. The words are numbered by how many were
    // typed, not by the position of the part.
    if (!(await part.isVisible())) continue;
    words.push(`слово${words.length}`);
    await part.click();
    await page.keyboard.type(words.at(-1)!);
  }
  // Without this count the last check would also pass if the loop had found nothing to type into.
  expect(words).toHaveLength(2);
  // Lower case on this side lets a word match even where the report begins a sentence with a
  // capital.
  const text = await viewer.run(({ Report }) => Report.text().toLowerCase());
  expect(words.filter((word) => !text.includes(word))).toEqual([]);
});

test('text is dragged into another section, and into none of its titles', async () => {
  const viewer = await openReport('detailed');
  const { page } = viewer;
  // The mouse works in viewport coordinates, as boundingBox gives them, so source and target both
  // have to lie within the visible area.
  await page.setViewport({ width: 1400, height: 1000 });
  await page.click(saidIn('Почки'));
  await page.keyboard.type('камень');
  // Selects the whole text of the kidneys, presses on the selection, and lets go 20 pixels right
  // and 10 down from the corner of the target. The source must hold text that lies under that same
  // offset, or there is no selection to grab.
  const dragTo = async (target: string) => {
    const source = (await page.$(saidIn('Почки')))!;
    await source.click();
    await combination(viewer, 'KeyA');
    const { x, y } = (await source.boundingBox())!;
    await page.mouse.move(x + 20, y + 10);
    await page.mouse.down();
    // Only a slow start is a drag.
    await page.mouse.move(x + 28, y + 14, { steps: 3 });
    const { x: left, y: top } = (await (await page.$(target))!.boundingBox())!;
    await page.mouse.move(left + 20, top + 10, { steps: 5 });
    await page.mouse.up();
  };
  await dragTo('.rep-section:has([aria-label="Надпочечники"]) .rep-title');
  // Dropped on a title, the text has to stay where it was, and stay whole.
  expect(await said(viewer)).toEqual(['камень']);
  await dragTo(saidIn('Надпочечники'));
  await viewer.shows(saidIn('Надпочечники'), 'камень');
  // A single entry proves that the word was moved and not duplicated.
  expect(await said(viewer)).toEqual(['камень']);
  // Removal from one section and insertion into the other are one step, so a single undo puts the
  // word back.
  await combination(viewer, 'KeyZ');
  await viewer.shows(saidIn('Почки'), 'камень');
});

test('copied ready text takes no example number along, and only the chosen option', async () => {
  const viewer = await openReport('detailed');
  const { page } = viewer;
  // Returns both forms of the clipboard, since a later paste chooses between them by where it
  // lands.
  const copyReady = async (title: string) => {
    // Beside its choices.
    await page.click(`.rep-tpl[aria-label="${title}"]`, { offset: { x: 20, y: 10 } });
    await combination(viewer, 'KeyA');
    return copied(viewer);
  };
  // An option is chosen first, so that the copied method can be checked for naming that one and
  // leaving out its alternative.
  await page.click('.rch > i');
  const method = await copyReady('Методика');
  // The markup is stripped of its tags, so that the same two checks hold for the plain and the
  // formatted form.
  for (const form of [method.text, method.html.replace(/<[^>]*>/g, '')]) {
    expect(form).toContain('без внутривенного контрастирования');
    expect(form).not.toContain('с внутривенным');
  }
  const { text, html } = await copyReady('Сосуды');
  // A dash stands where the ready text shows its example number, so nobody who pastes this
  // elsewhere gets a size that was not measured.
  expect(text).toContain('Воротная вена диаметром — мм.');
  await page.click(saidIn('Дополнительно'));
  await paste(viewer, text, html);
  expect(await viewer.run(({ Report }) => Report.text())).not.toContain('11 мм');
  // There the example is one.
  await page.click('.rep-tpl[aria-label="Селезёнка"]');
  // The same clipboard goes into ready text this time, and the sentence shows its example of 11 mm
  // again. Pasted among the doctor's own words above, it must not bring that number into the
  // report.
  await paste(viewer, text, html);
  await viewer.shows('.rep-tpl[aria-label="Селезёнка"]', '11 мм');
});

test('pasted sentences stay apart from those that stand there', async () => {
  const viewer = await openReport('simple');
  const { page } = viewer;
  await viewer.run(({ Report }) => Report.heard('холедох 9 мм'));
  await page.click('.rep-raw');
  await combination(viewer, 'End');
  // The vertical tab stands for a line break and has to become one. The other pastes try the
  // joints: «5 мм» needs a space added before it, « справа» brings its own and must not get a
  // second, and the soft hyphen inside a word has to vanish.
  await paste(viewer, 'Печень увеличена.\vВ почке киста');
  await paste(viewer, '5 мм');
  await paste(viewer, ' справа, камень');
  await paste(viewer, 'в моче\u00adточнике слева');
  // Compared as markup, because textContent would not show the line breaks.
  expect(await page.$eval('.rep-raw', ({ innerHTML }) => innerHTML)).toBe(
    'холедох 9 мм<br>Печень увеличена.<br>В почке киста 5 мм справа, камень в мочеточнике слева',
  );
});

test('a number that is pasted into the report of another patient stays as it is when its line is pulled', async () => {
  const studyOf = (name: string) => ({ ...study('Abdomen'), patient: { name, id: name } });
  const viewer = await nextPatient(studyOf('First'), studyOf('Second'));
  const { page } = viewer;
  await viewer.run(() => localStorage.setItem('osr_report_simple', '0'));
  await viewer.run(({ Report }) => Report.toggle(true));
  // The name in the panel alone is not enough to go on: the sections must be there too, and the
  // viewer settled, before anything is dictated or clicked.
  const turnTo = async (name: string) => {
    await viewer.run(({ app, showStudy }, one) => showStudy(app.studies.find((s) => s.patientName === one)!), name);
    await viewer.shows('#report-study', name);
    await page.waitForSelector('.rep-section');
    await viewer.settled();
  };
  await turnTo('First');
  await viewer.run(({ Report }) => Report.heard('В печени киста'));
  // The line runs from x 10 to x 22 and reads 12 mm. The drag further down takes its end at 22 to
  // 30, which makes it 20 mm.
  await viewer.measure(12, 15);
  await page.click('#report-waiting');
  await page.click(saidIn('Печень'));
  await combination(viewer, 'KeyA');
  const { text, html } = await copied(viewer);
  await turnTo('Second');
  await page.click(saidIn('Печень'));
  // Both forms of the clipboard are pasted, so that anything in the markup that ties the number to
  // its line comes along. In the second patient's report that tie must have no effect: the number
  // stays 12 when the line grows to 20.
  await paste(viewer, text, html);
  await turnTo('First');
  await viewer.drag(0, [
    [22, 15],
    [30, 15],
  ]);
  await viewer.shows(saidIn('Печень'), 'киста 20 мм');
  await turnTo('Second');
  expect(await said(viewer)).toEqual(['В печени киста 12 мм.']);
});

test('titles are typed letter by letter and undone as one step, and so are sections that come and go', async () => {
  const viewer = await openReport('detailed');
  const { page } = viewer;
  const titles = () => page.$$eval('.rep-title', (all) => all.map(({ textContent }) => textContent!));
  const before = await titles();
  // Tried again until a button with exactly this text exists. It is clicked in the same pass that
  // returns it, which ends the waiting, so there is one click and not several.
  const press = (label: string) =>
    viewer.until((_, text) => {
      const button = [...document.querySelectorAll('button')].find(({ textContent }) => textContent === text);
      button?.click();
      return button;
    }, label);
  await page.click('#report-template');
  await press('Править названия и состав разделов');
  // The triple click selects the old title, so that typing replaces it.
  await page.click('.rep-title', { count: 3 });
  await page.keyboard.type('Желудок и кишка');
  expect(await titles()).toEqual(['Желудок и кишка', ...before.slice(1)]);
  await press('+ Раздел');
  await page.click('.rep-section:nth-of-type(2) .rep-remove');
  const edited = await titles();
  // The first title is renamed and the second removed, hence slice(2). The new section is expected
  // before the last two, which is why the old titles are split at -2.
  expect(edited).toEqual(['Желудок и кишка', ...before.slice(2, -2), 'Новый раздел', ...before.slice(-2)]);
  // Three steps for three changes: the title, the added section and the removed one. Were each
  // letter a step, three undos would not reach the beginning.
  for (let i = 0; i < 3; i++) await page.click('#report-undo');
  expect(await titles()).toEqual(before);
  for (let i = 0; i < 3; i++) await combination(viewer, 'KeyY');
  expect(await titles()).toEqual(edited);
});

test('a closed dialog gives the caret back, and undo of another template names the one before', async () => {
  const viewer = await openReport('detailed');
  const { page } = viewer;
  const press = (label: string) => page.locator(`dialog button ::-p-text(${label})`).click();
  await page.click(saidIn('Почки'));
  await page.click('#report-template');
  await page.click('.rep-templates summary');
  await press('Автотексты…');
  await page.waitForSelector('.rep-autotexts');
  await page.keyboard.press('Escape');
  // No click comes before this typing, so the word reaches the kidneys only if closing the dialog
  // has put the caret back there.
  await page.keyboard.type('камень');
  await viewer.shows(saidIn('Почки'), 'камень');

  // Read before the template changes, to be compared with the name that undo brings back.
  const name = await page.$eval('#report-template', ({ textContent }) => textContent!);
  await page.click('#report-template');
  await press('Орбиты');
  await press('Начать заново');
  await viewer.shows('#report-template', 'Орбиты');
  await page.click('#report-undo');
  await viewer.shows('#report-template', name);
});

test('in a draft too, undo and redo lose nothing', async () => {
  const viewer = await openReport('simple');
  const { page } = viewer;
  await viewer.run(({ Report }) => Report.heard('В печени киста 23 мм.'));
  await page.click('.rep-raw');
  await page.keyboard.press('End');
  await page.keyboard.type(' Селезёнка увеличена.');
  const raw = () => page.$eval('.rep-raw', ({ textContent }) => textContent);
  // The typed sentence is one step apart from the dictated one, so undo leaves the dictation in
  // place.
  await combination(viewer, 'KeyZ');
  expect(await raw()).toBe('В печени киста 23 мм.');
  await combination(viewer, 'KeyY');
  expect(await raw()).toBe('В печени киста 23 мм. Селезёнка увеличена.');

  await page.click('#report-assemble');
  await page.waitForSelector('.assembled > .rep-said');
  const drafts = () =>
    page.$$eval('.assembled > .rep-said', (editors) => editors.map(({ textContent }) => textContent));
  const assembled = await drafts();
  await page.click('.assembled > .rep-said');
  await page.keyboard.type('Подкапсульно');
  const typed = await drafts();
  // Shows that the typing did reach the draft. If it had not, the comparisons after undo and redo
  // would prove nothing.
  expect(typed).not.toEqual(assembled);
  await combination(viewer, 'KeyZ');
  expect(await drafts()).toEqual(assembled);
  // The first undo took the typed word, and this one takes the assembled draft itself. Two redos
  // then bring back both, including the edit.
  await combination(viewer, 'KeyZ');
  expect(await drafts()).toEqual([]);
  await combination(viewer, 'KeyY');
  await combination(viewer, 'KeyY');
  expect(await drafts()).toEqual(typed);
});

test('a number in the report follows its line, and is no measurement without it', async () => {
  const viewer = await openReport('detailed');
  const { page } = viewer;
  // The click and Escape leave the section without a caret in it, and the measured size then fills
  // the slot of the ready sentence.
  await page.click(saidIn('Сосуды'));
  await page.keyboard.press('Escape');
  await viewer.measure(20, 15);
  await viewer.shows('.rslot.filled[data-ref]', '20 мм');
  // Pulls the start of the line from x 10 to x 4 while its end stays at 30, so 20 mm becomes 26
  // mm.
  await viewer.drag(0, [
    [10, 15],
    [4, 15],
  ]);
  await viewer.shows('.rslot.filled[data-ref]', '26 мм');
  expect(await viewer.run(({ Report }) => Report.text())).toContain('Воротная вена диаметром 26 мм.');
  // Deletes the line, not the text. The number stays in the sentence but loses its data-ref, the
  // mark of a number that follows a line.
  await page.keyboard.press('Delete');
  await viewer.shows('.rslot.filled:not([data-ref])', '26 мм');
  expect(await viewer.run(({ Report }) => Report.text())).toContain('Воротная вена диаметром 26 мм.');
});

test('a size that was measured for a phrase stays the one of its line when more is dictated, and after undo', async () => {
  const viewer = await openReport('detailed');
  const { page } = viewer;
  const text = () => viewer.run(({ Report }) => Report.text());
  const say = (phrase: string) => viewer.run(({ Report }, one) => Report.heard(one), phrase);
  await say('В печени киста');
  await viewer.measure(12, 15);
  await page.click('#report-waiting');
  expect(await text()).toContain('Печень: В печени киста 12 мм.');
  // Moves the far end of the line while the near end stays at x 10, so the new length equals the
  // second argument. The first argument has to be the present length, or the drag misses the end.
  const pull = async (from: number, to: number) => {
    await viewer.drag(0, [
      [10 + from, 15],
      [10 + to, 15],
    ]);
    await viewer.shows(saidIn('Печень'), `${to} мм`);
  };
  await pull(12, 20);
  // The dictated 12 mm equals the size the line had at first. It must neither be taken for that
  // line's number nor set the first finding back from 20 to 12.
  await say('в печени гемангиома 12 мм');
  expect(await text()).toContain('В печени киста 20 мм.\nВ печени гемангиома 12 мм.');
  await pull(20, 30);
  // The order takes back the second phrase but not the pull before it: the first finding keeps its
  // 30 mm.
  await say('отмени');
  await say('в печени гемангиома 15 мм');
  expect(await text()).toContain('В печени киста 30 мм.\nВ печени гемангиома 15 мм.');
});

test('of two sizes alike each still follows its own line once an order has changed words of the report', async () => {
  const viewer = await openReport('detailed');
  const say = (phrase: string) => viewer.run(({ Report }, one) => Report.heard(one), phrase);
  for (const [phrase, y] of [
    ['в печени киста', 15],
    ['в почке камень', 20],
  ] as const) {
    // Both lines measure 12 mm and differ just in their height in the image, so the numbers cannot
    // be told apart by value.
    await say(phrase);
    await viewer.measure(12, y);
    await viewer.page.click('#report-waiting');
  }
  // The order rewrites words next to the second number. The drag that follows lengthens the line
  // at height 20, and the size in the kidneys alone may change.
  await say('замени камень на полип');
  await viewer.drag(0, [
    [22, 20],
    [30, 20],
  ]);
  await viewer.shows(saidIn('Почки'), '20 мм');
  await say('селезёнка увеличена');
  const text = await viewer.run(({ Report }) => Report.text());
  expect(text).toContain('киста 12 мм');
  expect(text).toContain('полип 20 мм');
});

test('who types goes on behind the number that was measured for the sentence', async () => {
  const viewer = await openReport('detailed');
  const { page } = viewer;
  await page.click(saidIn('Почки'));
  await page.keyboard.type('Справа киста ');
  await viewer.measure(20, 15);
  // Puts the size in at the caret, which has to end up behind it. The space typed before it must
  // not be doubled.
  await page.click('#report-waiting');
  await page.keyboard.type(', слева норма');
  expect(await said(viewer)).toEqual(['Справа киста 20 мм, слева норма']);
});

test('a size that went into the ready text by itself belongs to the finding behind which the doctor puts it', async () => {
  const viewer = await openReport('detailed');
  const { page } = viewer;
  await page.click(saidIn('Сосуды'));
  await page.keyboard.press('Escape');
  await viewer.measure(20, 15);
  await viewer.shows('.rslot.filled', '20 мм');
  // forEach passes heard as a bare function, with the index as a second argument, so heard must
  // manage without its object and ignore what follows the phrase.
  await viewer.run(({ Report }) => ['в печени киста', 'вставь размер'].forEach(Report.heard));
  const text = () => viewer.run(({ Report }) => Report.text());
  expect(await text()).toContain('Печень: В печени киста 20 мм.');
  // The size has moved: it may not remain in the ready sentence as well. One undo returns it
  // there.
  expect(await text()).not.toContain('Воротная вена диаметром 20 мм');
  await page.click('#report-undo');
  expect(await text()).toContain('Воротная вена диаметром 20 мм');
});

test('a draft that is left behind contradicts nothing that leaves, and taken in it keeps the measured number', async () => {
  const viewer = await openReport('detailed');
  const { page, program } = viewer;
  await viewer.run(() => localStorage.setItem('osr_report_free', '1'));
  await page.click(saidIn('Сосуды'));
  await viewer.measure(20, 15);
  await viewer.shows('.rslot.filled', '20 мм');
  await viewer.run(({ Report }) => Report.heard('Воротная вена расширена, тромб в просвете.'));
  await page.click('#report-assemble');
  await viewer.shows('.assembled > .rep-said', 'тромб');
  // The first press just warns that the draft stays behind. The second press copies.
  await page.click('#report-copy');
  await viewer.shows('#status', 'Черновик останется в окне');
  await page.click('#report-copy');
  await viewer.shows('#status', 'Описание скопировано');
  // The draft has not been accepted, yet the ready sentence that it contradicts must already be
  // absent from the copied text.
  expect(await program.platform.clipboard.readText()).not.toContain('патологических изменений');
  await page.click('#report-accept');
  await viewer.shows('#status', 'Принято');
  await expect
    .poll(() => viewer.run(({ Report }) => Report.text()))
    .toContain('Сосуды: Воротная вена расширена, тромб в просвете. Воротная вена диаметром 20 мм.');
});

test('behind an order that changed nothing, a size is taken back without its phrase', async () => {
  const viewer = await openReport('simple');
  const say = (...said: string[]) => viewer.run(({ Report }, phrases) => phrases.forEach(Report.heard), said);
  await say('киста печени');
  await viewer.measure(12, 15);
  await say('вставь размер');
  await viewer.shows('.rep-raw', 'киста печени 12 мм');
  // The first order finds no such word and changes nothing. The second must still see the size
  // behind the phrase and remove that alone.
  await say('удали слово камень', 'убери размер');
  const raw = () => viewer.page.$eval('.rep-raw', ({ textContent }) => textContent);
  expect(await raw()).toBe('киста печени');
  // The last phrase has none.
  await say('селезёнка обычная', 'убери размер');
  expect(await raw()).toContain('селезёнка обычная');
});

test('«сотри всё» takes out the whole free dictation, and «всё про почки» what was told of them', async () => {
  const viewer = await openReport('simple');
  const say = (...said: string[]) =>
    viewer.run(({ Report }, phrases) => {
      // The text is read in the same call, directly after the phrases, so the orders have to take
      // effect before heard returns.
      phrases.forEach(Report.heard);
      return document.querySelector('.rep-raw')!.textContent;
    }, said);
  const told = ['печень обычная', 'в левой почке киста 9 мм', 'правая почка обычная'];
  // The two kidney phrases go, though one names the left and the other the right and in different
  // word forms. The liver stays.
  expect(await say(...told, 'всё про почки сотри')).toBe('печень обычная');
  expect(await say('аорта не расширена', 'сотри всё это прошлый пациент')).toBe('');
  expect(await say('отмена')).toContain('аорта не расширена');
});

test.each(['simple', 'detailed'] as const)(
  'a size asked for too early gets its number when it is measured: %s',
  async (mode) => {
    const viewer = await openReport(mode);
    // Joins the report and the free text, so that the same checks serve both modes. The .rep-raw
    // element therefore has to exist in the detailed mode too.
    const text = () => viewer.run(({ Report }) => Report.text() + document.querySelector('.rep-raw')!.textContent);
    await viewer.run(({ Report }) => ['в печени киста', 'вставь размер', 'селезёнка обычная'].forEach(Report.heard));
    await viewer.shows('#status', 'Измерения ещё нет');
    expect(await text()).toContain('___ мм');
    await viewer.measure(20, 15);
    // The number must stand directly behind its own finding, although another phrase was dictated
    // after the gap was left.
    await vi.waitFor(async () => expect(await text()).toMatch(/киста\s*20 мм/));
    expect(await text()).not.toContain('___');
  },
);

test('in the simple window a number waits for its phrase', async () => {
  const viewer = await openReport('simple');
  const { page } = viewer;
  await viewer.measure(12, 15);
  await viewer.shows('#report-waiting', 'Вставить 12 мм');
  await page.click('#report-waiting');
  // With no phrase to belong to, the number is refused but not lost: the same button puts it in
  // once something has been named.
  await viewer.shows('#status', 'Сначала назовите то, что измерено');
  expect(await page.$('.rslot.filled')).toBe(null);
  await viewer.run(({ Report }) => Report.heard('киста печени'));
  await page.click('#report-waiting');
  expect(await page.$eval('.rep-raw', ({ textContent }) => textContent)).toBe('киста печени 12 мм');
  await page.click('#report-assemble');
  await viewer.shows('.assembled > .rep-said', 'Киста печени 12 мм');
  // Copying takes the draft in, and that changes nothing of what its conclusion was made from.
  await page.locator('#report-offer button').click();
  const { clipboard } = viewer.program.platform;
  // The clipboard gets a different word before each copy, so a text left over from the first round
  // cannot pass for the result of the second.
  for (const before of ['first', 'second']) {
    await clipboard.writeText(before);
    await page.click('#report-copy');
    await vi.waitFor(async () => expect(await clipboard.readText()).toContain('Киста печени 12 мм'));
  }
});

test('what stands in the line for typed phrases is assembled too; words left out are denied by nothing that leaves', async () => {
  const viewer = await openReport('simple', 'Knee');
  const { page } = viewer;
  await viewer.run(({ Report }) => Report.heard('разрыв медиального мениска'));
  await page.type('#report-typed', 'киста Бейкера 2 см');
  await page.click('#report-assemble');
  // One draft comes from the dictation and the other from the typed phrase, which was never
  // confirmed with Enter.
  await viewer.until(() => document.querySelectorAll('.assembled > .rep-said').length === 2);
  await page.type('#report-typed', 'выпот');
  await page.click('#report-copy');
  await viewer.shows('#status', 'остался текст, который не войдёт в описание');
  await page.click('#report-copy');
  await viewer.shows('#status', 'Описание скопировано');
  const report = await viewer.run(({ Report }) => Report.text());
  expect(report).toContain('Киста Бейкера 2 см');
  // The typed effusion did not enter the report, but the ready sentence that denies it has to be
  // gone all the same.
  expect(report).not.toContain('Количество жидкости не увеличено');

  // Nothing is commanded by a press on the button, and the doctor hears what stayed behind.
  await page.type('#report-typed', 'сотри это');
  await page.click('#report-copy');
  await viewer.shows('#status', 'Не вошло в протокол: сотри это');
  // The text that looks like an order must have changed nothing, neither by being carried out nor
  // by being added.
  expect(await viewer.run(({ Report }) => Report.text())).toBe(report);
});
