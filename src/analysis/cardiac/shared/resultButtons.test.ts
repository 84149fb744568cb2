// @vitest-environment jsdom
import { expect, test, vi } from 'vitest';
import type { StudyRecord } from '../../../base/records/series.ts';
import { report } from '../../../report/report.ts';
import { app } from '../../../viewer/display/app.ts';
import { resultButtons } from './resultButtons.ts';

test('results go into the report of their own study only', async () => {
  vi.stubGlobal('api', { notes: { unsaved() {} } });
  const [own, other] = ['1.1', '1.2'].map((uid) => ({ uid, series: [] }) as unknown as StudyRecord);
  const addText = vi.spyOn(report, 'addText').mockResolvedValue(true);
  const note = vi.fn();
  const result = { source: 'heart', about: '', lines: ['ФВ 60%.', 'КДО 100 мл.'], finds: [] };
  const send = resultButtons(own!, () => result, note).element.querySelector<HTMLElement>('.cd-to-report')!;

  // The result's own study is open here too, but in second place, and that is not enough for its
  // text to go in.
  app.studies = [other!, own!];
  send.click();
  // The click handler is asynchronous: the warning marks the end of the attempt, and only after it
  // does the check for no call prove something.
  await vi.waitFor(() => expect(note).toHaveBeenCalledWith(expect.stringContaining('Не удалось'), true));
  expect(addText).not.toHaveBeenCalled();

  app.studies = [own!];
  send.click();
  await vi.waitFor(() => expect(addText).toHaveBeenCalledWith('ФВ 60%.\nКДО 100 мл.', result));
});

test('a result that is gone is told of while the report still has it, but not while it is computed anew', async () => {
  vi.stubGlobal('api', { notes: { unsaved() {} } });
  const study = { uid: '1.3', series: [] } as unknown as StudyRecord;
  // Answers by the text alone: 'same' while there is text, 'other' for an empty one.
  const followResult = vi
    .spyOn(report, 'followResult')
    .mockImplementation(async (_, _was, text) => (text ? 'same' : 'other'));
  const note = vi.fn();
  const result = { source: 'heart', about: '', lines: ['ФВ 60%.'], finds: [] };
  const { enable } = resultButtons(study, () => result, note);
  enable(false);
  enable(true);
  // With `gone` false the remembered result stays and nothing is looked up, so the one call
  // counted below is that of `enable(true)`.
  enable(false, false);
  await vi.waitFor(() => expect(followResult).toHaveBeenCalledTimes(1));
  expect(note).not.toHaveBeenCalled();
  // Here `gone` defaults to true, and the result remembered since `enable(true)` is still there to
  // be asked about.
  enable(false);
  await vi.waitFor(() => expect(note).toHaveBeenCalledWith(expect.stringContaining('в описании он остался')));
});
