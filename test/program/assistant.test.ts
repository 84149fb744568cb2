/*
 * Speaks phrases to the report assistant in a real viewer page and checks the report, the status
 * line and the offered conclusion that come of them. A local server takes the place of the model's
 * relay, through OSTV_RELAY_URL; in the first test it holds answers back, in the others it returns
 * an empty object. Phrases are said one after the other and each is awaited, because a size, a
 * side or a «нет» refers to what was said before. The last test runs a table of studies through a
 * single viewer and gathers the rows that fail.
 */
import type { ServerResponse } from 'node:http';
import { join } from 'node:path';
import { expect, test, vi } from 'vitest';
import { WAIT_MS } from '../limits.ts';
import { localServer } from '../localServer.ts';
import { testFolder } from '../programRig.ts';
import { writeStudy } from '../studies/study.ts';
import { openReport } from './openReport.ts';
import { nextPatient } from './sharedViewer.ts';
import { startViewer, type ViewerPage } from './viewerPage.ts';

/**
 * The function runs in the page, where this file's variables don't exist, so the phrase travels as
 * an argument.
 */
const say = (viewer: ViewerPage, phrase: string) => viewer.run(({ Report }, text) => Report.heard(text), phrase);
const text = (viewer: ViewerPage) => viewer.run(({ Report }) => Report.text());

/** Waits until the page has taken the model's last answer. */
const modelAnswered = (viewer: ViewerPage) =>
  viewer.until(() => !document.querySelector<HTMLInputElement>('#report-typed')!.placeholder.startsWith('Нейросеть'));

