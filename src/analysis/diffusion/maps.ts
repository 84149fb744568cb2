/** Makes the ADC and eADC series of a DWI, once, and anew when the options have changed. */
import type { ImageRecord } from '../../base/records/images.ts';
import type { DiffusionGroup, SeriesRecord } from '../../base/records/series.ts';
import { timeSlicer } from '../../base/yielding.ts';
import { T } from '../../i18n/language.ts';
import { Progress } from '../../kit/progress/progress.ts';
import { showStatus } from '../../kit/status/status.ts';
import { app } from '../../viewer/display/app.ts';
import { withPinned } from '../../viewer/display/pixels/pixelCache.ts';
import { refreshUi } from '../../viewer/display/redraw.ts';
import { placeMaps, removeMaps } from '../derivedMaps/placing.ts';
import { mapImage, mapSeries } from '../derivedMaps/records.ts';
import { sliceAdc } from './fit.ts';
import { sameSlice } from './matching.ts';
import { type AdcOptions, bValuesOf, DEFAULT_NOISE, membersInUse, partialText, stateOf } from './state.ts';

const LABEL = 'Карта ADC';
/**
 * Shows 0 to 3000, in the units of the fit; the eADC window below shows 0 to 1.
 */
const ADC_WINDOW = { windowCenter: 1500, windowWidth: 3000 };
const EADC_WINDOW = { windowCenter: 0.5, windowWidth: 1 };
/**
 * The SECONDARY type is one of the signs by which the matching refuses a map as the scanner's own.
 */
const COMPUTED = { bValue: undefined, imageType: 'DERIVED\\SECONDARY', adcCalculated: true, adcScaled: 0 } as const;

interface Recipe {
  bValues: number[];
  options: AdcOptions;
  adcName: string;
  eadcName: string;
}

/**
 * Puts into the map's name whatever sets it apart: the b-values, a changed noise cut, and the fit
 * limit. The limit is named only with three or more b-values, since two points always lie on their
 * line and the fitter does not test them. A limit of 0.3 over b = 0, 500, 1000 adds "подгонка
 * ≤30%".
 */
function recipeOf(members: SeriesRecord[], options: AdcOptions): Recipe {
  const bValues = members.map(({ bValue }) => bValue!);
  const { noise, fit } = options;
  const notes = [
    noise !== DEFAULT_NOISE && `порог ${Math.round(noise * 100)}%`,
    fit > 0 && bValues.length > 2 && `подгонка ≤${Math.round(fit * 100)}%`,
  ].filter(Boolean);
  const name = `ADC (расчёт Quillora) · b=${bValues.join(', ')}`;
  const adcName = notes.length ? `${name} · ${notes.join(', ')}` : name;
  return { bValues, options, adcName, eadcName: `eADC (расчёт Quillora) · b=${bValues.at(-1)}` };
}

/** Each slice at every b-value; a slice that one of them lacks is left out. */
function matchedSlices([lowest, ...others]: SeriesRecord[]): ImageRecord[][] {
  // Each row keeps the order of the members, lowest b-value first, which the fit relies on to pair
  // images with b-values.
  return lowest!.images
    .map((image) => [image, ...others.map((series) => sameSlice(series, image))])
    .filter((row): row is ImageRecord[] => row.every(Boolean));
}

/** Nothing when an image could not be read, or has another matrix. */
function fitSlice(row: ImageRecord[], { bValues, options, adcName, eadcName }: Recipe) {
  const first = row[0]!;
  // The fit reads the same pixel index in every image, so a differing matrix or a short pixel
  // array would mix up places or read past the end.
  const isWhole = ({ rows, cols, pixels }: ImageRecord) =>
    rows === first.rows && cols === first.cols && pixels?.length === rows * cols;
  if (!row.every(isWhole)) return [];
  const signals = row.map(({ pixels }) => pixels!);
  const { adc, eadc, min, max } = sliceAdc(signals, bValues, options);
  const asAdc = { ...COMPUTED, ...ADC_WINDOW, isAdc: true, isEadc: false, seriesDesc: T(adcName) };
  const asEadc = { ...COMPUTED, ...EADC_WINDOW, isAdc: false, isEadc: true, seriesDesc: T(eadcName) };
  return [
    {
      adc: mapImage(first, { ...asAdc, pixels: adc, min, max }),
      eadc: mapImage(first, { ...asEadc, pixels: eadc, min: 0, max: 1 }),
    },
  ];
}

/**
 * Works slice by slice and pauses between them to keep the window responsive. The members must
 * come in ascending order of b: the first supplies the noise cut and the geometry, the last the
 * b-value of eADC.
 */
