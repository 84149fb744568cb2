/** A saved search takes the place of the doctor's own filters, and gives them back. */
import { drawList } from '../redraw.ts';
import { activeSearch, state } from '../state.ts';
import { stopPatientSearch } from './patientView.ts';
import type { SavedSearch } from './savedSearches.ts';

export function activateSavedSearch({ id, filters }: SavedSearch): void {
  stopPatientSearch();
  state.workingFilters ??= state.filters;
  state.activeSearchId = id;
  state.filters = structuredClone(filters);
  drawList();
}

/** Comes before every change of a filter by the doctor, who goes on from the filters of the saved search. */
export function editFilters(): void {
  const search = activeSearch();
  if (!search) return;
  state.album = search.album;
  state.activeSearchId = null;
  state.workingFilters = null;
}

export function restoreWorkingFilters(): void {
  if (state.workingFilters) state.filters = state.workingFilters;
  state.workingFilters = null;
  state.activeSearchId = null;
}
