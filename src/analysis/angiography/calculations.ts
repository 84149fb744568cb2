/** What is computed from the phases, once for each angiography: their projections and the two maps over time. */
import type { ImageRecord } from '../../base/records/images.ts';
import type { PhaseList } from '../../base/records/series.ts';
import { timeSlicer } from '../../base/yielding.ts';
import { percentiles } from '../../dicom/painting/percentiles.ts';
import { T } from '../../i18n/language.ts';
import { Progress } from '../../kit/progress/progress.ts';
import { showStatus } from '../../kit/status/status.ts';
import { withPinned } from '../../viewer/display/pixels/pixelCache.ts';
import { placeMaps } from '../derivedMaps/placing.ts';
import { type DerivedMapImage, type DerivedMapSeries, mapImage, mapSeries } from '../derivedMaps/records.ts';
import { addToMip, phaseSeconds, temporalSlice } from './temporal.ts';

/** Of the brightest phase: what stays darker in all phases is no vessel. */
const VESSEL_THRESHOLD = 0.15;

/**
 * One phase flattened into a single picture. `brightness` is a high percentile of `pixels`, kept
 * here so that phases can be compared without going through their pixels again.
 */
export interface PhaseMip {
  pixels: Float32Array;
  rows: number;
  cols: number;
  brightness: number;
}

export interface AngioMaps {
  tmip: DerivedMapSeries;
  arrival: DerivedMapSeries;
  /** The files tell the phases' times. Without them the arrival is a phase, not a second. */
  timed: boolean;
}

/** Of its images and of the series. */
const ARRIVAL_NAMES = {
  time: ['Время прихода контраста, с', 'Время прихода контраста, с (расчёт Quillora)'],
  phase: ['Фаза прихода контраста (первая — 0)', 'Фаза прихода контраста (первая — 0) (расчёт Quillora)'],
} as const;

type Report = (done: number, total: number) => void;

/** Runs under a progress task. Callers share the result; after a failure the next one starts anew. */
function oncePerAngiography<R>(id: string, label: string, work: (phases: PhaseList, report: Report) => Promise<R>) {
  // Keyed by the phase list itself, so a result lives no longer than its list, and another list
  // gets its own calculation even if it holds the same images.
  const results = new WeakMap<PhaseList, Promise<R>>();
  return (phases: PhaseList): Promise<R> => {
    const known = results.get(phases);
    if (known) return known;
    const result = work(phases, (done, total) => Progress.set(id, label, done, total));
    // Stored while still a promise, so a second caller who comes during the calculation waits for
    // the same one and starts no second progress task.
    results.set(phases, result);
    const forget = () => results.delete(phases);
    Progress.track(id, label, result);
    // A null result is forgotten as well as a failure, so asking again repeats the check. The
    // caller still gets the original promise and sees its error.
    result.then((made) => made ?? forget(), forget);
    return result;
  };
}

/**
 * Demands the size of the first image because projections and maps compare pixels by index alone:
 * with another width, the same index would be another place. The pixels must already be loaded, so
 * callers run this inside `withPinned`.
 */
function pixelsOf(image: ImageRecord, { rows, cols }: ImageRecord): ArrayLike<number> {
  if (!image.pixels) throw new Error('An image of the angiography could not be read');
  if (image.rows !== rows || image.cols !== cols) throw new Error('The images of the angiography differ in size');
  return image.pixels;
}

async function projectionOf(images: ImageRecord[]): Promise<PhaseMip> {
  const first = images[0]!;
  const { rows, cols } = first;
  // Starts at zero, so negative values and NaN never enter the projection.
  const pixels = new Float32Array(rows * cols);
  const pause = timeSlicer();
  for (const image of images) {
    addToMip(pixels, pixelsOf(image, first));
    await pause();
  }
  // The 99.5th percentile and not the maximum, so that a few extreme pixels don't decide how
  // bright a phase is. In a picture of 512 × 512 about 1,300 pixels may lie above it.
  return { pixels, rows, cols, brightness: percentiles(pixels, [0.995])[0]! };
}

/**
 * Works through the phases one after another and pins the images of one phase at a time. The
 * result keeps the order of the phases, and callers rely on that: `mips[i]` belongs to phase `i`.
 */
