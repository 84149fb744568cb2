/*
 * Words the question asked before studies are removed, and the button that confirms it. A single
 * study from the recent list only leaves the list, so it gets a milder question and button than a
 * deletion from the database.
 */
import { quoted, T } from '../../i18n/language.ts';
import { askConfirmation } from '../../kit/dialogs/confirm.ts';
import { fmtDate } from '../../kit/wording/dates.ts';
import type { ListedStudy } from '../list/listedStudy.ts';
import { plainName } from '../list/naming.ts';

const IN_TRASH = 'Файлы уйдут в Корзину, оттуда их можно вернуть.';

/**
 * True for exactly one recent study. A mixed or longer selection counts as a deletion, and its
 * question explains what happens to the recent ones.
 */
const leavesOnly = (studies: ListedStudy[]) => studies.length === 1 && studies[0]!.source === 'recent';

function questionFor(studies: ListedStudy[]): string {
  if (studies.length > 1)
    return `Удалить выбранные исследования (${studies.length}) из базы? ${IN_TRASH} Исследования из «Недавних» просто уберутся из списка.`;
  const [study] = studies;
  const title = `${quoted(plainName(study!)) || T('Без имени')}, ${fmtDate(study!.date) || T('без даты')}`;
  if (leavesOnly(studies)) return `Убрать «${title}» из списка? Файлы на диске останутся.`;
  return `Удалить исследование «${title}» из базы? ${IN_TRASH}`;
}

/** Asks before studies are deleted or taken out of the list. */
export const confirmRemoval = (studies: ListedStudy[]): Promise<boolean> =>
  askConfirmation(questionFor(studies), leavesOnly(studies) ? 'Убрать' : 'Удалить');
