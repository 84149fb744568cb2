/** Decides what the charts panel says about a series: numbers, or in words why there are none. */
import type { ImageRecord } from '../../../base/records/images.ts';
import type { Region } from '../../../base/records/measurements.ts';
import type { SeriesRecord } from '../../../base/records/series.ts';
import { T } from '../../../i18n/language.ts';
import type { ChartResult } from '../../../viewer/charts/records.ts';
import { withPinned } from '../../../viewer/display/pixels/pixelCache.ts';
import type { Viewport } from '../../../viewer/display/viewport.ts';
import { regionStats } from '../../../viewer/measurements/shapes/regions/regionStats.ts';
import { sameAcquisition, sameScale, sliceOnGrid, teOf } from '../series/imageChecks.ts';
import { onlyComparable } from '../series/pairs.ts';
import { regions } from '../series/regions.ts';
import { byEchoTime, type Echo, echoSource, mapSiblings, mapSource } from '../series/sources.ts';
import { echoMode, echoPanel } from './echoPanel.ts';
import { type Card, cardPanel, emptyCards, LABELS, message, RAW_PAIR, refusal, withMapsButton } from './parts.ts';
import { totalPanel } from './totalPanel.ts';

const SCANNER_MODE = 'Карты томографа';

/** The shown map, and each other quantity of its acquisition that exactly one map gives. */
function mapsAt(series: SeriesRecord, image: ImageRecord): ImageRecord[] {
  // Siblings without a slice on the same grid drop out here, as do maps of another acquisition and
  // those of the quantity already shown.
  const others = mapSiblings(series)
    .flatMap((map) => sliceOnGrid(map, image) ?? [])
    .filter(
      ({ acquisitionUid, quantKind }) => acquisitionUid === image.acquisitionUid && quantKind !== image.quantKind,
    );
  // Where two maps give the same quantity, neither is used, since nothing here tells which one is
  // right. With two R2* maps and one T2* map, only the T2* map stays.
  const single = others.filter((map) => others.every((other) => other === map || other.quantKind !== map.quantKind));
  return [image, ...single];
}

function measureMap({ region, values, notes }: Card, map: ImageRecord): void {
  if (!map.quantKind) return;
  const label = LABELS[map.quantKind];
  const stats = regionStats(map, region);
  // A map without a known scale gives no number even if the region has a mean, because its unit
  // would be a guess.
  if (!map.quantMap) notes.push(`${T(label.name)}: шкала карты не указана.`);
  else if (stats) values.push({ ...label, value: stats.mean });
  else notes.push(`${T(label.name)}: в области нет измеряемых пикселей.`);
}

async function scannerPanel(series: SeriesRecord, image: ImageRecord, cards: Card[]): Promise<ChartResult> {
  // The shown image itself may lack a quantity, so the list can end up empty.
  const maps = mapsAt(series, image).filter(({ quantKind }) => quantKind);
  if (!maps.length) return refusal('На этом срезе нет совместимой карты.');
  // Statistics need the pixels, so the maps stay pinned while every card is measured. The cards
  // are filled in place and must be complete before `cardPanel` reads them.
  await withPinned(maps, () => {
    for (const card of cards) for (const map of maps) measureMap(card, map);
  });
  return cardPanel(series, SCANNER_MODE, cards, ['Средние значения в выделенных областях. Единицы получены из карты.']);
}

/**
 * Returns the first obstacle in words, or undefined if the echoes can be measured together.
 * `images` has lost the echoes without this slice, which is why its length is compared first.
 */
function whyNotComparable(series: SeriesRecord, echoes: Echo[], images: ImageRecord[]): string | undefined {
  if (images.length < echoes.length) return 'Срезы разных эхо не совпадают. Выберите другой срез.';
  const times = images.map(teOf);
  // A time of NaN fails the first test. The set finds repeats: 2.3, 4.6 and 4.6 leave two distinct
  // times for three images.
  if (!times.every((te) => te > 0) || new Set(times).size < times.length)
    return 'Время эхо не указано или повторяется.';
  // Series that were merely grouped count only if the group is marked as linked, and the images
  // must still agree with each other.
  if ((series.echoGroup && !series.linkedEchoes) || !sameAcquisition(images))
    return 'Не удалось подтвердить совместимость эхо для измерения. Разный TE ожидаем, для расчёта должны совпадать остальные параметры сбора.';
  // An offset distorts every ratio of signals: 400 and 300 give 100 / 800 = 12.5%, but with 100
  // added to both it is 100 / 1000 = 10%.
  if (images.some(({ intercept }) => intercept !== 0))
    return 'В серии задан сдвиг шкалы сигнала. Автоматическое измерение недоступно.';
  return sameScale(images) ? undefined : 'У эхо разные шкалы сигнала. Числа в этой серии несопоставимы.';
}

function firstPrompt(series: SeriesRecord, mode: string): ChartResult {
  return withMapsButton(
    series,
    message(mode, 'quant-kind'),
    message('Удерживая левую кнопку мыши, выделите область на снимке. Результат появится автоматически.'),
    onlyComparable(series) && message(RAW_PAIR),
  );
}

/**
 * Each check assumes the ones before it. Undefined is returned only when the viewport has no
 * series; every other obstacle is explained in words.
 */
export async function graph(viewport: Viewport, image: ImageRecord): Promise<ChartResult | undefined> {
  const { series, orientation, slab, fusion } = viewport;
  if (!series) return undefined;
  // Reformatted views and slabs show computed pixels, not those of the stored slice that the
  // measurements are taken from.
  if (orientation !== 'native' || slab.mode !== 'none')
    return refusal('Откройте исходный тонкий срез, чтобы измерить область.');
  if (fusion) return refusal('Снимите наложение, чтобы измерить область.');
  const isMap = mapSource(series);
  // A map is not searched for echoes, so from here on a null `echoes` means a scanner's or a
  // calculated map.
  const echoes = isMap ? null : echoSource(series);
  if (!isMap && !echoes) return refusal('Откройте карту PDFF, R2* или T2* либо серию с несколькими эхо.');
  // This comes before the look at the drawn regions, because the total counts regions on all
  // slices and has its own panel when there are none.
  if (series.dixonSource) return totalPanel(viewport, series.dixonSource);
  const drawn: Region[] = regions(viewport);
  if (!drawn.length) return firstPrompt(series, echoes ? echoMode(echoes.length) : SCANNER_MODE);
  const cards = emptyCards(viewport, drawn);
  if (!echoes) return scannerPanel(series, image, cards);
  const images = byEchoTime(echoes.flatMap((echo) => sliceOnGrid(echo, image) ?? []));
  const reason = whyNotComparable(series, echoes, images);
  // The reason is checked before pinning, so no pixels are requested for echoes that cannot be
  // compared.
  return reason ? refusal(reason) : withPinned(images, () => echoPanel(series, images, cards));
}
