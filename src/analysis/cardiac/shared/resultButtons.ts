import type { StudyRecord } from '../../../base/records/series.ts';
import { el } from '../../../kit/dom.ts';
import { addToReport, followInReport, LEFT_IN_REPORT, type ProgramResult } from '../../../report/addToReport.ts';
import { button } from './controls.ts';

const OTHER = 'В описании стоит другой результат. Кнопка «В описание» заменит его этим.';

/** The buttons that hand a cardiac window's result lines to the clipboard and the report. */
export function resultButtons(
  study: StudyRecord,
  result: () => ProgramResult,
  note: (text: string, warn?: boolean) => void,
) {
  /** What there was in this window. */
  let last: ProgramResult | undefined;
  let opened = true;
  async function copy(): Promise<void> {
    await api.net.copy(result().lines.join('\n'));
    note('Результаты скопированы: вставьте их в описание.');
  }
  async function toReport(): Promise<void> {
    note('Результаты вносятся в описание…');
    const added = await addToReport(study.uid, result());
    if (added) note('Результаты добавлены в описание: оно откроется после закрытия этого окна.');
    else note('Не удалось открыть описание. Результаты можно скопировать кнопкой рядом.', true);
  }
  const buttons = [
    button({ className: 'button cd-copy', onclick: copy }, 'Скопировать результаты'),
    button({ className: 'button cd-to-report', onclick: toReport }, 'В описание'),
  ];
  return {
    element: el('div', { className: 'cd-actions' }, ...buttons),
    /** After every change of the results. Those that are being computed anew are not `gone`. */
    enable(ready: boolean, gone = !ready): void {
      for (const one of buttons) one.disabled = !ready;
      if (ready) {
        last = result();
        followInReport(study, last, () => note(OTHER), opened);
        opened = false;
      } else if (last && gone) {
        followInReport(study, { ...last, lines: [] }, () => note(LEFT_IN_REPORT));
        last = undefined;
      }
    },
  };
}