async function calculate(dwi: SeriesRecord, group: DiffusionGroup, members: SeriesRecord[]) {
  const state = stateOf(group);
  const recipe = recipeOf(members, state.options);
  const { bValues, adcName, eadcName } = recipe;
  showStatus(`Расчёт карты ADC (b=${bValues.join(', ')})…`);
  const rows = matchedSlices(members);
  const slices: ReturnType<typeof fitSlice> = [];
  const pause = timeSlicer();
  for (const [i, row] of rows.entries()) {
    if (i % 4 === 0) Progress.set('adc', LABEL, i, rows.length, `срез ${i + 1} из ${rows.length}`);
    await pause();
    // The row's pixels stay pinned in the cache while the slice is fitted. A slice that cannot be
    // used adds nothing, and the others go on.
    slices.push(...(await withPinned(row, () => fitSlice(row, recipe))));
  }
  // The group is left without maps here, so a later request calculates again.
  if (!slices.length) {
    showStatus('Не удалось рассчитать ADC: нет совпадающих доступных срезов');
    return null;
  }
  const lowest = members[0]!;
  const { number, modality } = dwi;
  const imagesOf = (map: 'adc' | 'eadc') => ({ number, modality, images: slices.map((slice) => slice[map]) });
  group.adc = mapSeries(lowest, '#adc', { ...imagesOf('adc'), desc: adcName, adcCalc: true });
  group.eadc = mapSeries(lowest, '#eadc', { ...imagesOf('eadc'), desc: eadcName, eadc: true });
  // The total is the image count of the longest member, not of the result: members of 20 and 18
  // images give 20, even if 18 slices were computed.
  state.made = { bValues, total: Math.max(...members.map(({ images }) => images.length)) };
  placeMaps(group, [group.adc, group.eadc]);
  showStatus(partialText(group) || `Карта ADC рассчитана: ${slices.length} срезов, b=${bValues.join(', ')}`);
  return group.adc;
}

/** The ADC map, or null with the reason in the status line. Whoever asks during a calculation shares its result. */
export async function build(dwi: SeriesRecord): Promise<SeriesRecord | null> {
  const group = dwi.bGroup;
  if (!group) return null;
  const state = stateOf(group);
  // A finished map is returned even if the options have changed since; only rebuild discards it
  // first.
  const known = group.adc ?? state.building;
  if (known) return known;
  const members = membersInUse(group);
  if (bValuesOf(members).length < 2) {
    showStatus('Для ADC нужны хотя бы два b-фактора: отметьте их в настройках расчёта');
    return null;
  }
  // Nothing is awaited between the check above and this assignment, so two callers cannot start
  // two calculations. The promise is cleared after a failure too, or every later request would get
  // the same failure.
  state.building = calculate(dwi, group, members).finally(() => {
    state.building = undefined;
  });
  Progress.track('adc', LABEL, state.building);
  return state.building;
}

/**
 * Keeps the slice position as far as the new map reaches: index 19 becomes 17 in a map of 18
 * images. With no new map the viewport is emptied.
 */
function replaceInViewports(old: SeriesRecord | undefined, fresh: SeriesRecord | undefined): void {
  for (const viewport of app.viewports.filter(({ series }) => old && series === old)) {
    if (fresh) viewport.setSeries(fresh, Math.min(viewport.index, fresh.images.length - 1));
    else viewport.clear();
  }
}

async function replaceMaps(dwi: SeriesRecord): Promise<SeriesRecord | null> {
  const group = dwi.bGroup;
  if (!group) return null;
  const state = stateOf(group);
  // A calculation under way may use older options, and build would hand out its promise. Its
  // failure does not matter here, hence allSettled.
  await Promise.allSettled([state.building]);
  const { adc, eadc } = group;
  state.saved = false;
  // Must precede build, which returns an existing map unchanged. The old series are kept in the
  // local names, by which their viewports are found afterwards.
  group.adc = group.eadc = undefined;
  removeMaps([adc, eadc]);
  try {
    return await build(dwi);
  } finally {
    // Runs also when no map came out or the calculation threw, so that no viewport goes on showing
    // a removed series.
    replaceInViewports(adc, group.adc);
    replaceInViewports(eadc, group.eadc);
    refreshUi();
  }
}

/**
 * The tail of the queue. It holds the settled form of the last request, so a failed one does not
 * block the next, while its own caller still gets the error.
 */
let rebuilds: Promise<unknown> = Promise.resolve();

/** Requests run one after the other, so that the newest options decide the maps that stay. */
export function rebuild(dwi: SeriesRecord): Promise<SeriesRecord | null> {
  const result = rebuilds.then(() => replaceMaps(dwi));
  rebuilds = Promise.allSettled([result]);
  return result;
}