test('only what the doctor confirmed enters the report, and neither a name nor a late answer gets through', async () => {
  // Questions about what was said are kept open here until the test answers them, which lets it
  // change the report in between. Other questions get their advice at once.
  const held: ServerResponse[] = [];
  // JSON within JSON: the model's reply is itself a string in the field «text».
  const answer = (response: ServerResponse, reply: object) =>
    response.end(JSON.stringify({ text: JSON.stringify(reply) }));
  const relay = await localServer(({ body }, response) =>
    body.includes('Врач сказал') ? held.push(response) : answer(response, { check: ['Оцените протоки.'] }),
  );
  vi.stubEnv('OSTV_RELAY_URL', relay.url);
  const viewer = await startViewer({ description: 'abdomen', series: [{ rows: 8 }] });
  // The settings and the acknowledgement are in place before the report is opened.
  await viewer.run(async ({ Report }) => {
    Object.assign(localStorage, { osr_report_simple: '0', osr_report_side: '1' });
    await api.report.aiAck();
    await Report.toggle(true);
  });
  await viewer.shows('#report-assist', 'Брюшная полость');

  await say(viewer, 'киста печени');
  await viewer.shows('.rep-draft', 'ждёт подтверждения: 4');
  // The lookahead demands that «пристеночных» stands nowhere behind the liver's line: typical
  // sentences that wait for confirmation aren't in the report yet.
  expect(await text(viewer)).toMatch(/Печень: Киста печени\.\n(?![\s\S]*пристеночных)/);
  await say(viewer, 'седьмой сегмент');
  await say(viewer, 'Всё типичное верно.');
  await viewer.until(({ Report }) => Report.text().includes('пристеночных узлов нет'));
  expect(await text(viewer)).toContain(
    'Печень: Киста печени, седьмой сегмент, с чёткими ровными контурами. Содержимое',
  );
  // Spoken in centimetres and written in millimetres: 2,5 × 1,3 cm becomes 25 × 13 mm.
  await say(viewer, 'два и пять на один и три сантиметра');
  await viewer.shows('.rep-draft', 'всё подтверждено');
  const cyst = 'В S7 печени определяется тонкостенная киста размерами 25 × 13 мм, с чёткими ровными контурами.';
  expect(await text(viewer)).toContain(`Печень: ${cyst}`);
  // Everything so far was worked out without the model, since the relay has had no request at all.
  expect(relay.received).toEqual([]);
  await say(viewer, 'убери шаблон');
  expect(await text(viewer)).toContain('пристеночных узлов нет.\nЖёлчный пузырь');

  await viewer.page.click('#report-assist > header input');
  await viewer.page.locator('.assist-notice .primary').click();
  await viewer.shows('.assist-advice', 'Оцените протоки.');
  // What was said stands there before the model has answered.
  await say(viewer, 'там какие-то фестоны');
  expect(await text(viewer)).toContain('Там какие-то фестоны.');
  // From here on the question is at the relay and unanswered, so the removal below surely comes
  // before the answer.
  await vi.waitUntil(() => held.length);
  await viewer.page.locator('#report-history-button').click();
  await viewer.page.locator('#report-history li button').click();
  await viewer.shows('#status', 'Убрано');
  await viewer.page.locator('#report-history header button').click();
  // The answer belongs to a phrase that has been taken out meanwhile. If it were still applied,
  // the wording checked for below would appear.
  answer(held[0]!, { set: { complex: 1 } });
  await modelAnswered(viewer);
  // The phrase contains a name. It must be turned down with a message, stay out of the text and,
  // as checked further down, out of each request.
  await say(viewer, 'пациентка Иванова Мария Петровна');
  await viewer.shows('#status', 'данные пациента');
  expect(await text(viewer)).not.toMatch(/утолщённые|фестоны/);

  await say(viewer, 'там узлы');
  // The same race again, this time with undo in place of the history. The count must pass 1
  // because the first response is still in the list.
  await vi.waitUntil(() => held.length > 1);
  await viewer.page.locator('#report-undo').click();
  await viewer.shows('#status', 'отменено');
  answer(held[1]!, { set: { complex: 1 } });
  await modelAnswered(viewer);
  await say(viewer, 'в обычный текст');
  await viewer.shows('#status', 'стал обычным текстом');
  expect(await text(viewer)).not.toMatch(/утолщённые|Иванова/);
  // Looks through all bodies the relay received, not just the last one.
  expect(relay.received.map(({ body }) => body).join()).not.toContain('Иванова');

  // The same input as before is clicked a second time, and the phrases that follow need no answer
  // from the relay.
  await viewer.page.click('#report-assist > header input');
  await say(viewer, 'киста левой почки');
  await viewer.shows('.rep-draft', 'Киста почки');
  await say(viewer, 'Селезёнка');
  await viewer.shows('#status', 'Раздел описания: Селезёнка');
  expect(await text(viewer)).toContain('Почки: Киста левой почки.');

  // A section's name, and yet an order.
  await say(viewer, 'киста печени');
  await say(viewer, 'заключение');
  await viewer.shows('#status', 'заключение предложено');

  // A side belongs to its finding, and what has no card is concluded on, too.
  const said = ['киста правой почки 12 мм', 'левая почка', 'не изменена', 'метастаз в шестом сегменте печени 20 мм'];
  for (const phrase of [...said, 'заключение']) await say(viewer, phrase);
  // Reads the conclusion while it is only offered. The optional chaining gives undefined as long
  // as there is none, and the poll below then tries again.
  const offered = () =>
    viewer.run(() => document.querySelector('#report-sections .rep-offered[title*="принимает"]')?.textContent);
  // The metastasis was told last but comes first; the cyst of the right kidney follows it. «левая
  // почка» and «не изменена» were two phrases and form one sentence.
  await expect.poll(offered).toMatch(/^Метастаз в шестом сегменте печени 20 мм\. .*Киста правой почки/);
  expect(await text(viewer)).toContain('Левая почка не изменена');

  // What is normal elsewhere stands there, «отмени» takes a whole phrase back, and a dictated conclusion is none of the finding.
  const more = [
    'печень',
    'киста печени',
    'лимфоузлы не увеличены',
    'спленомегалия',
    'отмени',
    'заключение асцит новый абзац киста печени',
  ];
  for (const phrase of more) await say(viewer, phrase);
  // «новый абзац» within the dictated conclusion becomes a line break, so ascites and cyst stand
  // on lines of their own.
  expect(await text(viewer)).toMatch(
    /Лимфатические узлы: Лимфоузлы не увеличены[\s\S]*Заключение\nАсцит\.\nКиста печени/,
  );
  expect(await text(viewer)).not.toMatch(/спленомегалия/i);
});

