// @vitest-environment jsdom
import { expect, test, vi } from 'vitest';
import type { StudyRecord } from '../../../base/records/series.ts';
import { report } from '../../../report/report.ts';
import { app } from '../../../viewer/display/app.ts';
import { resultButtons } from './resultButtons.ts';

test('results go into the report of their own study only', async () => {
  const [own, other] = ['1.1', '1.2'].map((uid) => ({ uid, series: [] }) as unknown as StudyRecord);
  const addText = vi.spyOn(report, 'addText').mockResolvedValue(true);
  const note = vi.fn();
  const send = resultButtons(own!, () => ['ФВ 60%.'], note).element.querySelector<HTMLElement>('.cd-to-report')!;

  app.studies = [other!, own!];
  send.click();
  await vi.waitFor(() => expect(note).toHaveBeenCalledWith(expect.stringContaining('Не удалось'), true));
  expect(addText).not.toHaveBeenCalled();

  app.studies = [own!];
  send.click();
  await vi.waitFor(() => expect(addText).toHaveBeenCalledWith('ФВ 60%.\n', undefined));
  // Corrected results take the place of these.
  send.click();
  await vi.waitFor(() => expect(addText).toHaveBeenLastCalledWith('ФВ 60%.\n', 'ФВ 60%.\n'));
});
