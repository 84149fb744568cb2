/** Which kind of course in time the phases of a series are. */
import type { SeriesRecord } from '../../base/records/series.ts';

const FEWEST_DSC_PHASES = 20;
/** Milliseconds: a T2*-weighted sequence that is fast enough to follow the bolus. */
const SHORTEST_DSC_ECHO = 15;
const LONGEST_DSC_REPETITION = 3000;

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

/** Its phases show contrast come and go, so that a region has an enhancement curve. */
export const isEnhancing = (series: SeriesRecord): boolean =>
  hasPhases(series) && !series.cardiac && !isPerfusion(series);
