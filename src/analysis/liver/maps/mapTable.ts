/** The maps of a calculation: how they are named, shown and stored. */
import { clamp } from '../../../base/numbers.ts';
import { type DerivedSeriesRecord, derivedSlice } from '../../../base/records/derived.ts';
import type { ImageRecord, QuantKind } from '../../../base/records/images.ts';
import type { SeriesRecord } from '../../../base/records/series.ts';
import { T } from '../../../i18n/language.ts';
import { type DerivedMapImage, mapImage } from '../../derivedMaps/records.ts';

declare module '../../../base/records/images.ts' {
  interface ImageRecord {
    /** The echoes that a slice of a Dixon map was computed from; of a pair, the in-phase one first. */
    dixonEchoes?: ImageRecord[];
  }
}

declare module '../../../base/records/series.ts' {
  interface SeriesRecord {
    /** Kind of a Dixon map. */
    dixon?: MapKey;
    /** The Dixon maps of this source were sent to be saved. */
    dixonSaved?: boolean;
  }
}

interface MapDefinition {
  /** The reader tells a saved map's quantity by the first words. */
  desc: string;
  latin: string;
  kind: string;
  /** Absent for water and fat, whose window and scale follow their values. */
  quantity?: { unit: string; meaning: string; top: number; scale: number };
  clut?: 'rainbow';
}

const PERCENT = { unit: '%', meaning: 'percent', top: 50, scale: 10 };

/** In the order of their series numbers. */
export const MAPS = {
  water: { desc: 'Вода (Quillora Dixon Q)', latin: 'Water', kind: 'WATER' },
  fat: { desc: 'Жир (Quillora Dixon Q)', latin: 'Fat', kind: 'FAT' },
  pdff: { desc: 'PDFF (Quillora Dixon Q)', latin: 'PDFF', kind: 'FF', quantity: PERCENT, clut: 'rainbow' },
  r2: {
    desc: 'R2* (Quillora Dixon Q)',
    latin: 'R2*',
    kind: 'R2STAR',
    quantity: { unit: 'Hz', meaning: 'hertz', top: 200, scale: 1 },
    clut: 'rainbow',
  },
  t2: {
    desc: 'T2* (Quillora Dixon Q)',
    latin: 'T2*',
    kind: 'T2STAR',
    quantity: { unit: 'ms', meaning: 'millisecond', top: 80, scale: 10 },
  },
  sff: {
    desc: 'Доля жира, два эхо (Quillora Dixon Q)',
    latin: 'Signal FF dual echo',
    kind: 'SFF',
    quantity: PERCENT,
    clut: 'rainbow',
  },
} satisfies Record<string, MapDefinition>;
export type MapKey = keyof typeof MAPS;

export const mapOf = (source: SeriesRecord, key: MapKey): SeriesRecord | undefined =>
  source.dixonMaps?.find(({ dixon }) => dixon === key);

/** The fat fraction; a fat-suppressed series has R2* in its place. */
export const mainMap = (source: SeriesRecord): SeriesRecord | undefined =>
  mapOf(source, 'sff') ?? mapOf(source, 'pdff') ?? mapOf(source, 'r2');

/** The value that 99.5 % of the numbers stay below: a top that a few bright pixels don't move. */
export function brightLevel(values: Int16Array | Float32Array): number | undefined {
  const sorted = values.toSorted();
  // NaN is sorted last.
  const count = sorted.findLastIndex((value) => !Number.isNaN(value)) + 1;
  return count ? sorted[Math.floor(0.995 * count)] : undefined;
}

export function dixonImage(key: MapKey, pixels: Float32Array, echoes: ImageRecord[]): DerivedMapImage {
  const { desc, quantity, clut }: MapDefinition = MAPS[key];
  const top = quantity?.top ?? (brightLevel(pixels) || 1);
  return mapImage(echoes[0]!, {
    pixels,
    seriesDesc: T(desc),
    imageType: 'DERIVED\\SECONDARY',
    min: 0,
    max: top,
    windowCenter: top / 2,
    windowWidth: top,
    dixon: key,
    dixonEchoes: echoes,
    clut,
    quantKind: quantity ? (key as QuantKind) : '',
    quantMap: quantity && { slope: 1, intercept: 0, first: -Infinity, last: Infinity },
    echoTime: undefined,
  });
}

/** The map as 16-bit slices for its files. */
export function storedMap(map: SeriesRecord): DerivedSeriesRecord {
  const key = map.dixon!;
  const { desc, latin, kind, quantity }: MapDefinition = MAPS[key];
  const top = Math.max(1, ...map.images.map(({ max }) => max));
  const scale = quantity?.scale ?? Math.min(1, 32_000 / top);
  // Noise makes a two-echo fraction negative.
  const lowest = key === 'sff' ? -32_767 : 0;
  const padding = lowest - 1;
  function stored(values: ArrayLike<number>): Int16Array {
    const result = new Int16Array(values.length);
    for (let i = 0; i < result.length; i++)
      result[i] = values[i]! >= lowest / scale ? clamp(Math.round(values[i]! * scale), lowest, 32_767) : padding;
    return result;
  }
  const label = latin.split(' ')[0]!;
  return {
    kind,
    desc,
    descLatin: `${latin} (Quillora Dixon Q)`,
    number: map.number * 100 + 71 + Object.keys(MAPS).indexOf(key),
    wc: Math.round(top / 2),
    ww: Math.round(top),
    units: quantity?.unit ?? '',
    slope: 1 / scale,
    padding,
    rwvm: quantity && { code: quantity.unit, meaning: quantity.meaning, label, first: lowest, last: 32_767 },
    slices: map.images.flatMap((image) =>
      image.srcFile ? derivedSlice({ ...image, filePath: image.srcFile }, stored(image.pixels!)) : [],
    ),
  };
}
