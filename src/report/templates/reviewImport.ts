/** Shows what was found in one Word file, and lets the doctor mark by hand where its parts begin. */

import type { ImportFailure, ImportItem, ImportMarks } from '../../base/records/report.ts';
import { unambiguous } from '../../i18n/language.ts';
import { el } from '../../kit/dom.ts';
import { action, answers, openBox } from '../elements/dialogs.ts';
import { tell } from '../elements/elements.ts';

const PREVIEW_LENGTH = 90;
export const PATIENT_LEFT_OUT = 'Это было описание пациента: его имя и находки в шаблон не взяты';

/**
 * Resolves with the doctor's choice; null stands for a cancelled or closed box. The slot and
 * choice brackets are removed before the text is cut, so they take up none of the preview's
 * length.
 */
function showFound(item: ImportItem): Promise<'load' | 'mark' | null> {
  const rows = item.sections.map(({ t, x }) =>
    el('li', {}, el('b', {}, t), el('span', { className: 'quiet' }, x.replace(/[⟦⟧⟨⟩]/g, '').slice(0, PREVIEW_LENGTH))),
  );
  return new Promise((resolve) => {
    const answer = (value: 'load' | 'mark' | null) => () => {
      // Resolving has to come before closing: `onClose` resolves with null, and only the first
      // call of `resolve` counts.
      resolve(value);
      box.close();
    };
    const load = action(unambiguous('Загрузить', 'Загрузить шаблон'), answer('load'), 'primary');
    const box = openBox({
      title: item.name,
      className: 'rep-import',
      content: [
        el('p', {}, `Найдены разделы: ${rows.length}. Шапка и паспортная часть файла не берутся.`),
        ...(item.ofPatient ? [el('p', {}, PATIENT_LEFT_OUT)] : []),
        el('ul', { className: 'rep-scroll rep-found no-i18n' }, ...rows),
        answers(action('Указать начало вручную', answer('mark'), 'rep-first'), action('Отмена', answer(null)), load),
      ],
      onClose: () => resolve(null),
    });
    box.element.querySelector('h2')?.classList.add('no-i18n');
    load.focus();
  });
}

/** The first click marks the description, a later paragraph the conclusion; any other click begins anew. */
const marksAfterClick = ({ start, concl }: Required<ImportMarks>, clicked: number) =>
  start < 0 || clicked <= start || concl >= 0 ? { start: clicked, concl: -1 } : { start, concl: clicked };

/**
 * Resolves with the parsed template, or with null when the box is closed. An error thrown while
 * parsing rejects the promise and reaches the caller.
 */
function showMarking(file: string, paragraphs: string[]): Promise<ImportItem | null> {
  let marks = { start: -1, concl: -1 };
  return new Promise((resolve, reject) => {
    const problem = el('p', { className: 'rep-problem', role: 'alert' });
    async function read(): Promise<void> {
      const item = await api.report.parseAt(file, marks);
      // When nothing usable is found the box stays open, so that the doctor can mark other
      // paragraphs and try again.
      if (item && !('failed' in item)) {
        resolve(item);
        return box.close();
      }
      problem.textContent = 'В отмеченной части не нашлось текста для разделов';
      tell('В отмеченной части не нашлось текста для разделов');
    }
    // Disabled until the first click, because -1 as the start marks no paragraph.
    const done = Object.assign(
      action('Готово', () => read().catch(reject), 'primary'),
      { disabled: true },
    );

    // Clicks on rows 4, 9 and 6 give start 4, then start 4 with conclusion 9, then start 6 alone.
    // Each click repaints all rows, which removes the marks of the previous choice. With 4 and 9
    // marked, rows 5 to 8 and those after 9 are shown as taken.
    function mark(clicked: number): void {
      marks = marksAfterClick(marks, clicked);
      rows.forEach(({ classList }, i) => {
        classList.toggle('start', i === marks.start);
        classList.toggle('conclusion', i === marks.concl);
        classList.toggle('taken', i > marks.start && i !== marks.concl);
      });
      done.disabled = false;
    }
    // A row's index is its paragraph's index, and it is this number that `parseAt` receives.
    const rows = paragraphs.map((text, i) => action(text, () => mark(i), 'plain rep-row'));
    const box = openBox({
      title: 'Где начинается описание',
      className: 'rep-import',
      content: [
        el(
          'p',
          {},
          'Щёлкните абзац, с которого начинается описание. Потом абзац, с которого начинается заключение, если оно есть.',
        ),
        el('div', { className: 'rep-scroll no-i18n' }, ...rows),
        problem,
        answers(
          action('Отмена', () => box.close()),
          done,
        ),
      ],
      onClose: () => resolve(null),
    });
  });
}

/**
 * An empty list of paragraphs is treated like a file that could not be read.
 */
async function markByHand(file: string): Promise<ImportItem | null> {
  const paragraphs = await api.report.paragraphsOf(file);
  if (paragraphs?.length) return showMarking(file, paragraphs);
  tell('Не удалось прочитать файл Word');
  return null;
}

/** Gives the template to add, or null. */
export async function reviewImport(found: ImportItem | ImportFailure): Promise<ImportItem | null> {
  // A file in which no parts were recognised goes straight to marking by hand.
  let item = 'failed' in found ? await markByHand(found.file) : found;
  while (item) {
    const answer = await showFound(item);
    // Null passes through as null, and "load" gives the item on show.
    if (answer !== 'mark') return answer && item;
    // The newly marked item is shown for approval again. Cancelling the marking ends the loop with
    // null and does not return to the previous item.
    item = await markByHand(found.file);
  }
  return null;
}
