/*
 * Turns the two calculated maps into series records and stores them in the study. Each map is
 * paired with fixed names, units and a slope, then handed to `saveMaps` together with the first
 * phase. The maps must have been calculated before, or only a hint appears in the status line.
 */
import type { DerivedSeriesRecord } from '../../base/records/derived.ts';
import { showStatus } from '../../kit/status/status.ts';
import type { DerivedMapSeries } from '../derivedMaps/records.ts';
import { saveMaps } from '../derivedMaps/saveMaps.ts';
import { mapSlices } from '../derivedMaps/storedValues.ts';
import { state, toolPhases } from './state.ts';

type Naming = Pick<DerivedSeriesRecord, 'kind' | 'desc' | 'descLatin' | 'units' | 'slope'>;

const TMIP_NAME = /* no-i18n */ 'MIP по всем фазам (Quillora)';
const ARRIVAL_NAME = /* no-i18n */ 'Время прихода контраста, с (Quillora)';
const TMIP: Naming = { kind: 'TMIP', desc: TMIP_NAME, descLatin: 'Temporal MIP (Quillora)', units: '', slope: 1 };
/**
 * The slope goes both into the record and to `mapSlices`, so the stored values and their
 * description agree.
 */
const ARRIVAL: Naming = {
  kind: 'ARRIVAL',
  desc: ARRIVAL_NAME,
  descLatin: 'Arrival time s (Quillora)',
  units: 's',
  slope: 0.1,
};

/** The files tell no times. */
const ARRIVAL_PHASE: Naming = {
  ...ARRIVAL,
  desc: /* no-i18n */ 'Фаза прихода контраста (первая — 0) (Quillora)',
  descLatin: 'Arrival phase (Quillora)',
  units: '',
};

function recordOf(map: DerivedMapSeries, ending: number, naming: Naming): DerivedSeriesRecord {
  // The first image speaks for the whole series: all slices of a map get the same window.
  const { windowCenter: wc, windowWidth: ww } = map.images[0]!;
  // The ending keeps the two series apart: a map numbered 9 would be saved as 971 or 972.
  return { ...naming, number: map.number * 100 + ending, wc, ww, slices: mapSlices(map, naming.slope) };
}

export async function saveAngioMaps(): Promise<void> {
  const first = toolPhases()?.[0];
  if (!first || !state.maps) return showStatus('Сначала откройте шаг «Карты»');
  const records = [
    recordOf(state.maps.tmip, 71, TMIP),
    recordOf(state.maps.arrival, 72, state.maps.timed ? ARRIVAL : ARRIVAL_PHASE),
  ];
  const done = 'Сохранено в исследование: MIP по всем фазам и время прихода — серии видны в основном окне и в базе';
  // Marked as saved only after `saveMaps` reports success, so a failed attempt leaves the mark as
  // it was.
  if (await saveMaps(first, records, done)) state.saved = true;
}
