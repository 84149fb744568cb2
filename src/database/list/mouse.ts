/*
 * Turns mouse events in the table into selecting, folding, opening and menus. The listeners sit on
 * the table's body and look up the study under the pointer, so redrawn rows need none of their
 * own. The press selects before the double click arrives, which is why that one opens the selected
 * study.
 */
import { byId } from '../../kit/dom.ts';
import { openStudy } from '../opening/openStudy.ts';
import { programMenu } from '../opening/programMenu.ts';
import { drawList } from '../redraw.ts';
import { state } from '../state.ts';
import { type How, select } from './selection.ts';
import { elementOf, studyAt } from './table.ts';

const on = ({ target }: Event, selector: string) => (target as Element).closest(selector) !== null;
/**
 * Ctrl or Cmd goes before Shift when both are held.
 */
const howOf = ({ ctrlKey, metaKey, shiftKey }: MouseEvent): How =>
  ctrlKey || metaKey ? 'toggle' : shiftKey ? 'range' : 'plain';

function fold(event: Event): void {
  const study = studyAt(event.target);
  if (!study) return;
  const { unfolded } = state;
  const index = state.rows.indexOf(study);
  // delete() tells whether the key was there, so one line both folds and unfolds.
  if (!unfolded.delete(study.patient)) unfolded.add(study.patient);
  // Asked before drawing, which may replace the focused button. The head keeps its index, as its
  // studies come and go below it, so the focus returns to the button at the same place.
  const hadFocus = document.activeElement?.matches('.fold');
  drawList();
  const row = state.rows[index];
  if (hadFocus && row)
    elementOf(row.studyUid)?.querySelector<HTMLElement>('button.fold')?.focus({ preventScroll: true });
}

export function startMouse(): void {
  const body = byId<HTMLTableElement>('db-table').tBodies[0]!;
  body.addEventListener('mousedown', (event) => {
    const study = studyAt(event.target);
    // The menu of a picked study is about all that are picked.
    if (study && event.button === 2 && state.picked.has(study.studyUid)) return;
    if (study && !on(event, 'button.fold')) select(study, howOf(event));
  });
  body.addEventListener('dblclick', (event) => {
    if (studyAt(event.target) && !on(event, 'button')) void openStudy(state.selected, { newWindow: event.altKey });
  });
  body.addEventListener('contextmenu', (event) => {
    const study = studyAt(event.target);
    if (!study) return;
    event.preventDefault();
    // A menu called from the keyboard has no press before it to select the row; a study already
    // picked keeps the whole pick.
    if (!state.picked.has(study.studyUid)) select(study);
    programMenu(study, { x: event.clientX, y: event.clientY }, true);
  });
  body.addEventListener('click', (event) => {
    const study = studyAt(event.target);
    if (!study) return;
    if (on(event, 'button.fold')) fold(event);
    else if (on(event, '.open-in')) programMenu(study, event.target as HTMLElement);
    else if (on(event, '.return')) void openStudy(study);
    else if (on(event, '.stop-transfer')) void api.pacs.stop(study.studyUid);
    else if (on(event, '.close-study')) void api.viewer.closeStudy(study.studyUid);
  });
}
