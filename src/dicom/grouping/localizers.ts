/** Pictures for planning the other series. They are shown as one series, however many planes they hold. */
import { normalOf } from '../../base/geometry/imagePlane.ts';
import { dominant } from '../../base/geometry/planes.ts';
import type { LocalizerPart, SeriesRecord } from '../../base/records/series.ts';
import { legacySeriesOrder } from './legacyOrder.ts';
import { isLocalizer, wasLocalizer } from './localizerNames.ts';
import { byInstance } from './order.ts';
import { planRanges, rangesFrom } from './planes.ts';
import { unlabelledScout } from './unlabelledScout.ts';

/** Images of a scout with seven slices in each plane. */
const SEVENS = 21;

/** The localizer that was met last, while more planes may join it. */
interface OpenGroup {
  planes: Set<number>;
  space: string;
}

/** Joins planes that were stored as series of their own, as long as each brings new planes of the same space. */
export function combineLocalizers(list: SeriesRecord[]): SeriesRecord[] {
  const output: SeriesRecord[] = [];
  let open: OpenGroup | undefined;
  // Some studies open with several scouts without a name.
  let leading = true;
  for (const series of list) {
    if (series.modality === 'MR' && isLocalizer(series)) {
      const own = { planes: localizerPlanes(series), space: commonSpace(series) };
      if (open && belongsTo(open, own)) {
        output.push(combined(output.pop()!, series));
        for (const plane of own.planes) open.planes.add(plane);
      } else {
        output.push(wasLocalizer(series) ? series : withParts(series));
        open = own.planes.size > 0 ? own : undefined;
      }
      continue;
    }
    open = undefined;
    const mayBeScout = output.length === 0 || (leading && series.images.length === SEVENS);
    if (mayBeScout && series.modality === 'MR' && unlabelledScout(series)) output.push(inferredScout(series));
    else {
      leading = false;
      output.push(series);
    }
  }
  return output;
}

function belongsTo(open: OpenGroup, { planes, space }: OpenGroup): boolean {
  return (
    space !== '' && space === open.space && planes.size > 0 && ![...planes].some((plane) => open.planes.has(plane))
  );
}

function localizerPlanes({ images }: SeriesRecord): Set<number> {
  return new Set(
    images.flatMap((image) => {
      const normal = normalOf(image);
      return normal ? dominant(normal) : [];
    }),
  );
}

/** Empty when the images have none in common. */
function commonSpace({ images }: SeriesRecord): string {
  const { frameOfReference } = images[0]!;
  return images.every((image) => image.frameOfReference === frameOfReference) ? frameOfReference : '';
}

function combined(group: SeriesRecord, series: SeriesRecord): SeriesRecord {
  const { images, localizerParts, ...rest } = group.localizerParts ? group : withParts(group);
  const [part] = withParts(series).localizerParts!;
  return {
    ...rest,
    desc: 'Локалайзер',
    localizer: true,
    images: [...images, ...series.images.toSorted(byInstance)],
    localizerParts: [...localizerParts!, { ...part!, start: images.length }],
  };
}

/** Remembers under which keys earlier versions kept the series' images. */
function withParts(series: SeriesRecord): SeriesRecord {
  const images = series.images.toSorted(byInstance);
  const order: LocalizerPart['order'] = wasLocalizer(series) ? new Map() : legacySeriesOrder(series, images);
  return { ...series, images, localizerParts: [{ uid: series.uid, start: 0, order }] };
}

function inferredScout(series: SeriesRecord): SeriesRecord {
  const scout = { ...withParts(series), localizer: true } as const;
  const ranges = planRanges(scout.images);
  const bySevens = ranges.length === 3 && ranges.every(({ start, end }) => end - start === SEVENS / 3);
  return bySevens ? { ...scout, planRanges: ranges } : scout;
}

/** The whole localizer as one series; nothing for any other series. */
export function localizer(series: SeriesRecord): SeriesRecord | undefined {
  if (!series.localizer && !isLocalizer(series)) return undefined;
  const { localizerParts, images } = series;
  const starts = localizerParts?.map(({ start }) => start);
  return {
    ...series,
    uid: `${series.uid}#loc`,
    localizer: true,
    planRanges: series.planRanges ?? (starts && rangesFrom(starts, images.length)),
  };
}
