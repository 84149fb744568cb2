/** The global key that takes the report into the program in front; pressed twice, the conclusion alone. */
import { join } from 'node:path';
import type { PasteKeyState, PasteSettings } from '../../../base/records/report.ts';
import type { Notification } from '../../../platform/types.ts';
import { readRecord, writeWhole } from '../../../shell/main/files/wholeFile.ts';
import { describe } from '../../../shell/main/log/supportLog.ts';
import type { Program } from '../../../shell/main/program.ts';
import { fieldsOf } from '../../main/cleanParts.ts';
import type { ReportClipboard } from './clipboard.ts';
import { watchCurrentReports } from './currentReports.ts';

const KEYS = ['', 'Ctrl+Alt+V', 'Ctrl+Alt+D', 'Ctrl+Alt+I', 'F9'];
const SECOND_PRESS_MS = 6000;
/** The program in front has seen the shortcut's keys go up by then. */
const PASTE_DELAY_MS = 150;

export function createPasteKey(program: Program, clipboard: ReportClipboard) {
  const { bridge, platform, state } = program;
  const file = join(platform.paths.userData, 'report-settings.json');
  const reports = watchCurrentReports(program);
  let settings: PasteSettings = { key: 'Ctrl+Alt+V', auto: platform.system === 'win32' };
  let binding: Promise<PasteKeyState> = Promise.resolve(settings);
  /** The press that a second one may follow, with the report that it took. */
  let firstPress: { at: number; report: string } | null = null;

  const record = (error: unknown) => program.log.record('main', describe(error));

  let notice: Notification | null = null;
  /** In place of the one before, which tells of another clipboard and would keep this one waiting. */
  function notify(text: string, patient = ''): void {
    notice?.close();
    const body = [patient, program.language.T(text)].filter(Boolean).join(' · ');
    notice = platform.notify({ title: 'Quillora (Квиллора)', body, onClick() {} });
  }

  async function press(): Promise<void> {
    if (state.locked) return;
    const current = reports.inFocus();
    const { study, parts } = current ?? {};
    if (!current || !parts || (!parts.desc.length && !parts.concl)) {
      await clipboard.takeAway().catch(record);
      return notify(current?.why || 'Описания пока нет: откройте исследование и панель «Описание»', current?.name);
    }

    const report = JSON.stringify([study, parts]);
    const second = parts.concl !== '' && firstPress?.report === report && Date.now() - firstPress.at < SECOND_PRESS_MS;
    firstPress = second ? null : { at: Date.now(), report };
    try {
      await (second ? clipboard.copyConclusion : clipboard.copyReport)(parts);
    } catch (error) {
      record(error);
      firstPress = null;
      return notify('Не удалось скопировать описание', current.name);
    }
    bridge.send(current.window, 'report.onPasted', current.study);

    if (reports.programInFront()) return;
    const askToPaste = () =>
      notify(
        second ? 'Заключение в буфере обмена: нажмите «вставить»' : 'Описание в буфере обмена: нажмите «вставить»',
        current.name,
      );
    if (!settings.auto) return askToPaste();
    setTimeout(() => {
      const now = reports.inFocus();
      if (state.locked || !now?.parts || now.study !== study) return;
      platform.globalKey.pressPaste().catch((error) => {
        record(error);
        askToPaste();
      });
    }, PASTE_DELAY_MS);
  }

  async function apply(given: unknown): Promise<PasteKeyState> {
    const { key, auto } = fieldsOf(given);
    const next = { key: KEYS.find((known) => known === key) ?? settings.key, auto: Boolean(auto) };
    settings = next;
    if (!next.key || process.env.OSTV_SPEECH_TEST) {
      platform.globalKey.release();
      return next;
    }
    const result = await platform.globalKey.bind(next.key, () => void press());
    return result === 'bound' ? next : { ...next, problem: result };
  }

  bridge.handle('report.pasteGet', async () => ({ ...(await binding), keys: KEYS, mac: platform.system === 'darwin' }));
  bridge.handle('report.pasteSet', async (_source, next) => {
    binding = binding.then(() => apply(next));
    const inForce = await binding;
    await writeWhole(file, JSON.stringify(settings));
    return inForce;
  });
  if (process.env.OSTV_SPEECH_TEST)
    bridge.handle('report.testKey', async () => {
      await press();
      return { text: await platform.clipboard.readText(), html: await platform.clipboard.readHtml() };
    });

  return {
    start(): void {
      binding = readRecord(file)
        .catch(record)
        .then((stored) => apply(stored ?? settings));
      platform.on('beforeQuit', () => platform.globalKey.release());
    },
    forget(): void {
      reports.clear();
      firstPress = null;
    },
  };
}
