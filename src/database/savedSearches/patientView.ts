/** For a while the list shows all studies of one patient, and then what it showed before. */

import { byId } from '../../kit/dom.ts';
import { showStatus } from '../../kit/status/status.ts';
import { hideDetails } from '../filters/details.ts';
import { noFilters } from '../filters/filters.ts';
import type { ListedStudy } from '../list/listedStudy.ts';
import { select } from '../list/selection.ts';
import { bringIntoView } from '../list/table.ts';
import { drawList } from '../redraw.ts';
import { label, type PatientKey } from '../search/patientSearch.ts';
import { state } from '../state.ts';

const list = () => byId('db-table-wrap');

/**
 * An empty text closes the bar: it hides the element and takes the class off the toolbar.
 */
function showBar(text: string): void {
  byId('patient-bar').hidden = !text;
  byId('patient-label').textContent = text;
  byId('btoolbar').classList.toggle('one-patient', !!text);
}

export function startPatientSearch(study: ListedStudy, patient: PatientKey): void {
  state.selectionVersion++;
  select(study);
  const { album, activeSearchId, filters, sort, patientView } = state;
  // Read before the redraw and the jump to the top below, which would lose the position to go back
  // to.
  const { scrollLeft: left, scrollTop: top } = list();
  // Started again from one of its rows, it still goes back to the list before the first start.
  const before = patientView ?? {
    album,
    activeSearchId,
    filters,
    sort,
    studyUid: study.studyUid,
    scroll: { left, top },
  };
  // Only `patient` is replaced in a view that is already open. Going from patient A to patient B
  // keeps the album, filters, order and scroll position from before A.
  state.patientView = { ...before, patient };
  state.album = 'all';
  state.activeSearchId = null;
  // `workingFilters` stays untouched here, since `stopPatientSearch` may still need it.
  state.filters = noFilters();
  hideDetails();
  showBar(label(patient));
  showStatus('');
  drawList();
  list().scrollTo(0, 0);
  if (state.selected) bringIntoView(state.selected);
}

/**
 * Does nothing when no patient is shown, so `activateSavedSearch` can call it every time.
 */
export function stopPatientSearch(): void {
  const { patientView } = state;
  if (!patientView) return;
  const { album, activeSearchId, filters, sort, studyUid, scroll } = patientView;
  state.selectionVersion++;
  Object.assign(state, { patientView: null, album, activeSearchId, filters, sort });
  // The saved search that was active before may have been deleted in the meantime. Its filters
  // then go too, and the doctor's own come back from `workingFilters`.
  if (activeSearchId && !state.savedSearches.some(({ id }) => id === activeSearchId)) {
    state.activeSearchId = null;
    state.filters = state.workingFilters ?? filters;
    state.workingFilters = null;
  }
  showBar('');
  // The size has to be checked before the picked studies are cleared.
  if (state.picked.size > 1) showStatus('');
  state.picked.clear();
  drawList();
  // The study is looked up by its UID after the redraw; when no row has it, nothing is selected.
  select(state.rows.find((row) => row.studyUid === studyUid) ?? null);
  list().scrollTo(scroll);
}

export function startPatientView(): void {
  byId('patient-back').onclick = stopPatientSearch;
}
