/** Replaces the contours of late enhancement with those that the doctor drew on the cine. */
import { T } from '../../../../i18n/language.ts';
import { askConfirmation } from '../../../../kit/dialogs/confirm.ts';
import { usableCines } from '../../series/shortAxisSeries.ts';
import { fmt } from '../../shared/format.ts';
import { contoursOf, createAnalysis, isOutlined } from '../state/analysis.ts';
import { edited, keepContours } from '../state/edits.ts';
import { showFrame } from '../state/frames.ts';
import { restore } from '../state/restoring.ts';
import { mayEdit, type Session } from '../state/session.ts';
import { carryContours, type Transfer } from './carryContours.ts';

/**
 * Phase and slice numbers are stored from 0 and shown from 1, so phase 0 reads as 1. A NaN
 * `deltaMs` picks the sentence that leaves the time difference out.
 */
function noteOf({ phase, deltaMs, farthest, missing }: Transfer): string {
  const distance = fmt(farthest, 1);
  const sentences = [
    Number.isNaN(deltaMs)
      ? `Контуры перенесены с кино: фаза ${phase + 1}, срезы не дальше ${distance} мм.`
      : `Контуры перенесены с кино: фаза ${phase + 1} (разница по времени от R ${fmt(deltaMs)} мс), срезы не дальше ${distance} мм.`,
    missing.length > 0 &&
      `На срезах ${missing.map((z) => z + 1).join(', ')} кино рядом нет: обведите их автоматически или вручную.`,
    'Проверьте контуры: между задержками дыхания сердце могло сместиться.',
  ];
  // With no missing slices the middle entry is `false`; it becomes an empty array here and leaves
  // no gap in the joined text.
  return sentences.flatMap((sentence) => (sentence ? T(sentence) : [])).join(' ');
}

const confirmReplacing = () =>
  askConfirmation(
    'Контуры этой серии будут заменены контурами с кино. Правки, сделанные здесь вручную, пропадут. Продолжить?',
    'Заменить',
  );

/**
 * Each early return leaves the contours of this series as they were. Nothing is changed until the
 * second pair of checks after the waits has passed.
 */
export async function contoursFromCine(s: Session): Promise<void> {
  if (!mayEdit(s)) return;
  const cines = usableCines([s.a.candidate.study]).map(createAnalysis);
  if (!cines.length) return s.note('В исследовании нет кино по короткой оси.', true);
  // Stored contours are loaded before the search, so that a cine outlined earlier counts too. The
  // first outlined one in the list is taken.
  const restored = await Promise.all(cines.map(restore));
  const cine = cines.find(isOutlined);
  // A failed load matters only when no outlined cine turned up: one unreadable cine does not stop
  // the transfer from another.
  if (!cine && restored.some(({ failed }) => failed))
    return s.note('Сохранённые контуры кино не удалось прочитать.', true);
  if (!cine)
    return s.note(
      'Сначала обведите кино в разделе «Функция»: контуры перенесутся с фазы, ближайшей по времени к этой серии.',
      true,
    );
  if (!s.isOpen() || (isOutlined(s.a) && !(await confirmReplacing()))) return;
  // The session may have closed or become busy while the dialog was waiting for an answer, so the
  // state is checked again just before the change.
  if (!s.isOpen() || s.pressed || !mayEdit(s)) return;

  // Taken before `carryContours` gets the analysis, because `keepContours` needs the contours as
  // they stood before the transfer.
  const before = contoursOf(s.a);
  const transfer = carryContours(cine, s.a);
  keepContours(s, before, true);
  Object.assign(s, { clicks: null, preview: null });
  s.events.emit('controls');
  s.events.emit('runLine', '');
  edited(s);
  s.events.emit('findHeart');
  s.note(noteOf(transfer));
  await showFrame(s);
}
