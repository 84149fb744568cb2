/*
 * Builds one button per album and keeps its count and mark in step with the state. A click leaves
 * any patient search or saved search, stores the album in the state and the preferences, and
 * redraws; the redraw then reaches `showAlbums`, which only updates existing buttons.
 * `startAlbums` therefore has to run before the first drawing. A timer redraws after each
 * midnight, since some albums depend on the day.
 */
import { byId, el } from '../../kit/dom.ts';
import { savePref } from '../../kit/preferences/preferences.ts';
import { drawList } from '../redraw.ts';
import { restoreWorkingFilters } from '../savedSearches/modes.ts';
import { stopPatientSearch } from '../savedSearches/patientView.ts';
import { activeSearch, state } from '../state.ts';
import { ALBUMS, countAlbums, dayBegins, minuteNow } from './albums.ts';

/**
 * The album is set after the two calls that leave the other modes, so that whatever they restore
 * can't overwrite the choice.
 */
function choose(id: string): void {
  stopPatientSearch();
  restoreWorkingFilters();
  state.album = id;
  savePref('osr_album', id);
  drawList();
}

/** The numbers are those of the whole list, whatever the filters say. */
export function showAlbums(): void {
  // During a saved search or in the patient view no album is marked, though `state.album` keeps
  // its value.
  const isFree = !activeSearch() && !state.patientView;
  // The counts come in the order of `ALBUMS`, which is why the loop can pair them by index.
  const counts = countAlbums(state.all, minuteNow());
  for (const [i, album] of ALBUMS.entries()) {
    const row = byId('album-list').querySelector<HTMLElement>(`[value="${album.id}"]`)!;
    const isChosen = isFree && album.id === state.album;
    row.classList.toggle('selected', isChosen);
    row.ariaCurrent = String(isChosen);
    const count = String(counts[i]);
    const shown = row.querySelector('b')!;
    if (shown.textContent !== count) shown.textContent = count;
    row.classList.toggle('none', count === '0');
  }
}

export function startAlbums(): void {
  const rows = ALBUMS.map(({ id, name, hint = '' }) =>
    el(
      'button',
      { type: 'button', className: 'album', value: id, title: hint, onclick: () => choose(id) },
      el('span', {}, name),
      el('b'),
    ),
  );
  byId('album-list').append(...rows);
  // What came today is no longer of today after midnight.
  const waitForMidnight = () => setTimeout(newDay, dayBegins(1) - Date.now() + 1000);
  // Each run sets the next timer, and the delay is worked out anew from the clock. At 23:59:00 it
  // is 61 seconds: one minute, plus a second to be clearly past midnight.
  const newDay = () => {
    drawList();
    waitForMidnight();
  };
  waitForMidnight();
}
