/** Which kind of course in time the phases of a series are. */
import type { SeriesRecord } from '../../base/records/series.ts';

const FEWEST_DSC_PHASES = 20;
/** Milliseconds: a T2*-weighted sequence that is fast enough to follow the bolus. */
const SHORTEST_DSC_ECHO = 15;
const LONGEST_DSC_REPETITION = 3000;
const FEWEST_CINE_PHASES = 8;
/** Milliseconds: 24 beats a minute. */
const LONGEST_HEARTBEAT = 2500;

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

/**
 * Its phases are moments of one heartbeat: R-R phases of a CT, or MR phases whose trigger times rise within one beat.
 * A contrast dynamic that has trigger times repeats one of them, or counts on for many seconds.
 */
export function isHeartCine({ phases, cardiac }: SeriesRecord): boolean {
  if (cardiac) return true;
  if (!phases || phases.length < FEWEST_CINE_PHASES) return false;
  const times = phases.map(({ images: [first] }) => first?.triggerTime ?? Number.NaN);
  return times.every((time, i) => time <= LONGEST_HEARTBEAT && (i === 0 || time > times[i - 1]!));
}

/** Its phases show contrast come and go, so that a region has an enhancement curve. */
export const isEnhancing = (series: SeriesRecord): boolean =>
  hasPhases(series) && !isHeartCine(series) && !isPerfusion(series);
