import type { StudyRecord } from '../../../base/records/series.ts';
import { el } from '../../../kit/dom.ts';
import { addToReport } from '../../../report/addToReport.ts';
import { button } from './controls.ts';

/** The buttons that hand a cardiac window's result lines to the clipboard and the report. */
export function resultButtons(study: StudyRecord, lines: () => string[], note: (text: string, warn?: boolean) => void) {
  async function copy(): Promise<void> {
    await api.net.copy(lines().join('\n'));
    note('Результаты скопированы: вставьте их в описание.');
  }
  async function toReport(): Promise<void> {
    // The empty line ends the block, so that what follows in the report does not run into its last sentence.
    const added = await addToReport(study.uid, [...lines(), ''], lines);
    if (added) note('Результаты добавлены в описание: оно откроется после закрытия этого окна.');
    else note('Не удалось открыть описание. Результаты можно скопировать кнопкой рядом.', true);
  }
  const buttons = [
    button({ className: 'button cd-copy', onclick: copy }, 'Скопировать результаты'),
    button({ className: 'button cd-to-report', onclick: toReport }, 'В описание'),
  ];
  return {
    element: el('div', { className: 'cd-actions' }, ...buttons),
    enable(ready: boolean): void {
      for (const one of buttons) one.disabled = !ready;
    },
  };
}
