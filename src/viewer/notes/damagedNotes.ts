import { el } from '../../kit/dom.ts';
import { noticeClose, showNotice } from '../../kit/status/noticeCard.ts';
import { app } from '../display/app.ts';
import { studyHeading } from '../display/names.ts';

const KIND = 'damagedNotes';
/** Nobody should read on as if there had been no marks. */
const SHOWN_MS = 120_000;

/** A study's saved notes could not be read, and it begins with new ones. */
export function tellSetAside(studyUid: string): void {
  const study = app.studies.find(({ uid }) => uid === studyUid);
  if (!study) return;
  const { name, date } = studyHeading(study);
  showNotice({
    kind: KIND,
    ms: SHOWN_MS,
    content: [
      noticeClose(KIND),
      el('b', { textContent: 'Сохранённые заметки и отметки не удалось прочитать' }),
      el('div', { className: 'quiet no-i18n', textContent: [name, date].filter(Boolean).join(' · ') }),
      el('div', { textContent: 'Их файл отложен рядом, начаты новые' }),
    ],
  });
}
