/** The lung analysis of a series in the viewer: its progress, its card and its highlight. */
import type { ImageRecord } from '../../base/records/images.ts';
import type { SeriesRecord } from '../../base/records/series.ts';
import { Progress } from '../../kit/progress/progress.ts';
import { showHint, showStatus } from '../../kit/status/status.ts';
import { fixed } from '../../kit/wording/numbers.ts';
import { ensurePixels } from '../../viewer/display/pixels/pixelCache.ts';
import { drawAll } from '../../viewer/display/redraw.ts';
import { type CardContent, card, isSeriesShown, isStudyShown } from './card.ts';
import { type LungResult, setLungResult } from './highlight.ts';
import { type LungGaps, lungGaps } from './lungGaps.ts';
import { buildLungMask, type LungMask, type MaskWork } from './lungMask.ts';
import { lungNumbers } from './lungNumbers.ts';
import { placesOf, readableImages } from './sources.ts';

/**
 * Id and label of the progress task. `lungMask` advances the task that `lungs` tracks, so both
 * must use the same pair.
 */
const TASK = ['lungs', 'Поиск лёгких'] as const;
/** Thicker slices average the lowest densities away. */
const THIN_MM = 1.5;
/**
 * The limits are written out here and in the card's texts; a change of `EMPH_HU` does not reach
 * them.
 */
const METHOD =
  'Расчёт по плотности: воздух внутри тела ниже −500 HU, вместе с трахеей и крупными бронхами (воздух в них тоже ниже −950 HU и входит в долю). Значения зависят от глубины вдоха, контраста и фильтра реконструкции.';

/**
 * `read` and `reached` cannot be passed in, because `lungMask` ties them to the pixel cache and
 * the progress task.
 */
interface MaskOptions extends Partial<Pick<MaskWork, 'progress' | 'cancelled'>> {
  slices?: readonly ImageRecord[];
}

/** To be called within the progress task "lungs", which it advances. */
export function lungMask(series: SeriesRecord, options: MaskOptions = {}): Promise<LungMask | null> {
  // By default one readable image for each place is used, messages go to the status line and
  // nothing cancels the work.
  const { slices = readableImages(series), progress = showStatus, cancelled = () => false } = options;
  const reached = (z: number, n: number) => Progress.set(...TASK, z, n, `срез ${z + 1} из ${n}`);
  return buildLungMask(slices, { read: ensurePixels, reached, progress, cancelled });
}

function lungCard({ volL, laa, mean, p15, thick, series, n, skipped }: LungResult, gaps: LungGaps): CardContent {
  const missing = placesOf(series) - n + skipped + gaps.missing;
  // A doubt whose condition fails is `false` and is filtered out below. Slices of exactly 1.5 mm
  // raise none.
  const doubts = [
    gaps.cut && 'Лёгкие сняты не целиком: объём занижен.',
    missing > 0 && `Не удалось учесть срезов: ${missing}. Объём может быть занижен.`,
    thick > THIN_MM &&
      `Срезы ${fixed(thick, 1)} мм: на толстых срезах доля ниже −950 HU занижается, её считают на срезах до 1,5 мм.`,
  ];
  // The percentile is a histogram bin plus a whole offset, so unlike the mean it needs no
  // rounding.
  return {
    title: 'Лёгкие',
    copyTitle: 'Лёгкие (справочный расчёт)',
    rows: [
      ['Объём лёгких', `${fixed(volL, 2)} л`],
      ['Доля ниже −950 HU', `${fixed(laa, 1)} %`],
      ['Средняя плотность', `${Math.round(mean)} HU`],
      ['15-й перцентиль', `${p15} HU`],
    ],
    doubts: doubts.filter((doubt) => doubt !== false),
    notes: [METHOD],
    highlight: true,
  };
}

/** Undefined when the doctor has gone on to another study meanwhile, whose numbers these are not. */
async function lungsNow(series: SeriesRecord): Promise<LungResult | null | undefined> {
  // Asks for the study, not the series: going to another series of the same study lets the work
  // finish.
  const cancelled = () => !isStudyShown(series);
  const mask = await lungMask(series, { cancelled });
  const numbers = mask && (await lungNumbers(mask));
  const gaps = mask && (await lungGaps(mask));
  // Asked again because numbers and gaps pause between slices without looking at `cancelled`. It
  // must come before the test for null: a cancelled mask is null too, but has to clear the task
  // and the status line.
  if (cancelled()) {
    Progress.drop(TASK[0]);
    showStatus('');
    return;
  }
  // The status line already holds the reason, so nothing is shown here, and the earlier result and
  // its highlight stay.
  if (!mask || !numbers || !gaps) return null;
  // `setLungResult` keeps this very object, and `showHighlight` later switches its `show`. When
  // the header gives no slice thickness, or zero, the step between slices stands in.
  const result = { ...mask, ...numbers, series, show: true, thick: mask.images[0]!.sliceThickness || mask.step };
  setLungResult(result);
  showHint(
    gaps.cut
      ? `Лёгкие сняты не целиком: объём снятой части ${fixed(result.volL, 2)} л (справочный расчёт)`
      : `Лёгкие: объём ${fixed(result.volL, 2)} л, ниже −950 HU ${fixed(result.laa, 1)} % (справочный расчёт)`,
    () => isSeriesShown(series),
  );
  card(lungCard(result, gaps), series);
  // Storing the result only empties the tiles; the highlight appears with this redraw.
  drawAll();
  return result;
}

/** Without a result, the status line tells why and the result before stays. */
export async function lungs(series: SeriesRecord): Promise<LungResult | null> {
  // A cancelled run gives undefined, which callers get as null, just like a failed one.
  return (await Progress.track(...TASK, lungsNow(series))) ?? null;
}