test('each place has a finding of its own, and what is said of another organ goes to its section', async () => {
  // An empty object has no «text», so the findings here must come from the phrases alone.
  const relay = await localServer((_question, response) => response.end('{}'));
  vi.stubEnv('OSTV_RELAY_URL', relay.url);
  const viewer = await nextPatient({ description: 'МРТ поясничного отдела', series: [{ rows: 8 }] });
  // Replaces the clipboard's write, so the test reads the copied report from the recorded call and
  // leaves the real clipboard alone.
  const copied = vi.spyOn(viewer.program.platform.clipboard, 'writeText').mockResolvedValue();
  await viewer.run(async ({ Report }) => {
    Object.assign(localStorage, { osr_report_simple: '0', osr_report_side: '1' });
    await Report.toggle(true);
  });
  await viewer.shows('#report-assist', 'Позвоночник');
  // The fourth phrase puts a protrusion of 2 mm at L2-L3, and «нет, L3-L4» moves it. In the end
  // L3-L4 has the 2 mm, and L2-L3 is back at its typical sentence.
  const said = [
    'протрузия диска L4-L5 4 мм',
    'корешки не сдавлены',
    'протрузия диска L5-S1 3 мм',
    'на L2-L3 2 мм',
    'нет, L3-L4',
    'крестец без особенностей',
    'протрузия L1-L2 1 мм',
    'заключение',
  ];
  for (const phrase of said) await say(viewer, phrase);
  await viewer.shows('#status', 'заключение предложено');
  // The click accepts the offered conclusion, which puts it into the text that is copied next.
  await viewer.run(() =>
    document.querySelector<HTMLElement>('#report-sections .rep-offered[title*="принимает"]')!.click(),
  );
  await viewer.page.click('#report-copy');
  await vi.waitUntil(() => copied.mock.calls.length);
  const report = copied.mock.calls[0]![0];
  // The roots were mentioned without a level, so they belong to the segment told just before,
  // L4-L5.
  expect(report).toMatch(/Сегмент L4-L5: Протрузия диска L4-L5 4 мм\..*Корешки не сдавлены/);
  expect(report).toContain('Сегмент L5-S1: Протрузия диска L5-S1 3 мм.');
  expect(report).toMatch(/Сегмент L3-L4: Протрузия на L3-L4 2 мм/);
  expect(report).toMatch(/Сегмент L2-L3: Диск за пределы/);
  expect(report).toContain('Крестцовый отдел: Крестец без особенностей');
  expect(report).toContain('Сегмент L1-L2: Протрузия L1-L2 1 мм.');

  // What is denied leaves the accepted conclusion, too, also when it was told before the open finding.
  expect(await text(viewer)).toMatch(/Заключение\n.*L5-S1/);
  await say(viewer, 'протрузии L5-S1 нет');
  // A dot doesn't match a line break, so the lookahead covers just the line below «Заключение»:
  // L5-S1 must be gone from it while L4-L5 stays.
  expect(await text(viewer)).toMatch(/L5-S1: Протрузии L5-S1 нет\.[\s\S]*Заключение\n(?!.*L5-S1).*L4-L5/);
  // A size is of what was told last, where the finding has its own.
  for (const phrase of ['грыжа L2-L3 6 мм', 'секвестр', '8 мм']) await say(viewer, phrase);
  // Two sizes in one section: 6 mm stays with the hernia, and 8 mm goes to the sequester, which
  // was told last.
  expect(await text(viewer)).toContain('Сегмент L2-L3: Грыжа L2-L3 6 мм. Секвестр 8 мм.');
});

