/** Late enhancement of an analysis: the counted slices, the segments, and what the doctor is told. */
import { fmt } from '../../shared/format.ts';
import { spacingOf } from '../../shared/view.ts';
import { CELLS, cellCentre } from '../core/labels.ts';
import { rayAngle, type SegmentValues, segmentMeans } from '../core/segments.ts';
import { angleFrom } from '../core/sliceMarks.ts';
import { type Analysis, areaOf, countedSlices, cropOn, imageAt, sliceAt, upTo } from '../state/analysis.ts';
import { skippedSlices, thicknessesOf } from '../state/discs.ts';
import { stackWarnings } from '../state/missing.ts';
import { segmentedSlices } from '../state/wallMaps.ts';
import {
  gridClasses,
  isEnhanced,
  isUndecided,
  type LgeSliceResult,
  type LgeStackResult,
  quantify,
  rayExtent,
  unjudged,
} from './quantify.ts';
import type { LgeSettings } from './settings.ts';
import { wallCentre } from './wallPixels.ts';

/** The pixel values by slice; none for an image that can't be read. */
export type StackPixels = (ArrayLike<number> | undefined)[];

/** Percent of each segment's area, and of its wall's depth. */
export type LgeSegmentValues = Record<'area' | 'trans', SegmentValues>;

/**
 * Goes to both `rayExtent` and `rayAngle`: the two need the same count for a ray number to mean
 * the same direction.
 */
const RAYS = 120;

/**
 * Gathers for each outlined slice what `quantify` needs: labels, pixels, geometry and thickness.
 * Returns null without settings or labels. If no slice qualifies, the result has an empty `per`
 * instead, and callers have to tell the two apart.
 */
export function lgeResult(a: Analysis, pixels: StackPixels): LgeStackResult | null {
  if (!a.lge || !a.labels[0]) return null;
  const thickness = thicknessesOf(a);
  const skipped = skippedSlices(a, 0, 'lv');
  // Neighbours can't tell whether a slice without contours has a scar.
  const outlined = countedSlices(a, 0).filter((z) => areaOf(a, 0, z, 'myo') && !skipped.includes(z));
  const slices = outlined.flatMap((z) => {
    const image = imageAt(a, 0, z)!;
    const [cs, rs] = spacingOf(image);
    // The offsets are in millimetres, like the positions of the cells. `gridClasses` adds them
    // before dividing by the pixel spacing: x 30 with an offset of 50 and a spacing of 1.25 falls
    // in column 64.
    const [ox, oy] = cropOn(a, image);
    const v = pixels[z];
    // An image that can't be read drops out alone. It gets no row and adds nothing to the totals,
    // and the other slices are still measured.
    if (!v) return [];
    const values = { v, w: image.cols, h: image.rows, cs, rs, ox, oy };
    return [{ z, slice: sliceAt(a, 0, z)!, image: values, thickness: thickness[z]! }];
  });
  return quantify(slices, a.lge);
}

/**
 * Gives each segment two percentages from the same class grid: the enhanced share of its cells,
 * and the mean enhanced depth along the rays that cross its wall.
 */
export function lgeSegments(a: Analysis, result: LgeStackResult): LgeSegmentValues | undefined {
  // Slices with 20 mm² of myocardium or less are left out of the segments, though they stay in the
  // totals. At 1.25 mm pixels, 12 of them make 18.75 mm² and are dropped, while 13 make 20.3 mm²
  // and count.
  const rows = new Map(result.per.filter(({ myo }) => myo > 20).map((row) => [row.z, row]));
  const slices = segmentedSlices(a, 0, [...rows.keys()]);
  if (!slices || isUndecided(result)) return undefined;
  const [area, trans] = [segmentMeans(), segmentMeans()];
  for (const { z, segmentAt } of slices) {
    const row = rows.get(z)!;
    // Without a threshold every pixel that is not excluded is classed as healthy, so the slice
    // would pull the segments towards 0. An infinite threshold passes, and its slice counts as not
    // enhanced.
    if (row.threshold === undefined) continue;
    // Cells and rays are measured from this one centre, so that both assign a direction to the
    // same segment.
    const centre = wallCentre(row.slice)!;
    const grid = gridClasses(row);
    // Class 0 is outside the wall and is skipped. Each wall cell adds 100 or 0, so the mean is a
    // percentage: 30 enhanced cells of 120 give 25.
    for (let cell = 0; cell < CELLS; cell++)
      if (grid[cell]) area.add(segmentAt(angleFrom(centre, cellCentre(cell))), isEnhanced(grid[cell]!) ? 100 : 0);
    // A ray that meets no wall yields NaN and must stay out, or it would spoil the mean. A ray
    // with 40 samples in the wall, 10 of them enhanced, adds 25.
    rayExtent(grid, centre, RAYS).forEach((extent, ray) => {
      if (!Number.isNaN(extent)) trans.add(segmentAt(rayAngle(ray, RAYS)), extent * 100);
    });
  }
  return { area: area.means(), trans: trans.means() };
}

