/** Two studies side by side: from the toolbar, or chosen for one that a viewer is showing. */

import { button, byId, el } from '../../kit/dom.ts';
import { reviewHint, showHint, showStatus } from '../../kit/status/status.ts';
import type { ListedStudy } from '../list/listedStudy.ts';
import { selectedStudy } from '../list/selection.ts';
import { filesOf } from './filesOf.ts';
import { originOf } from './origin.ts';
import { comparePair } from './samePatient.ts';

export async function compareStudies(): Promise<void> {
  const pair = comparePair();
  if (!pair) return;
  const [study, other] = pair;
  const [files, from] = await Promise.all([filesOf(study), originOf(study)]);
  if (files.length) await api.viewer.open(files, { focusStudy: study.studyUid, compare: other.studyUid, from });
}

/** The study in the viewer for which another one is being chosen. */
let comparedUid: string | null = null;
let bar: HTMLElement | undefined;

export const isPickingCompare = (): boolean => comparedUid !== null;

export function startComparePick(uid: string): void {
  comparedUid = uid;
  if (!bar) {
    bar = el(
      'div',
      { className: 'list-bar' },
      el('b', {}, 'Выбор исследования для сравнения'),
      button('Сравнить', pickCompare, { className: 'button primary' }),
      button('Отмена', stopComparePick),
    );
    byId('db-table-wrap').before(bar);
  }
  showHint(
    'Выберите исследование и нажмите «Сравнить» · двойной щелчок или Enter — то же, Esc — отмена',
    isPickingCompare,
  );
}

function stopComparePick(): void {
  comparedUid = null;
  bar?.remove();
  bar = undefined;
  reviewHint();
}

/** Whether both are one person's is for the doctor to say: names and IDs change. */
export async function pickCompare(study: ListedStudy | null = selectedStudy()): Promise<void> {
  const focusStudy = comparedUid;
  if (!focusStudy) return;
  if (!study || study.live) return showStatus('Сначала выберите исследование в списке');
  if (study.studyUid === focusStudy) return showStatus('Это то же исследование · выберите другое');
  const [files, from] = await Promise.all([filesOf(study), originOf(study)]);
  if (!files.length || comparedUid !== focusStudy) return;
  stopComparePick();
  await api.viewer.open(files, { focusStudy, compare: study.studyUid, from });
}

export function followComparePick(): void {
  addEventListener(
    'keydown',
    (event) => {
      if (event.key !== 'Escape' || !isPickingCompare() || document.querySelector('dialog[open]')) return;
      event.preventDefault();
      event.stopImmediatePropagation();
      stopComparePick();
      showStatus('');
    },
    true,
  );
  // The viewer was closed, and the study may be opened again from here.
  api.viewer.onOpenStudies((uids) => {
    if (comparedUid && !uids.includes(comparedUid)) stopComparePick();
  });
  // The doctor went back to the viewer.
  document.addEventListener('visibilitychange', () => {
    if (document.hidden) stopComparePick();
  });
}