test('a finding without a card leaves the open one for the conclusion, and stands in its own section', async () => {
  const relay = await localServer((_question, response) => response.end('{}'));
  vi.stubEnv('OSTV_RELAY_URL', relay.url);
  const viewer = await nextPatient({ description: 'abdomen', series: [{ rows: 8 }] });
  await viewer.run(async ({ Report }) => {
    Object.assign(localStorage, { osr_report_simple: '0', osr_report_side: '1' });
    await Report.toggle(true);
  });
  await viewer.shows('#report-assist', 'Брюшная полость');
  // «сотри это» takes out the haemangioma of 13 mm only; the cyst of 6 mm is still expected
  // further down.
  const said = ['печень в четвёртом сегменте киста 6 мм', 'рядом в пятом гемангиома 13 мм', 'стоп, сотри это'];
  for (const phrase of said) await say(viewer, phrase);
  expect(await text(viewer)).not.toContain('гемангиома');
  // «перейди к почкам» matters for the phrase behind it, which names a side and a stone but no
  // organ.
  const more = [
    'рядом в пятом гемангиома 14 мм',
    'перейди к почкам',
    'слева камень 5 мм',
    'в правой почке киста верхнего полюса 30 мм',
    'селезёнка норма',
    'заключение',
  ];
  for (const phrase of more) await say(viewer, phrase);
  await viewer.shows('#status', 'заключение предложено');
  // Polled, as the text may still change after the status has appeared.
  await expect
    .poll(() => text(viewer))
    .toMatch(
      /Печень: .*киста 6 мм[\s\S]*гемангиома 14 мм[\s\S]*Почки: Слева камень 5 мм[\s\S]*киста верхнего полюса,? 30 мм/,
    );
  const offered = await viewer.run(
    () => document.querySelector('#report-sections .rep-offered[title*="принимает"]')?.textContent,
  );
  // The conclusion gathers findings only, so a sentence that denies something has no place in it.
  expect(offered).not.toContain('не выявлено');
  for (const finding of [/киста печени/i, /гемангиома 14 мм/, /камень 5 мм/, /верхний полюс, 30 мм/])
    expect(offered).toMatch(finding);

  // His own conclusion opens no finding.
  for (const phrase of ['в обычный текст', 'заключение острый калькулёзный холецистит']) await say(viewer, phrase);
  expect(await text(viewer)).toMatch(/Заключение\nОстрый калькулёзный холецистит/);
  for (const phrase of ['киста печени', 'заключение мр картина холедохолитиаза']) await say(viewer, phrase);
  // The cyst was the open finding, yet the conclusion is what was dictated behind the command,
  // with «мр картина» written as «МР-картина».
  expect(await text(viewer)).toMatch(/Заключение\nМР-картина холедохолитиаза/);
});

test('a size that was measured for a finding follows its line in description, conclusion and history', async () => {
  const relay = await localServer((_question, response) => response.end('{}'));
  vi.stubEnv('OSTV_RELAY_URL', relay.url);
  // With a spacing of 1, a pixel is a millimetre, so the lengths drawn below can be read directly
  // as sizes.
  const viewer = await startViewer({ description: 'abdomen', series: [{ rows: 64, cols: 64, spacing: 1 }] });
  await viewer.run(async ({ Report }) => {
    Object.assign(localStorage, { osr_report_simple: '0', osr_report_side: '1' });
    await Report.toggle(true);
  });
  await viewer.page.setViewport({ width: 1500, height: 1000 });
  await viewer.shows('#report-assist', 'Брюшная полость');
  await viewer.settled();
  await say(viewer, 'киста печени седьмой сегмент');
  // The assistant doesn't know the doctor's own templates, so the report stays with its own.
  await viewer.page.click('#report-template');
  await viewer.page.click('.rep-templates summary');
  await viewer.page.locator('dialog button ::-p-text(Сохранить как свой)').click();
  await viewer.page.waitForSelector('.rep-ask');
  // Takes the name that the dialog suggests.
  await viewer.page.keyboard.press('Enter');
  await viewer.shows('#status', 'Шаблон сохранён');
  // Nor does the finding need the model.
  vi.stubEnv('OSTV_RELAY_URL', '');
  // Closed and opened again, so that the report starts with the relay's address already empty; the
  // message below confirms that it now works on the computer.
  for (const isOpen of [false, true]) await viewer.run(({ Report }, open) => Report.toggle(open), isOpen);
  await viewer.shows('#report-assemble', 'на компьютере');
  await expect.poll(() => text(viewer)).toContain('Киста печени седьмой сегмент');
  await viewer.settled();
  // One that is removed gives way to the next.
  await viewer.measure(40, 20);
  // Deletes the line of 40 just drawn, so the finding must take its size from the two that follow,
  // 30 and 20.
  await viewer.page.keyboard.press('Delete');
  await viewer.measure(30, 20);
  await viewer.measure(20, 40);
  for (const phrase of ['всё типичное верно', 'киста правой почки']) await say(viewer, phrase);
  // The left button is taken off measuring first, as the click and the drag below are meant for a
  // line that already exists.
  await viewer.run(({ app }) => {
    app.tools.left = 'wl';
  });
  await viewer.click(0, [25, 20]);
  // Pulls the end of the first line from x = 40 to 46. Its length goes from 30 to 36, so 30×20
  // becomes 36×20 in the description, and the conclusion must say the same.
  await viewer.drag(0, [
    [40, 20],
    [46, 20],
  ]);
  await viewer.shows('.rep-said[aria-label="Печень"]', '36×20 мм');
  await say(viewer, 'заключение');
  await viewer.shows('.conclusion', 'Киста печени в S7 (36×20 мм)');
  await viewer.page.click('#report-history-button');
  // Removes the last entry of the list, after which the size must be gone from the whole text,
  // conclusion included.
  await viewer.page.locator('#report-history li:last-child button').click();
  expect(await text(viewer)).not.toContain('36×20');
});

