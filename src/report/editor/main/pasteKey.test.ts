import { readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, onTestFinished, test, vi } from 'vitest';
import { openFakePage } from '../../../../test/fakePage.ts';
import type { FakeWindow } from '../../../../test/fakePlatform.ts';
import { openProgramRig } from '../../../../test/programRig.ts';
import type { ReportParts } from '../../../base/records/report.ts';

const NO_REPORT = 'Описания пока нет: откройте исследование и панель «Описание»';
const reportOf = (name: string): ReportParts => ({
  head: '',
  desc: [{ t: '', text: name }],
  concl: `итог ${name}`,
  rec: '',
});
const whole = (name: string) => `${name}\nЗаключение\nитог ${name}`;

async function openRig(settings?: object) {
  const rig = openProgramRig();
  const { program, platform } = rig;
  const file = join(platform.paths.userData, 'report-settings.json');
  if (settings) writeFileSync(file, JSON.stringify(settings));
  program.report.start();
  await rig.api.report.pasteGet();

  async function viewer(study: string, parts: ReportParts | null) {
    const window = program.windows.createViewer() as FakeWindow;
    window.finishLoading();
    const { report } = openFakePage(window).api;
    // A request comes back after the notices before it were heard.
    const heard = () => report.hasForm('');
    report.current(parts, study);
    await heard();
    return { window, report, heard };
  }
  /** With another program in front. Gives what was copied, or else what the doctor was told. */
  async function press(): Promise<string> {
    platform.setFocus(null);
    platform.clipboardContent.text = '';
    const told = platform.notifications.length;
    platform.boundKey!.press();
    await vi.waitUntil(() => platform.notifications.length > told, { interval: 1 });
    return platform.clipboardContent.text || platform.notifications.at(-1)!.body;
  }
  return { ...rig, file, viewer, press };
}

test('copying gives plain text, and HTML with bold headings', async () => {
  const { api, platform } = openProgramRig();
  await api.report.copy({ head: 'МРТ', desc: [{ t: 'Печень', text: 'a<b\nc' }], concl: 'Норма', rec: '' });
  expect(platform.clipboardContent).toEqual({
    text: 'МРТ\nПечень: a<b\nc\nЗаключение\nНорма',
    html: '<p><b>МРТ</b></p><p><b>Печень:</b> a&lt;b<br>c</p><p><b>Заключение</b></p><p>Норма</p>',
  });
});

test('asked for another report, it leaves none of the last one to be pasted, and nothing else is lost', async () => {
  const { api, platform, viewer } = await openRig();
  const parts = { ...reportOf('А'), concl: 'Норма' };
  await api.report.copy(parts);
  // As Windows gives it back.
  platform.clipboardContent.text = platform.clipboardContent.text.replaceAll('\n', '\r\n');
  await Promise.all([api.report.copy(null), api.report.copy(reportOf('Б'))]);
  expect(platform.clipboardContent.text).toBe(whole('Б'));
  await api.report.copy(null);
  expect(platform.clipboardContent.text).toBe('');

  await api.report.copy(parts);
  const { window } = await viewer('2', null);
  window.focus();
  platform.boundKey!.press();
  await vi.waitUntil(() => platform.notifications.length);
  expect(platform.clipboardContent.text).toBe('');
  await api.report.copy(parts);
  platform.clipboardContent.text = 'copied elsewhere';
  await api.report.copy(null);
  expect(platform.clipboardContent.text).toBe('copied elsewhere');
});

test('a second press within six seconds, on the same report, takes the conclusion alone', async () => {
  const { viewer, press } = await openRig();
  const { report, heard } = await viewer('1', reportOf('А'));
  const clock = vi.spyOn(Date, 'now').mockReturnValue(Date.now());
  onTestFinished(() => clock.mockRestore());
  expect([await press(), await press(), await press()]).toEqual([whole('А'), 'итог А', whole('А')]);

  report.current(reportOf('Б'), '2');
  await heard();
  expect(await press()).toBe(whole('Б'));
  clock.mockReturnValue(Date.now() + 6001);
  expect(await press()).toBe(whole('Б'));
});

