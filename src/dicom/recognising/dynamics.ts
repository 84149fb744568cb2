/** Which kind of course in time the phases of a series are. */
import { distance } from '../../base/geometry/vectors.ts';
import type { ImageRecord } from '../../base/records/images.ts';
import type { SeriesRecord } from '../../base/records/series.ts';

const FEWEST_DSC_PHASES = 20;
/** Milliseconds: a T2*-weighted sequence that is fast enough to follow the bolus. */
const SHORTEST_DSC_ECHO = 15;
const LONGEST_DSC_REPETITION = 3000;
const FEWEST_CINE_PHASES = 8;
const SAME_PLACE_MM = 0.5;
/** No heartbeat is longer. */
export const LONGEST_BEAT_MS = 2500;

/** A perfusion series by dynamic susceptibility contrast. True for each of its phases. */
export function isDsc({ phases, subtraction, images: [first] }: SeriesRecord): boolean {
  if (!phases || phases.length < FEWEST_DSC_PHASES || subtraction || !first) return false;
  const { echoTime = 0, repetitionTime = 0 } = first;
  return echoTime >= SHORTEST_DSC_ECHO && repetitionTime > 0 && repetitionTime <= LONGEST_DSC_REPETITION;
}

/** An angiography's arrival time is only painted like one. */
export const isPerfusionMap = ({ images, angioMap }: SeriesRecord): boolean => !angioMap && !!images[0]?.perf;

export const isPerfusion = (series: SeriesRecord): boolean => isDsc(series) || isPerfusionMap(series);

export const hasPhases = ({ phases }: SeriesRecord): boolean => !!phases && phases.length > 1;

/** The first image of each phase; of a series that repeats one slice, all its images. */
function momentsOf({ phases, images }: SeriesRecord): (ImageRecord | undefined)[] {
  if (phases) return phases.map((phase) => phase.images[0]);
  const place = images[0]?.position;
  return place && images.every(({ position }) => position && distance(position, place) < SAME_PLACE_MM) ? images : [];
}

/**
 * It shows moments of one heartbeat: R-R phases of a CT, or MR images whose trigger times rise within one beat.
 * A contrast dynamic that has trigger times repeats one of them, or counts on for many seconds.
 */
export function isHeartCine(series: SeriesRecord): boolean {
  if (series.cardiac) return true;
  const times = momentsOf(series).map((image) => image?.triggerTime ?? Number.NaN);
  const rise = times.every((time, i) => time <= LONGEST_BEAT_MS && (i === 0 || time > times[i - 1]!));
  return rise && times.length >= FEWEST_CINE_PHASES;
}
