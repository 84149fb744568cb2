/** What is said of a study that lacks images, wherever it is shown or passed on. */
import type { StudyGaps } from '../../base/records/studies.ts';
import { T } from '../../i18n/language.ts';
import { askConfirmation } from '../../kit/dialogs/confirm.ts';

/** What the doctor can do about images that were not taken. */
export const HOW_TO_TAKE =
  'Новые снимки не принимаются, пока в исследовании есть отметки или на диске нет места. Освободите место и отправьте исследование ещё раз. Если в нём есть отметки, сначала удалите его из базы: отметки сохранятся.';

/** Empty when nothing is known to be missing. */
export function gapsText({ missing, cutOff, refused }: StudyGaps): string {
  return [
    missing ? T(`Не хватает снимков: ${missing}`) : cutOff && T('Часть снимков может отсутствовать'),
    refused && T(`Не принято новых снимков: ${refused}`),
  ]
    .filter(Boolean)
    .join('. ');
}

/** Whoever gets the study takes it for whole, so the doctor decides. `action` is what goes on then. */
export async function mayGoOn(studies: StudyGaps[], action: string): Promise<boolean> {
  const sum = (key: 'missing' | 'refused') => studies.reduce((before, study) => before + study[key], 0);
  const cutOff = studies.some((study) => study.cutOff);
  const text = gapsText({ missing: sum('missing'), cutOff, refused: sum('refused') });
  return !text || askConfirmation(`${text}. ${T('Продолжить без них?')}`, action);
}