test('a size for which the card has no item stands behind the words of the finding', async () => {
  const relay = await localServer((_, response) => response.end('{}'));
  vi.stubEnv('OSTV_RELAY_URL', relay.url);
  const viewer = await nextPatient({ description: 'Hip', series: [{ rows: 64, cols: 64, spacing: 1 }] });
  await viewer.run(({ Report }) => {
    Object.assign(localStorage, { osr_report_simple: '0', osr_report_side: '1' });
    Report.toggle(true);
  });
  await viewer.shows('#report-assist', 'Тазобедренные суставы');
  await viewer.settled();
  // The first number is the length in pixels, which gives the 17 mm below; the second only says
  // where the line is drawn.
  await viewer.measure(17, 15);
  // Naming the section with a colon puts the finding there, and the second phrase asks for the
  // measured size.
  for (const phrase of ['Полость сустава: выпот в правом суставе', 'вставь измерение']) await say(viewer, phrase);
  expect(await text(viewer)).toContain('Полость сустава: Выпот в правом суставе 17 мм.');

  // It goes with its section, and never into another one.
  const { page } = viewer;
  await say(viewer, 'разрыв вертлужной губы');
  await page.click('#report-template');
  await page.click('.rep-templates summary');
  await page.locator('dialog button ::-p-text(Править названия)').click();
  // Removes the section that is active, with the finding just told. The check covers the whole
  // report, so the finding may not turn up elsewhere either.
  await page.click('.active .rep-remove');
  expect(await text(viewer)).not.toMatch(/разрыв вертлужной/i);
});

