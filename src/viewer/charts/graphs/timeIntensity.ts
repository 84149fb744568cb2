/** The mean signal of each region over the phases of a dynamic or a subtraction. */
import type { ImageRecord } from '../../../base/records/images.ts';
import type { Region } from '../../../base/records/measurements.ts';
import type { SeriesRecord } from '../../../base/records/series.ts';
import { beginsNative } from '../../../dicom/grouping/phases.ts';
import { subtractionRoiImage } from '../../../dicom/grouping/savedSubtractions.ts';
import { isCt } from '../../../dicom/header/imageTypes.ts';
import { T } from '../../../i18n/language.ts';
import { el } from '../../../kit/dom.ts';
import { fmtVal } from '../../../kit/wording/numbers.ts';
import { withPinned } from '../../display/pixels/pixelCache.ts';
import type { Viewport } from '../../display/viewport.ts';
import { measureList, measureNum } from '../../measurements/lists/viewportLists.ts';
import { regionStats } from '../../measurements/shapes/regions/regionStats.ts';
import { isClosed } from '../../measurements/shapes/tools.ts';
import { type ChartResult, type ChartSpec, ROI_COLORS, type TimeIntensityCurve } from '../records.ts';
import { chart } from '../state.ts';
import { type BodyRegion, bodyRegionOf, classify, type Verdict } from './enhancement.ts';
import { slicesForRoi, timesOf } from './phaseSamples.ts';

/**
 * The seconds pass through `Number` to lose trailing zeros: 12.5 becomes "12.500", then "12.5".
 * Milliseconds are rounded to whole ones.
 */
const timeValue = (seconds: number) =>
  String(chart.axisUnit === 'ms' ? Math.round(seconds * 1000) : Number(seconds.toFixed(3)));
/**
 * The unit 'phase' also reads as seconds here, so a time in the text keeps a real unit while the
 * axis counts phases.
 */
const unitLabel = () => (chart.axisUnit === 'ms' ? T('мс') : T('с'));
const formatTime = (seconds: number) => `${timeValue(seconds)} ${unitLabel()}`;

/**
 * `ys` holds one mean for each phase, in phase order, with NaN where nothing could be measured.
 * Its indexes therefore match those of `phases` and `xs`.
 */
interface Curve {
  region: Region;
  name: string;
  color: string;
  ys: number[];
}

/**
 * Refuses what cannot be charted, then finds an image for each region in each phase, measures the
 * means while those images are pinned, and builds the curve, its plot and the text from the same
 * numbers.
 */
export async function timeIntensity(viewport: Viewport, image: ImageRecord): Promise<ChartResult> {
  // The viewport must already hold a series; callers have to see to that.
  const series = viewport.series!;
  const { phases, subtraction } = series;
  // A subtraction without a phase list counts as zero phases, so it gets this message and not the
  // one about a dynamic series.
  if (subtraction && (phases?.length ?? 0) < 2) return { info: 'Для кривой откройте субтракцию с несколькими фазами.' };
  if (!phases) return { info: 'Нужна динамическая серия (DCE). Выберите любую её фазу.' };
  // Regions are looked up by slice number in the phases' own images, which fits only the original
  // plane and single slices.
  if (viewport.orientation !== 'native' || viewport.slab.mode !== 'none')
    return { info: 'Кривая строится только в исходной плоскости и тонким срезом: вернитесь в 2D, без толстого среза.' };
  // A region without `dcePhase` belongs to the first phase. The result is undefined when that
  // phase or slice does not exist; the filter below drops such regions, which is what makes
  // `drawnOn(region)!` hold.
  const drawnOn = ({ dcePhase = 0, slice }: Region) => phases[dcePhase]?.images[slice];
  const regions = measureList(viewport)
    .filter((one) => isClosed(one))
    .filter((one) => !one.obl && !one.findingHidden && drawnOn(one));
  if (!regions.length) return { needs: 'region', info: 'Нарисуйте ROI на нужном участке (можно несколько).' };

  // `samples[i][k]` is the image for region i in phase k, or null where there is none. The pointer
  // later uses the same table to find the slice to show.
  const samples = regions.map((region) =>
    subtraction
      ? phases.map((phase) => subtractionRoiImage(phase, region))
      : slicesForRoi(phases, drawnOn(region)!, region.slice),
  );
  // Regions on one slice can share images, so the set removes repeats, and nulls are left out as
  // they have no pixels to pin. A sample that gives no mean becomes NaN and so a gap in its curve,
  // not a zero. Colours start again from the first when there are more regions than colours.
  const curves = await withPinned([...new Set(samples.flat().filter((one) => one !== null))], () =>
    regions.map((region, i) => ({
      region,
      name: `ROI ${measureNum(viewport, region) || i + 1}`,
      color: ROI_COLORS[i % ROI_COLORS.length]!,
      ys: samples[i]!.map((sample) => regionStats(sample, region)?.mean ?? Number.NaN),
    })),
  );
  const times = timesOf(phases);
  // The viewport marks this as the panel's own curve: the pointer allows zooming the axis only
  // when it is set.
  const tic = { ...curveState(series, curves, times), samples, viewport };
  return {
    spec: tic.spec,
    tic,
    cursor: series.phaseIndex ?? phases.indexOf(series),
    info: describe(series, curves, times, bodyRegionOf(image, series.desc)),
  };
}

