import type { DerivedSeriesRecord } from '../../base/records/derived.ts';
import type { SeriesRecord } from '../../base/records/series.ts';
import { showStatus } from '../../kit/status/status.ts';
import { saveMaps } from '../derivedMaps/saveMaps.ts';
import { mapSlices } from '../derivedMaps/storedValues.ts';
import { EADC_SCALE } from './fit.ts';
import { stateOf } from './state.ts';

/** The stored value of a pixel without a number: an ADC of 0 is a value. */
const PADDING = -1;

type Naming = Pick<DerivedSeriesRecord, 'kind' | 'descLatin' | 'number' | 'units'>;

function recordOf(map: SeriesRecord, slope: number, naming: Naming): DerivedSeriesRecord {
  const { windowCenter, windowWidth } = map.images[0]!;
  const slices = mapSlices(map, slope, PADDING);
  return { ...naming, desc: map.desc, wc: windowCenter!, ww: windowWidth!, slope, padding: PADDING, slices };
}

export async function saveAdc(dwi: SeriesRecord): Promise<void> {
  const group = dwi.bGroup;
  if (!group?.adc || !group.eadc) return showStatus('Сначала рассчитайте карту');
  const state = stateOf(group);
  const { adc, eadc } = group;
  const first = dwi.number * 100;
  const descLatin = `ADC (Quillora) b=${state.made!.bValues.join(', ')}`;
  const records = [
    // By this unit the file is known as a computed map when it is read again.
    recordOf(adc, 1, { kind: 'ADC', descLatin, number: first + 61, units: '10-6 mm2/s' }),
    recordOf(eadc, 1 / EADC_SCALE, { kind: 'EADC', descLatin: 'eADC (Quillora)', number: first + 62, units: 'US' }),
  ];
  const saved = await saveMaps(
    dwi,
    records,
    'Сохранено в исследование: ADC и eADC — серии видны в основном окне и в базе',
  );
  // The maps may have been computed anew during the save.
  if (saved && group.adc === adc) state.saved = true;
}