test('a correction is of the finding that was told last, also after «заключение», and the texts follow it', async () => {
  const relay = await localServer((_, response) => response.end('{}'));
  vi.stubEnv('OSTV_RELAY_URL', relay.url);
  const viewer = await nextPatient({ description: 'МРТ шейного отдела', series: [{ rows: 8 }] });
  await viewer.run(({ Report }) => {
    Object.assign(localStorage, { osr_report_simple: '0', osr_report_side: '1' });
    Report.toggle(true);
  });
  await viewer.shows('#report-assist', 'Позвоночник');
  // «нет, справа» comes after the conclusion was asked for and still turns the hernia of C6-C7
  // from left to right. The protrusion of C5-C6 has no side and must not get one.
  const said = ['протрузия C5-C6 3 мм', 'грыжа C6-C7 5 мм слева', 'заключение', 'нет, справа'];
  for (const phrase of said) await say(viewer, phrase);
  await viewer.shows('.conclusion', 'Грыжа C6-C7 5 мм справа. Протрузия диска C5-C6 (3 мм).');
  await expect.poll(() => text(viewer)).toMatch(/C5-C6: Протрузия C5-C6 3 мм\.\n.*C6-C7: Грыжа C6-C7 5 мм справа\./);

  // The right words stand where the wrong ones did, also where they open another card, and nothing stays of what is denied.
  for (const phrase of ['протрузия C3-C4 2 мм', 'нет, C4-C5', 'ой, не протрузия, а грыжа']) await say(viewer, phrase);
  // Two corrections in a row: the protrusion of 2 mm moves from C3-C4 to C4-C5 and then becomes a
  // hernia. The size is kept through both, and C3-C4 returns to its typical sentence.
  expect(await text(viewer)).toMatch(/C3-C4: Диск за пределы.*\n.*C4-C5: Грыжа C4-C5 2 мм\./);
  await say(viewer, 'грыжи нет');
  expect(await text(viewer)).toMatch(/C4-C5: Грыжи нет\.\n/);
  // The next one of its kind is called by its name, though the card has no words for its side.
  for (const phrase of ['протрузия C3-C4 2 мм', 'нет', 'C2-C3 1 мм справа']) await say(viewer, phrase);
  expect(await text(viewer)).toContain('C2-C3: Протрузия C2-C3 1 мм справа.');
  // A level that is declared normal must not inherit the kind of finding told before it. The
  // second half of the pattern makes sure that the lone «нет» above was not written down as a
  // sentence.
  await say(viewer, 'C7-T1 без особенностей');
  expect(await text(viewer)).not.toMatch(/[Пп]ротрузия C7-T1| Нет\./);
});