export function methodText({ method, n, manual }: LgeSettings): string {
  if (method === 'fwhm') return 'половина максимума усиления (FWHM)';
  return method === 'manual' ? `вручную, сигнал от ${fmt(manual)}` : `среднее + ${n} SD удалённого миокарда`;
}

/** On how many slices the threshold rests on a remote that the program chose. */
export const automaticRemotes = ({ per }: LgeStackResult, { method }: LgeSettings): number =>
  method === 'manual' ? 0 : per.filter(({ remote }) => remote.auto && remote.n).length;

/**
 * Keyed by the refusals of `halfMaximum`. `none` is explained here too, although `isRefused` does
 * not count it: there the method did give an answer, namely no enhancement.
 */
const REFUSALS = {
  edge: 'FWHM: самый яркий миокард лежит ближе 2 мм к контуру (тонкая стенка, тонкий слой у эндокарда или эпикарда, либо контур заходит в кровь или жир). Половину максимума программа здесь не выбирает: проверьте контуры, при тонком рубце выберите порог «Среднее + n SD» или задайте вручную.',
  weak: 'FWHM: половина максимума не выше нормы + 2 SD, к этой серии метод неприменим. Выберите порог «Среднее + n SD» или задайте вручную.',
  none: 'FWHM: ни на одном срезе миокард не ярче референса + 5 SD, усиления по этому методу нет.',
};

/** What the enhancement was not looked for in. */
export function coverageWarnings(a: Analysis): string[] {
  // A slice may lack either contour or both. Walking through all slices, rather than joining the
  // two lists, names each one once and in order: [2] and [0, 2] become "1, 3".
  const bare = [...skippedSlices(a, 0, 'lv'), ...skippedSlices(a, 0, 'myo')];
  const skipped = upTo(a.nz).flatMap((z) => (bare.includes(z) ? z + 1 : []));
  const told = skipped.length ? [`Не обведены срезы ${skipped.join(', ')}: усиление на них не оценено.`] : [];
  return [...stackWarnings(a), ...told];
}

/**
 * Conditions are written with `&&`, so an unmet one leaves an empty string, 0, false or undefined
 * in the list, and the filter at the end removes them all. Zero automatic remotes therefore print
 * nothing.
 */
export function lgeWarnings(a: Analysis, result: LgeStackResult): string[] {
  const settings = a.lge!;
  const numbersOf = (rows: LgeSliceResult[]) => rows.map(({ z }) => z + 1).join(', ');
  const withoutThreshold = numbersOf(unjudged(result));
  const lost = numbersOf(result.per.filter(({ mvoLost }) => mvoLost > 0));
  const automatic = automaticRemotes(result, settings);
  return [
    ...coverageWarnings(a),
    withoutThreshold &&
      `Порог не задан на срезах ${withoutThreshold}: не найден удалённый миокард. Поставьте «Референс» в здоровой стенке.`,
    automatic &&
      `Референс выбран автоматически на ${automatic} из ${result.per.length} срезов (самый тёмный сектор стенки). Проверьте его синий участок. При диффузном усилении здоровой стенки может не быть: если миокард не подавлен (не темнее крови), расчёт по порогу неприменим.`,
    settings.method === 'nsd' &&
      settings.n !== 5 &&
      '5 SD рекомендован для инфаркта; для неишемического поражения общепринятого порога нет, выбранное n попадёт в описание.',
    result.refusal && REFUSALS[result.refusal],
    lost && `На срезах ${lost} обводка no-reflow не учтена: на срезе нет порога или усиления.`,
  ].filter((text): text is string => !!text);
}
