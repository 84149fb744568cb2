import { expect, test, vi } from 'vitest';
import type { ReportTemplate } from '../../src/base/records/report.ts';
import { testFolder } from '../programRig.ts';
import { writeStudy } from '../studies/study.ts';
import { runProgram } from './runProgram.ts';
import { type ViewerPage, viewerPage } from './viewerPage.ts';

const UID = '1.2.826.93';
const TITLES = ['Печень', 'Почки', 'Селезёнка'];

const templateOf = (texts: string[]): ReportTemplate => ({
  id: 'own',
  group: '',
  name: 'Own',
  user: true,
  sections: TITLES.map((t, i) => ({ t, x: texts[i]! })),
});
const EARLIER = ['Не увеличена. Правая доля ровная.', 'Не увеличены. Камней нет.', 'Однородная, длиной ⟦30 мм⟧.'];
const UPDATED = ['Обычных размеров.', 'Обычно расположены.', 'Обычной формы.'];

const REPORT = {
  version: 1,
  tpl: 'own',
  sections: TITLES.map((t, i) => ({
    t,
    tpl: EARLIER[i]!.replace(/⟦(.*)⟧/, '<span class="rslot" data-tpl="$1"></span>'),
  })),
};

/** Runs a request of the page. */
const ask = (viewer: ViewerPage, request: string, ...args: unknown[]) =>
  viewer.window.evaluate(`api.report.${request}(...${JSON.stringify(args)})`);

const pressButton = (viewer: ViewerPage): Promise<unknown> => viewer.page.click('#report-copy');
const pressPasteKey = (viewer: ViewerPage) => ask(viewer, 'testKey');

test.each([
  ['the button', pressButton],
  ['the paste key', pressPasteKey],
])(
  'a report that left by %s says the same after an update, but for what is said or measured since',
  async (_, take) => {
    vi.stubEnv('OSTV_SPEECH_TEST', '1');
    const series = [{ slices: 1, rows: 64, cols: 64, spacing: 1 }];
    const { files } = await writeStudy(testFolder(), { uid: UID, series });
    const { program } = await runProgram();
    const clipboard = vi.spyOn(program.platform.clipboard, 'writeText').mockResolvedValue();

    async function open(texts: string[], report?: object): Promise<ViewerPage> {
      const viewer = await viewerPage(program, program.viewerOpening.open(files, { newWindow: true })!);
      await viewer.settled();
      await ask(viewer, 'saveTemplates', [templateOf(texts)]);
      if (report) await ask(viewer, 'save', UID, report);
      await viewer.run(() => localStorage.setItem('osr_report_simple', '0'));
      await viewer.run(({ Report }) => Report.toggle(true));
      await viewer.page.waitForSelector('.rep-section');
      return viewer;
    }
    /** What is copied, or what the doctor is asked before. */
    async function copied(viewer: ViewerPage, press = pressButton): Promise<string> {
      clipboard.mockClear();
      await press(viewer);
      const question = () => viewer.run(() => document.querySelector('#report-confirm')?.textContent);
      return vi.waitUntil(async () => clipboard.mock.calls[0]?.[0] || (await question()) || '');
    }

    const before = await open(EARLIER, REPORT);
    await before.run(({ Report }) => Report.heard('Печень увеличена'));
    await before.page.click('.rep-said[aria-label="Селезёнка"]');
    await before.page.keyboard.press('Escape');
    await before.measure(20, 15);
    await before.shows('.rslot.filled', '20 мм');
    await before.run(({ Report }) => Report.finishShift());
    const text = await copied(before, take);
    expect(text).toBe(
      'Печень: Печень увеличена.\nПочки: Не увеличены. Камней нет.\nСелезёнка: Однородная, длиной 20 мм.',
    );
    before.window.close();
    await vi.waitUntil(() => before.window.destroyed);

    const after = await open(UPDATED);
    expect(await copied(after)).toBe(text);
    // The marks are read beside the images.
    await after.until(({ app }) => [...app.measures.values()].flat().length);
    await after.drag(0, [
      [30, 15],
      [36, 15],
    ]);
    await after.shows('.rslot.filled', '26 мм');
    await after.run(({ Report }) => Report.heard('Почки увеличены'));
    expect(await copied(after)).toBe(
      text.replace('20 мм', '26 мм').replace('Не увеличены. Камней нет.', 'Почки увеличены.'),
    );
  },
);

test.each(['simple', 'detailed'])(
  'an order that was not carried out is asked about once, also after the report was closed: %s',
  async (mode) => {
    const { files } = await writeStudy(testFolder(), { uid: UID, series: [{ slices: 1, rows: 64, cols: 64 }] });
    const { program } = await runProgram();
    const clipboard = vi.spyOn(program.platform.clipboard, 'writeText').mockResolvedValue();
    async function open(): Promise<ViewerPage> {
      const viewer = await viewerPage(program, program.viewerOpening.open(files, { newWindow: true })!);
      await viewer.settled();
      await viewer.run((_, simple) => localStorage.setItem('osr_report_simple', simple), mode === 'simple' ? '1' : '0');
      await viewer.run(({ Report }) => Report.toggle(true));
      await viewer.page.waitForSelector('.rep-section');
      return viewer;
    }
    const say = (viewer: ViewerPage, ...said: string[]) =>
      viewer.run(({ Report }, phrases) => phrases.forEach(Report.heard), said);

    const before = await open();
    await say(before, 'в печени киста 14 мм', 'замени 44 на 45', 'замени 88 на 89', 'отмена', 'марина закрой дверь');
    if (mode === 'simple') {
      await before.page.locator('#report-assemble').click();
      await before.until(() => document.querySelector('#report .assembled') !== null);
    }
    await before.run(({ Report }) => Report.finishShift());
    before.window.close();
    await vi.waitUntil(() => before.window.destroyed);

    const after = await open();
    const question = () => after.run(() => document.querySelector('#report-confirm')!.textContent);
    await after.page.click('#report-copy');
    await vi.waitFor(async () => expect(await question()).toMatch(/Не выполнено.*«замени 44 на 45»(?!,)/));
    expect(clipboard).not.toHaveBeenCalled();
    for (const times of [1, 2]) {
      await after.page.click('#report-copy');
      await vi.waitFor(() => expect(clipboard).toHaveBeenCalledTimes(times));
    }
  },
);