/** What is said of one study after the other, and what stands in the report then, each finding in the conclusion with its place. */
const TOLD: [study: string, said: string, right: RegExp, wrong?: RegExp][] = [
  // A side belongs to the finding that took it.
  [
    'МРТ головного мозга',
    'менингиома 20 мм / слева / кавернома 9 мм / справа',
    /слева, вероятнее.*мальформация справа/,
  ],
  [
    'МРТ головного мозга',
    'менингиома лобной области размерами 22 на 18 на 15 мм / слева / лакуна в правом таламусе 6 мм',
    /Менингиома.*слева/,
    /Слева лакуна/,
  ],
  [
    'МРА артерий головного мозга',
    'аневризма левой СМА 5 на 4 мм / аневризма ПСА 3 мм',
    /соединительной артерии \(3 мм\)/,
  ],
  ['МРТ поясничного отдела', 'экструзия L4-L5 8 мм / слева', /диска L4-L5 слева/, /Слева\. Экструзия/],
  // Another place without «нет» begins the next finding.
  ['МРТ поясничного отдела', 'L4-L5 / протрузия 4 мм / L5-S1 / протрузия 3 мм', /L4-L5 \(4 мм\).*L5-S1 \(3 мм\)/],
  ['МРТ поясничного отдела', 'протрузия L4-L5 4 мм / L5-S1 / без особенностей', /L5-S1: Без особ[\s\S]*L4-L5 \(4 мм\)/],
  [
    'МРТ брюшной полости',
    'киста левой почки верхний полюс 20 мм / нижний полюс 14 мм',
    /левой почки[^.]*нижний полюс, 14 мм/,
  ],
  ['МРТ брюшной полости', 'киста левой почки нижний полюс 14 мм / справа 9 мм', /Киста правой почки[^.]*\(9 мм\)/],
  ['МРТ поясничного отдела', 'фораминальный стеноз L5-S1 слева / справа тоже', /L5-S1, слева.*L5-S1, справа/],
  ['МРТ плечевого сустава', 'тендиноз надостной / подостной тоже', /надостной мышцы.*подостной мышцы/],
  [
    'МРТ тазобедренных суставов',
    'остеоартроз справа 3 степени / слева 1 степени',
    /левого тазобедренного сустава, 1 степени/,
  ],
  // A correction is of what was said last.
  ['МРТ поясничного отдела', 'протрузия L4-L5 4 мм / L5-S1 5 мм слева / нет, справа', /L5-S1 5 мм справа/, /слева/],
  ['МРТ малого таза', 'очаг в периферической зоне слева 9 мм / пирадс 4 / нет, 5', /PI-RADS 5 \(9 мм\)/],
  ['МРТ брюшной полости', 'увеличение селезенки 140 на 60 на 50 / нет, 145 / нет, 146', /Селезёнка: .*146 × 60 × 50/],
  ['МРТ брюшной полости', 'киста правой почки 20 на 18 / нет, 19', /^В тексте осталась поправка[\s\S]*20 × 18/],
  // What the card has no item for follows the name of its finding, and what is typical never denies it.
  [
    'МРТ тазобедренных суставов',
    'асептический некроз головки правой бедренной кости / 28 на 19 на 24 / субхондральный перелом / головка уплощена / подтверждаю',
    /28 × 19 × 24 мм.*\. Субхондральный перелом\. Головка уплощена/,
    /поверхности сохранена/,
  ],
  [
    'МРТ малого таза',
    'гиперплазия предстательной железы / выступает в мочевой пузырь на 12 мм / подтверждаю',
    /железы\. Выступает в мочевой пузырь/,
    /не вдаётся/,
  ],
  ['МРТ шейного отдела', 'протрузия C5-C6 / 2 и 5 мм / срединная / замени C5-C6 на C6-C7', /C6-C7, 2,5 мм\. Срединная/],
  // Behind «подтверждаю» comes another finding, also of its kind.
  [
    'МРТ голеностопного сустава',
    'разрыв ахиллова сухожилия / частичный / подтверждаю / тендинит задней большеберцовой',
    /Частичный разрыв ахиллова сухожилия\..*тендинит задней/i,
  ],
  [
    'МРТ головного мозга',
    'арахноидальная киста слева / подтверждаю / киста правой верхнечелюстной пазухи 14 мм / подтверждаю / слева 9 мм',
    /Киста правой[^.]* 14 мм\. Киста левой[^.]* 9 мм/,
  ],
  [
    'МРТ тазобедренных суставов',
    'отек костного мозга головки правой бедренной кости / распространяется на шейку',
    /в головке бедренной кости справа/,
  ],
  ['МРТ брюшной полости', 'гемангиома печени 6 сегмент 18 на 15', /в S6.*\(18 × 15 мм\)/],
  // Where the card is closed, or never was one, the finding is still corrected, taken out and concluded on.
  [
    'МРТ плечевого сустава',
    'артроз плечевого сустава 2 степени / выпот в суставе / замени 2 степени на 3 степени / сотри выпот',
    /Кости: Артроз плечевого сустава 3 степени[\s\S]*Остеоартроз плечевого сустава 3 степени\.$/,
    /Выпот/,
  ],
  [
    'МРТ брюшной полости',
    'камень левой почки 4 мм / справа тоже 6 мм',
    /Заключение\nКамень левой почки 4 мм\. Камень правой почки 6 мм\./,
  ],
  [
    'SI Joints',
    'сакроилиит с обеих сторон / эрозии слева до 5 мм / подтверждаю',
    /обеих сторон\. Эрозии слева до 5 мм/,
    /Эрозий нет/,
  ],
  // What a command adds, takes out or corrects leaves the rest as it was.
  [
    'МРТ брюшной полости',
    'киста печени / заключение / ✓ / в обычный текст / заключение гепатоз / добавь в заключение кисты почек',
    /Заключение\n[\s\S]*Гепатоз\.\nКисты почек\./,
  ],
  [
    'МРТ брюшной полости',
    'в желчном пузыре камень 8 мм стенка не утолщена / сотри камень / киста печени',
    /Стенка не утолщена/,
    /камень/,
  ],
  ['МРТ малого таза', 'киста правого яичника 30 мм / вернее левого яичника', /Киста левого яичника/, /правого/],
  // What comes behind a conclusion is not in it.
  [
    'МРТ коленного сустава',
    'разрыв медиального мениска / заключение / ✓ / разрыв передней крестообразной связки',
    /^Описание изменилось/,
  ],
  [
    'SI Joints',
    'сакроилиит справа / отёк крестца / подтверждаю / слева тоже / в подвздошной кости 7 мм',
    /справа \(кость: крестец\).*слева \(кость: подвздошная, глубина 7 мм\)/,
  ],
  [
    'Knee R',
    'разрыв медиального мениска / задний рог / подтверждаю / латеральный тоже / передний рог',
    /медиального мениска в заднем роге\. Разрыв латерального мениска в переднем роге/,
  ],
  [
    'ANKLE RT',
    'выпот в голеностопном суставе / подтверждаю / ахиллово сухожилие утолщено до 9 мм с отёком вокруг',
    /Ахиллово сухожилие: Ахиллово/,
  ],
  [
    'C-SPINE',
    'протрузия C5-C6 3 мм / левосторонняя / подтверждаю / рекомендована консультация невролога',
    /Протрузия диска C5-C6 слева \(3 мм\)/,
  ],
];