export const phaseMips = oncePerAngiography('angio', 'Фазы ангиографии', async (phases, report) => {
  const mips: PhaseMip[] = [];
  for (const [i, { images }] of phases.entries()) {
    showStatus(`MIP фаз: ${i + 1} из ${phases.length}…`);
    report(i, phases.length);
    mips.push(await withPinned(images, () => projectionOf(images)));
  }
  return mips;
});

/**
 * One level for the whole passage, used for the vessel threshold, the window of the MIP map and
 * the grey scale of the thumbnails. It needs at least one projection: an empty list gives minus
 * infinity.
 */
export const topBrightness = (mips: readonly PhaseMip[]): number => Math.max(...mips.map((mip) => mip.brightness));

type AngioMap = 'tmip' | 'arrival';

/**
 * `row` is the same slice in every phase, in the order of `times`. With a `top` of 1000 a pixel
 * must exceed 150 at its peak to get an arrival time.
 */
function mapsOfSlice(
  row: ImageRecord[],
  times: number[],
  top: number,
  arrivalName: string,
): Record<AngioMap, DerivedMapImage> {
  const first = row[0]!;
  const signals = row.map((image) => pixelsOf(image, first));
  const { tmip, arrival, max } = temporalSlice(signals, times, VESSEL_THRESHOLD * top);
  const last = times.at(-1)!;
  // The window runs from 0 to `end`: for a last phase at 40 s the centre is 20 and the width 40.
  // The width stays at least 1, even when `end` is 0.
  const scale = (end: number) => ({ min: 0, windowCenter: end / 2, windowWidth: Math.max(1, end) });
  const inSeconds = { ...scale(last), max: last, perf: 'ttp', clut: 'rainbow' };
  return {
    tmip: mapImage(first, { ...scale(top), max, pixels: tmip, seriesDesc: T('MIP по всем фазам') }),
    arrival: mapImage(first, { ...inSeconds, pixels: arrival, seriesDesc: T(arrivalName) }),
  };
}

async function calculateMaps(phases: PhaseList, report: Report): Promise<AngioMaps | null> {
  const first = phases[0]!;
  const count = first.images.length;
  // Slice `k` is taken from every phase by its index, so a phase with fewer slices would have no
  // image to give.
  if (phases.some(({ images }) => images.length !== count)) {
    showStatus('Карты: в фазах разное число срезов, расчёт по ним невозможен');
    return null;
  }
  const seconds = phaseSeconds(phases);
  // Without times the phase numbers 0, 1, 2 take their place. Arrival is interpolated between them
  // too, so 1.5 means halfway from the second phase to the third.
  const times = seconds ?? phases.map((_, i) => i);
  const [arrivalName, arrivalSeries] = ARRIVAL_NAMES[seconds ? 'time' : 'phase'];
  // Uses the projections that are already made or under way, and otherwise starts them. The
  // threshold must come from all phases before the first slice is calculated, or slices would
  // differ in what counts as a vessel.
  const top = topBrightness(await phaseMips(phases));
  const slices: ReturnType<typeof mapsOfSlice>[] = [];
  const pause = timeSlicer();
  for (let k = 0; k < count; k++) {
    if (k % 4 === 0) {
      showStatus(`Карты: срез ${k + 1} из ${count}…`);
      report(k, count);
    }
    await pause();
    const row = phases.map(({ images }) => images[k]!);
    // Only this slice's images are pinned, one from each phase, in contrast to the projections,
    // which need a whole phase at once.
    slices.push(await withPinned(row, () => mapsOfSlice(row, times, top, arrivalName)));
  }
  const seriesOf = (map: AngioMap, desc: string) =>
    mapSeries(first, `#${map}`, { desc, angioMap: true, images: slices.map((slice) => slice[map]) });
  const tmip = seriesOf('tmip', 'MIP по всем фазам (расчёт Quillora)');
  const arrival = seriesOf('arrival', arrivalSeries);
  placeMaps(phases, [tmip, arrival]);
  showStatus(
    seconds
      ? 'Карты рассчитаны: MIP по всем фазам и время прихода контраста'
      : 'Карты рассчитаны: MIP по всем фазам и фаза прихода контраста: времени фаз в файлах нет',
  );
  return { tmip, arrival, timed: !!seconds };
}

/** Null, with the reason in the status line, when the phases make no maps. */
export const temporalMaps = oncePerAngiography('angio-maps', 'Карты ангиографии', calculateMaps);
