/** The ways in which a study lets fat and iron be measured. */
import type { SeriesRecord, StudyRecord } from '../../../base/records/series.ts';
import { app } from '../../../viewer/display/app.ts';
import { build, buildDual } from '../maps/calculation.ts';
import { linkedDual, onlyComparable, pairSeries } from '../series/pairs.ts';
import { echoesOf, isMultiEcho, isQuantitative, liverSources, whyNoFat } from '../series/sources.ts';
import { selectLiverSource, showMaps } from './layouts.ts';

export const METHOD_NAMES = { dual: 'Два эхо', multi: 'Многоэховая', scanner: 'Карты томографа' } as const;
export type MethodKind = keyof typeof METHOD_NAMES;

export interface Method {
  /** The second line of its button. */
  sub: string;
  /** The series that it works on. */
  covers: readonly SeriesRecord[];
  /** It gives R2* and T2* only. */
  fs?: boolean;
  run(): unknown;
}
export type Methods = Partial<Record<MethodKind, Method>>;

/**
 * `whyNoFat` decides the kind of method: if it gives any reason, `fs` is set and the button says
 * that only R2* comes out. The `!` on `echoesOf` holds because `liverModes` passes only a series
 * that `isMultiEcho` has accepted.
 */
function multiMethod(series: SeriesRecord): Method {
  const covers = series.echoGroup ?? [series];
  const count = echoesOf(series)!.length;
  const fs = !!whyNoFat(series);
  const sub = fs ? `№${series.number} · ${count} эхо · только R2*` : `№${series.number} · ${count} эхо`;
  return { sub, covers, fs, run: () => build(series) };
}

/**
 * With a pair from `pairSeries` the button starts a calculation and covers both echoes. Without
 * one it only opens the series for comparison, so a linked series that cannot be calculated still
 * gets a button.
 */
export function dualMethod(series: SeriesRecord): Method {
  const pair = pairSeries(series);
  if (pair)
    return {
      sub: `№${pair.ip.number} · в фазе / противофазе`,
      covers: [pair.ip, pair.op],
      run: () => buildDual(series),
    };
  return {
    sub: `№${series.number} · Сравнение`,
    covers: series.echoGroup ?? [series],
    // The slice index is kept only when this very series is already open in the liver window. An
    // index from another series could point at a different place.
    run: () => selectLiverSource(series, app.liver?.series === series ? app.liver.source?.index : undefined),
  };
}

export const manualMethod = (source: SeriesRecord): Method => ({
  sub: 'Ручная пара',
  covers: [source],
  run: () => showMaps(source),
});

export function liverModes(study: StudyRecord, selected: SeriesRecord): Methods {
  // The comparator moves `selected` to the front and leaves the others in their order, because the
  // sort is stable. Each `find` below therefore prefers the selected series if it fits. `filter`
  // has made a new array, so sorting does not disturb the list of `liverSources`.
  const sources = liverSources(study, selected)
    .filter(({ dixonSource }) => !dixonSource)
    .sort((a, b) => Number(b === selected) - Number(a === selected));
  const multi = sources.find(isMultiEcho);
  // A linked selected series wins outright. Otherwise a series whose pair can be calculated goes
  // before one that is merely linked.
  const dual = linkedDual(selected) ? selected : (sources.find(pairSeries) ?? sources.find(linkedDual));
  const scanner = sources.find(isQuantitative);
  return {
    multi: multi && multiMethod(multi),
    dual: dual && dualMethod(dual),
    scanner: scanner && { sub: `№${scanner.number}`, covers: [scanner], run: () => selectLiverSource(scanner) },
  };
}

/** The method that starts by itself when the window opens on a series: never that of another one. */
export function firstMethod({ multi, dual }: Methods, series: SeriesRecord): Method | undefined {
  if (onlyComparable(series)) return undefined;
  // The multi-echo method is tried before the dual one. `covers` is searched by record identity,
  // so either echo of a calculated pair starts the pair's method.
  return [multi, dual].find((method) => method?.covers.includes(series));
}

/**
 * The order of the checks matters: a calculated series is judged by its source alone, and a series
 * that passes both the dual and the multi-echo test counts as dual.
 */
export function methodShown(series: SeriesRecord): MethodKind | undefined {
  if (series.dixonSource) return series.dixonSource.dixonPartner ? 'dual' : 'multi';
  if (isQuantitative(series)) return 'scanner';
  if (linkedDual(series) || pairSeries(series)) return 'dual';
  return isMultiEcho(series) ? 'multi' : undefined;
}