test('its notices name the patient', async () => {
  const { viewer, platform } = await openRig({ key: 'F9', auto: false });
  const { report, heard } = await viewer('1', null);
  report.current(reportOf('А'), '1', '', 'id:7', 'Петров Пётр');
  await heard();
  platform.setFocus(null);
  platform.boundKey!.press();
  await vi.waitUntil(() => platform.notifications.length);
  expect(platform.notifications[0]!.body).toBe('Петров Пётр · Описание в буфере обмена: нажмите «вставить»');
});

test("it takes the report of the viewer in focus, and never another patient's", async () => {
  const { viewer, press, program } = await openRig();
  const first = await viewer('1', reportOf('А'));
  const second = await viewer('2', reportOf('Б'));
  first.window.focus();
  expect(await press()).toBe(whole('А'));
  second.report.windowFocus(true);
  second.report.windowFocus(false);
  await second.heard();
  expect(await press()).toBe(whole('Б'));

  // A question about this one is no reason to take what another window has of the study.
  second.report.current(null, '1', 'Черновик ещё не сверен с диктовкой.');
  await second.heard();
  second.window.focus();
  expect(await press()).toBe('Черновик ещё не сверен с диктовкой.');
  second.report.current(reportOf('Б'), '2');
  await second.heard();

  const third = await viewer('3', null);
  third.window.focus();
  expect(await press()).toBe(NO_REPORT);
  third.report.current(null, '1');
  await third.heard();
  expect(await press()).toBe(whole('А'));
  first.window.close();
  expect(await press()).toBe(NO_REPORT);

  second.window.focus();
  program.report.endShift();
  expect(await press()).toBe(NO_REPORT);
});

test('a window with only a prior study gives the report of its patient, never a guess', async () => {
  const { viewer, press } = await openRig();
  const reported = await viewer('new', null);
  reported.report.current(reportOf('А'), 'new', '', 'id:7');
  await reported.heard();
  const prior = await viewer('old', null);
  prior.window.focus();
  expect(await press()).toBe(NO_REPORT);
  prior.report.current(null, 'old', '', 'id:7');
  await prior.heard();
  expect(await press()).toBe(whole('А'));
  const another = await viewer('third', null);
  another.report.current(reportOf('Б'), 'third', '', 'id:7');
  await another.heard();
  prior.window.focus();
  expect(await press()).toBe(NO_REPORT);
});

test('paste is pressed only when asked for, and only in another program', async () => {
  const { viewer, platform } = await openRig({ key: 'Ctrl+Shift+V', auto: true });
  const { window, report, heard } = await viewer('1', reportOf('А'));
  vi.useFakeTimers({ toFake: ['setTimeout'] });
  onTestFinished(() => void vi.useRealTimers());
  async function pastesAfterPress(meanwhile = async () => {}): Promise<number> {
    platform.boundKey!.press();
    await heard();
    await meanwhile();
    await vi.advanceTimersByTimeAsync(150);
    return platform.calls.filter(([name]) => name === 'pressPaste').length;
  }
  expect(platform.boundKey?.key).toBe('Ctrl+Alt+V');
  window.focus();
  expect(await pastesAfterPress()).toBe(0);
  platform.setFocus(null);
  expect(await pastesAfterPress()).toBe(1);
  const turnAway = async () => {
    report.current(null, '2');
    await heard();
  };
  expect(await pastesAfterPress(turnAway)).toBe(1);
  expect(platform.notifications).toEqual([]);
});

test('settings are kept, and a key that can not be had is told', async () => {
  const { api, platform, file } = await openRig();
  platform.keyBinding = 'taken';
  expect(await api.report.pasteSet({ key: 'F9', auto: true })).toEqual({ key: 'F9', auto: true, problem: 'taken' });
  expect(readFileSync(file, 'utf8')).toBe('{"key":"F9","auto":true}');
  platform.keyBinding = 'bound';
  await api.report.pasteSet({ key: 'F13', auto: false });
  expect(platform.boundKey?.key).toBe('F9');
  await api.report.pasteSet({ key: '', auto: false });
  expect(platform.boundKey).toBe(null);
});