function curveState(
  { phases = [], subtraction }: SeriesRecord,
  curves: Curve[],
  times: number[] | null,
): TimeIntensityCurve {
  // Phases count from 1 on the axis, while the indexes into `ys` count from 0.
  const numbers = phases.map((_, k) => k + 1);
  // Needs at least one phase with at least one image.
  const ofCt = isCt(phases[0]!.images[0]!);
  const since =
    subtraction || isTimedFromContrast(phases) ? 'время от первой фазы с контрастом' : 'время от первой фазы';
  // Without known times the axis falls back to phase numbers, even if seconds or milliseconds are
  // chosen.
  const overTime = times !== null && chart.axisUnit !== 'phase';
  const xs = overTime ? times : numbers;
  // The region serves as the key by which a curve is highlighted. The zoom is looked up by the
  // `phases` array itself, the same key under which the pointer stores it, so it outlasts a
  // rebuilt spec as long as that array is the same object.
  const spec: ChartSpec = {
    lines: curves.map(({ region, color, ys }) => ({ key: region, color, pts: ys.map((y, k) => [xs[k]!, y] as const) })),
    range: chart.ranges.get(phases),
    yLabel: subtraction ? 'сигнал субтракции, усл. ед.' : ofCt ? 'плотность, HU' : 'интенсивность сигнала, усл. ед.',
    ...(overTime ? { xTick: timeValue, xLabel: `${T(since)}, ${unitLabel()}` } : { xInt: true, xLabel: 'номер фазы' }),
  };
  // Used for subtractions only; other curves leave `fmt` undefined. A phase without a value reads
  // as a dash.
  const signalText = (curve: number, phase: number) => {
    const y = curves[curve]!.ys[phase]!;
    return Number.isFinite(y) ? fmtVal(y) : '—';
  };
  // `times` is filled with phase numbers when the real ones are unknown, so `timed` must be
  // checked before they are read as seconds.
  return {
    xs,
    times: times ?? numbers,
    timed: times !== null,
    rois: curves,
    keys: curves.map(({ region }) => region),
    names: curves.map(({ name }) => name),
    phases,
    subtraction,
    fmt: subtraction ? signalText : undefined,
    formatTime,
    spec,
  };
}

function row({ region, name, color }: Curve, sign: string, { type, findings }: Verdict): HTMLElement {
  const dot = el('span', { className: 'chart-dot' });
  dot.style.background = color;
  // Slices are stored from 0 and shown from 1, so slice 4 reads as 5. The sign appears only when
  // findings follow it.
  const head = `${name} · ${T('Срез')} ${region.slice + 1}${findings.length ? sign : ''}`;
  const typed = type ? [el('b', {}, type), ' · '] : [];
  return el('p', { className: 'chart-row' }, dot, head, ...typed, findings.join(' · '));
}

/** Without a native phase nobody knows which phase was the first with contrast. */
const isTimedFromContrast = (phases: readonly SeriesRecord[]) => beginsNative(phases.map(({ images }) => images[0]));

/**
 * CT replaces the note on 0% with one on HU differences, because its change is counted in HU from
 * phase 1. The notes for breast and prostate are added whatever the timing.
 */
function notesFor(timed: boolean, region: BodyRegion, ofCt: boolean, fromContrast: boolean): string[] {
  const since = fromContrast
    ? T('Время отсчитывается от первой фазы с контрастом.')
    : T('Время отсчитывается от первой фазы.');
  const zero = fromContrast
    ? T('За 0% принята фаза 1 (считается нативной — проверьте по протоколу). Значения — среднее по всему ROI.')
    : T('За 0% принята фаза 1. Значения — среднее по всему ROI.');
  return [
    ofCt ? T('Разница в HU считается от фазы 1. Значения — среднее по всему ROI.') : zero,
    timed ? since : T('В файлах нет времени фаз: по оси — номер фазы.'),
    ...(region === 'breast' ? [T('Типы кривых — по Dorvel / ACR BI-RADS.')] : []),
    ...(region === 'prostate'
      ? [T('PI-RADS v2.1: DCE оценивается только как «+» или «−», типы кривых не применяются.')]
      : []),
  ];
}

function describe(
  { subtraction, images, phases = [] }: SeriesRecord,
  curves: Curve[],
  times: number[] | null,
  region: BodyRegion,
): Node[] {
  const ofCt = isCt(images[0]!);
  // Subtraction curves are not classified; their row only reports phases without data. For a
  // dynamic, `times` stays null when unknown, so that `classify` is not handed phase numbers as
  // seconds.
  const rows = curves.map((curve) =>
    subtraction
      ? row(curve, ' · ', { findings: curve.ys.every(Number.isFinite) ? [] : [T('Есть фазы без данных')] })
      : row(curve, ': ', classify({ signal: curve.ys, times, region, isCt: ofCt, formatTime })),
  );
  const notes = [
    T('Зажмите кнопку мыши на графике и ведите вдоль него: в окне сменяются фазы на этом же срезе.'),
    ...(subtraction
      ? [T('График показывает средний сигнал субтракции по фазам. Процент усиления доступен на исходной динамике.')]
      : notesFor(times !== null, region, ofCt, isTimedFromContrast(phases))),
  ];
  return [...rows, el('p', { className: 'note' }, notes.join(' '))];
}
