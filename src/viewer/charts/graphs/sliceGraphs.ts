/** The graphs of one slice: the profile along a line and the histogram of a region. */
import type { ImageRecord } from '../../../base/records/images.ts';
import type { Measurement } from '../../../base/records/measurements.ts';
import { isCt } from '../../../dicom/header/imageTypes.ts';
import { T } from '../../../i18n/language.ts';
import { el } from '../../../kit/dom.ts';
import { fmtVal } from '../../../kit/wording/numbers.ts';
import { app } from '../../display/app.ts';
import { ADC_UNIT } from '../../display/valueText.ts';
import type { Viewport } from '../../display/viewport.ts';
import { measuresHere } from '../../measurements/lists/viewportLists.ts';
import { fmtLen, mmDist } from '../../measurements/shapes/millimetres.ts';
import { regionStats } from '../../measurements/shapes/regions/regionStats.ts';
import { isClosed } from '../../measurements/shapes/tools.ts';
import { type ChartResult, ROI_COLORS } from '../records.ts';
import { distributionOf, samplesAlong } from './sampling.ts';

/** The selected measurement if it fits and is on this slice, else the one drawn last. */
function pick(viewport: Viewport, fits: (measurement: Measurement) => boolean): Measurement | undefined {
  // Hidden findings are dropped before the choice, so a measurement that is selected but hidden
  // gives way to the last visible one that fits.
  const shown = measuresHere(viewport).filter((one) => fits(one) && !one.findingHidden);
  return shown.find((one) => one === app.selected) ?? shown.at(-1);
}

function valueLabel(image: ImageRecord): string {
  // The ADC test stands first, so an ADC image gets its own unit whatever the later tests would
  // say.
  if (image.isAdc) return `ADC, ${T(ADC_UNIT)}`;
  if (isCt(image)) return 'плотность, HU';
  // A CT image that `isCt` rejects gets the neutral word, since its numbers cannot be labelled as
  // HU.
  return image.modality === 'CT' ? 'значение' : 'интенсивность сигнала';
}

export function profile(viewport: Viewport, image: ImageRecord): ChartResult {
  // The empty array leaves both ends undefined when no line fits, so one check covers a missing
  // line and an unfinished one.
  const [a, b] = pick(viewport, ({ type }) => type === 'length')?.pts ?? [];
  if (!a || !b) return { needs: 'line', info: 'Проведите линию инструментом «Длина» (L) через структуру.' };
  const mm = mmDist(image, a, b);
  const samples = samplesAlong(image, a, b);
  // The share `t` becomes a distance: on a 40 mm line, t = 0.25 lands at 10 mm. Samples without a
  // finite value are dropped here, before the extremes are taken.
  const pts = samples.filter(([, value]) => Number.isFinite(value)).map(([t, value]) => [t * mm, value] as const);
  // Without this return, `Math.min` and `Math.max` of nothing would put infinities into the text.
  if (!pts.length) return { info: 'Линия лежит вне изображения.' };
  const values = pts.map(([, value]) => value);
  const parts = [
    T(`Длина ${fmtLen(image, mm)}`),
    T(`значения от ${fmtVal(Math.min(...values))} до ${fmtVal(Math.max(...values))}`),
  ];
  // Fewer points than samples means that some had no value. The length shown is still that of the
  // whole line.
  if (pts.length < samples.length) parts.push(T('часть линии вне изображения, она не показана'));
  return {
    spec: { lines: [{ color: ROI_COLORS[0], pts }], xLabel: 'расстояние, мм', yLabel: valueLabel(image) },
    info: [parts.join(' · ')],
  };
}

/**
 * Ends in a line break, so that the numbers start on their own line; other images get no heading
 * at all.
 */
function whatIsCounted(image: ImageRecord): (Node | string)[] {
  if (image.isAdc) return [`ADC, ${T(ADC_UNIT)} ${T('(фон не учитывается)')}`, el('br')];
  return isCt(image) ? ['Плотность, HU (вне поля сканирования не учитывается)', el('br')] : [];
}

export function histogram(viewport: Viewport, image: ImageRecord): ChartResult {
  const region = pick(viewport, isClosed);
  if (!region)
    return {
      needs: 'region',
      info: 'Нарисуйте эллипс, прямоугольник или полигон (выберите его инструментом «Выбор», если их несколько).',
    };
  // The bins and percentiles need the values themselves, which `stats.values!` reads below. The
  // curves over phases leave out this third argument, as they use the mean alone.
  const stats = regionStats(image, region, true);
  if (!stats)
    return {
      info: image.isAdc
        ? 'В области нет пикселей с ADC (фон и пиксели без расчёта не учитываются).'
        : 'В области нет пикселей.',
    };
  // What remains in `bins` is spread into the bars, where the plot reads the start, the bin width
  // and the counts.
  const { p10, median, p90, ...bins } = distributionOf(stats.values!);
  const numbers = [
    `n = ${stats.n}`,
    T(`среднее ${fmtVal(stats.mean)} ± ${fmtVal(stats.sd)}`),
    T(`медиана ${fmtVal(median)}`),
    `P10\u00a0${fmtVal(p10)}`,
    `P90\u00a0${fmtVal(p90)}`,
    T(`мин ${fmtVal(stats.min)}`),
    T(`макс ${fmtVal(stats.max)}`),
  ];
  const note = el('p', { className: 'note' }, 'P10, медиана, P90 — описательная статистика ROI, не клинический порог.');
  return {
    spec: {
      bars: { ...bins, color: 'hsla(150, 28%, 52%, 0.7)' },
      vlines: [
        { x: p10, label: 'P10' },
        { x: median, label: 'медиана' },
        { x: p90, label: 'P90' },
      ],
      xLabel: valueLabel(image),
      yLabel: 'число пикселей',
    },
    info: [...whatIsCounted(image), numbers.join(' · '), note],
  };
}
