/** Maps that a program computes in the window: series and images like any others, but without files. */
import type { ImageRecord } from '../../base/records/images.ts';
import type { SeriesRecord } from '../../base/records/series.ts';

type Values = Float32Array | Int16Array;

export interface DerivedMapImage<P extends Values = Float32Array> extends ImageRecord {
  /** In the map's units; NaN where there is no value. They stay for the life of the series. */
  pixels: P;
  windowCenter: number;
  windowWidth: number;
}

export interface DerivedMapSeries extends SeriesRecord {
  images: DerivedMapImage[];
  derived: true;
}

export type MapImageFields<P extends Values = Float32Array> = Partial<Omit<ImageRecord, 'pixels'>> &
  Pick<DerivedMapImage<P>, 'pixels' | 'min' | 'max' | 'windowCenter' | 'windowWidth' | 'seriesDesc'>;

/** What belongs to the source's own pixels and their file. */
const WITHOUT_FILE = {
  filePath: '',
  siblings: undefined,
  loading: undefined,
  error: undefined,
  rgb: undefined,
  rawPixels: undefined,
  shared: undefined,
  motion: undefined,
  overlays: undefined,
  padding: undefined,
  paddingLimit: undefined,
  validMask: undefined,
  quantKind: '',
  quantMap: undefined,
  axialCopyDigest: '',
} satisfies Partial<ImageRecord>;

/** A slice with the identity and the geometry of the image that it was computed from. */
export function mapImage<P extends Values>(source: ImageRecord, fields: MapImageFields<P>): DerivedMapImage<P> {
  return {
    ...source,
    ...WITHOUT_FILE,
    srcFile: source.filePath || source.srcFile,
    supported: true,
    windowFromFile: true,
    photometric: 'MONOCHROME2',
    ...fields,
  };
}

/** `suffix`, such as "#adc", follows the source's uid. `fields` bring the marker of the map's kind. */
export function mapSeries(
  source: SeriesRecord,
  suffix: string,
  fields: Partial<SeriesRecord> & Pick<DerivedMapSeries, 'desc' | 'images'>,
): DerivedMapSeries {
  return { uid: source.uid + suffix, number: source.number, modality: source.modality, ...fields, derived: true };
}
