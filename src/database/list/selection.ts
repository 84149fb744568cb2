/** One study is selected; beside it several may be picked, to be sent, exported or deleted together. */

import { refreshButtons } from '../../kit/commands/commandButtons.ts';
import { showStatus, statusText } from '../../kit/status/status.ts';
import { preview } from '../preview/preview.ts';
import { state } from '../state.ts';
import type { ListedStudy } from './listedStudy.ts';
import { markRows } from './table.ts';

export type How = 'plain' | 'toggle' | 'range';

/** The selected study, if it is in the database already. */
export const selectedStudy = (): ListedStudy | null => (state.selected?.live ? null : state.selected);

/** What a command is about: the studies that were picked together, or else the selected one. */
export function markedStudies(): ListedStudy[] {
  const picked = state.rows.filter(({ live, studyUid }) => !live && state.picked.has(studyUid));
  return picked.length ? picked : [selectedStudy() ?? []].flat();
}

/** Gives the study to select. */
function pick(study: ListedStudy | null, how: How): ListedStudy | null {
  const { selected, picked, rows } = state;
  if (how === 'toggle' && study) {
    if (selected && !picked.size) picked.add(selected.studyUid);
    if (picked.has(study.studyUid) && picked.size > 1) {
      picked.delete(study.studyUid);
      return selected && picked.has(selected.studyUid) ? selected : markedStudies().at(-1)!;
    }
    picked.add(study.studyUid);
  } else if (how === 'range' && study && selected) {
    const [from = 0, to = 0] = [rows.indexOf(selected), rows.indexOf(study)].sort((a, b) => a - b);
    for (const { studyUid } of rows.slice(Math.max(0, from), to + 1)) picked.add(studyUid);
  } else picked.clear();
  return study;
}

let told = '';

/** Says how many are picked, for as long as they are several. */
function tellPicked(): void {
  const { size } = state.picked;
  if (size > 1) {
    told = `Выбрано исследований: ${size} · Delete — удалить`;
    showStatus(told);
  } else if (told && statusText() === told) showStatus('');
}

export function select(clicked: ListedStudy | null, how: How = 'plain'): void {
  const study = pick(clicked, how);
  const isOther = state.selected?.studyUid !== study?.studyUid;
  if (isOther) state.selectionVersion++;
  state.selected = study;
  markRows();
  tellPicked();
  refreshButtons();
  if (isOther) preview?.show(study);
}

/** After a drawing: a new answer brings new records, and the selected study may have left the list. */
export function refreshSelection(): void {
  const { selected, picked, rows } = state;
  const hidden = [...picked].filter((uid) => !rows.some(({ studyUid }) => studyUid === uid));
  for (const uid of hidden) picked.delete(uid);
  if (hidden.length) tellPicked();
  const now = rows.find(({ studyUid }) => studyUid === selected?.studyUid);
  if (selected && !now) select(null);
  else state.selected = now ?? null;
  // It has arrived: now there are series to show.
  if (selected?.live && now && !now.live) preview?.show(now);
  refreshButtons();
}