// Runs the rows of TOLD through one viewer, with a new study for each. That takes longer than a
// usual test, hence the threefold time limit at the end.
test(
  'each finding keeps its own side, place and size, whatever is said behind it',
  async () => {
    const relay = await localServer((_question, response) => response.end('{}'));
    vi.stubEnv('OSTV_RELAY_URL', relay.url);
    const folder = testFolder();
    const viewer = await nextPatient({ series: [{ slices: 1, rows: 16, cols: 16 }] });
    // One spy serves all rows, so its calls have to be cleared for each of them.
    const copied = vi.spyOn(viewer.program.platform.clipboard, 'writeText').mockResolvedValue();
    await viewer.run(() => void Object.assign(localStorage, { osr_report_simple: '0', osr_report_side: '1' }));
    // Faults are gathered by what was said, with the text that came out, so one run shows all the
    // rows that fail and not just the first.
    const faults: Record<string, string> = {};
    for (const [i, [description, said, right, wrong]] of TOLD.entries()) {
      // Folder and patient are numbered, so no two studies share a path or a name, and the report
      // that opens can be told from the one before.
      const [path, name] = [join(folder, `study${i}`), `Patient${i}`];
      await writeStudy(path, { description, patient: { name, id: name }, series: [{ slices: 1, rows: 16, cols: 16 }] });
      await openReport(viewer, path, name);
      await viewer.page.waitForSelector('#report-assist > header');
      // A row is split at « / ». One that has its own ✓ is played as it stands; the others get
      // «заключение» and ✓ at the end, so «экструзия L4-L5 8 мм / слева» makes four steps. The ✓
      // is never spoken: it clicks the offered conclusion.
      for (const phrase of said.includes('✓') ? said.split(' / ') : [...said.split(' / '), 'заключение', '✓'])
        if (phrase !== '✓') await say(viewer, phrase);
        else
          await viewer.run(() =>
            document.querySelector<HTMLElement>('#report-sections .rep-offered[title*="принимает"]')!.click(),
          );
      // Makes calls[0] below the copy of this study and not of an earlier one.
      copied.mockClear();
      // The second press counts for some seconds only, so it comes as soon as the question is there.
      const confirm = () =>
        viewer.run(() => {
          // The question is read and answered within a single run in the page, so no round trip
          // lies between the two.
          const question = document.querySelector('#report-confirm')?.textContent ?? '';
          if (question) document.querySelector<HTMLElement>('#report-copy')!.click();
          return question;
        });
      // The first press either copies at once or brings up a question, and the loop below deals
      // with both.
      await viewer.page.click('#report-copy');
      let asked = '';
      // The question is asked for only while nothing has been copied. Once it has been found, ||=
      // skips confirm, so the button gets its second press exactly once.
      await vi.waitUntil(async () => {
        if (!copied.mock.calls.length) asked ||= await confirm();
        return copied.mock.calls.length;
      });
      // The question goes in front of the copied text, so a row can demand it with ^, as for
      // «киста правой почки 20 на 18 / нет, 19», where the correction fits neither number and 20 ×
      // 18 stays. Without a question, trim removes the leading line break.
      const text = `${asked}\n${copied.mock.calls[0]![0]}`.trim();
      // A row without a fourth entry has nothing forbidden: the optional call then gives
      // undefined, and only the first pattern decides.
      if (!right.test(text) || wrong?.test(text)) faults[said] = text;
    }
    expect(faults).toEqual({});
  },
  3 * WAIT_MS,
);
