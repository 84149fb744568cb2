/** Maps of a physical quantity. Their units come from the file's own mapping, never from a series' name. */
import type { DataSet } from 'dicom-parser';
import type { ImageRecord, QuantKind, QuantMapping } from '../../base/records/images.ts';
import { DOUBLE_PIXELS, FLOAT_PIXELS } from '../file/dataSet.ts';
import { binary, items, text } from '../file/fields.ts';
import { isGe } from './privateFields.ts';

type Described = Pick<
  ImageRecord,
  'sopClass' | 'modality' | 'manufacturer' | 'protocolName' | 'seriesDesc' | 'imageType'
>;

const MR_IMAGE = '1.2.840.10008.5.1.4.1.1.4';
const PARAMETRIC_MAP = '1.2.840.10008.5.1.4.1.1.30';

/** Philips stores water, fat, fat fraction and T2* under one series; the image type tells them apart. */
const PHILIPS_COMPONENTS: Record<string, 'W' | 'F' | 'FF' | 'T2*'> = {
  'DERIVED\\PRIMARY\\W\\W\\DERIVED': 'W',
  'DERIVED\\PRIMARY\\F\\F\\DERIVED': 'F',
  'DERIVED\\PRIMARY\\FF\\FF\\DERIVED': 'FF',
  'ORIGINAL\\PRIMARY\\T2_STAR_UNSPECIF\\T2_STAR\\UNSPECIFIED': 'T2*',
};

/** The name must end there, or go on with the unit. */
const NAMES: [name: RegExp, kind: QuantKind][] = [
  [/^(PDFF|Proton Density Fat Fraction)(\s*[(:]|$)/i, 'pdff'],
  // The second is this program's own two-echo map.
  [/^(Signal FF dual echo|Доля жира, два эхо)(\s*[(:]|$)/i, 'sff'],
  [/^R2\*(\s*[(:]|$)/i, 'r2'],
  [/^T2\*(\s*[(:]|$)/i, 't2'],
];
const GE_FAT_FRACTION = /^FatFrac:\s+((Axial|Coronal|Sagittal)\s+)?IDEAL IQ$/i;

/** What a stored unit is worth in the kind's own unit: percent, 1/s or ms. */
const UNITS: Record<Exclude<QuantKind, ''>, Record<string, number>> = {
  ff: { '%': 1 },
  pdff: { '%': 1, '1': 100 },
  sff: { '%': 1, '1': 100 },
  r2: { Hz: 1, '/s': 1, '1/s': 1, 's-1': 1 },
  t2: { ms: 1, s: 1000 },
};

export function philipsQuantComponent(image: Described): 'W' | 'F' | 'FF' | 'T2*' | '' {
  const quant = /^mDIXON[-_ ]Quant([-_ ]|$)/i;
  const philips = image.sopClass === MR_IMAGE && /^Philips\b/i.test(image.manufacturer);
  if (!philips || !(quant.test(image.protocolName) || quant.test(image.seriesDesc))) return '';
  return PHILIPS_COMPONENTS[image.imageType] ?? '';
}

export function quantitativeKind(image: Described): QuantKind {
  const derived = image.imageType.startsWith('DERIVED\\') || image.sopClass === PARAMETRIC_MAP;
  if (image.modality !== 'MR' || !derived) return '';
  const component = philipsQuantComponent(image);
  if (component) return component === 'FF' ? 'ff' : '';
  const name = image.seriesDesc.trim();
  if (isGe(image.manufacturer) && GE_FAT_FRACTION.test(name)) return 'pdff';
  return NAMES.find(([known]) => known.test(name))?.[1] ?? '';
}

/** `mappings` are the items of the Real World Value Mapping Sequence; `file` tells how the pixels are stored. */
export function quantitativeMapping(mappings: DataSet[], kind: QuantKind, file: DataSet): QuantMapping | undefined {
  const [mapping] = mappings;
  if (!kind || !mapping || mappings.length !== 1) return undefined;
  const [unit] = items(mapping, 'x004008ea');
  // A table in place of a line isn't used.
  if (!unit || text(unit, 'x00080102') !== 'UCUM' || mapping.elements.x00409212) return undefined;
  const units = UNITS[kind];
  const code = text(unit, 'x00080100');
  const factor = Object.hasOwn(units, code) ? units[code]! : Number.NaN;
  const signed =
    FLOAT_PIXELS in file.elements || DOUBLE_PIXELS in file.elements || binary(file, 'x00280103', 'US') === 1;
  const end = (whole: string, float: string) =>
    (mapping.elements[whole] ? binary(mapping, whole, signed ? 'SS' : 'US') : binary(mapping, float, 'FD')) ??
    Number.NaN;
  const found: QuantMapping = {
    slope: (binary(mapping, 'x00409225', 'FD') ?? Number.NaN) * factor,
    intercept: (binary(mapping, 'x00409224', 'FD') ?? Number.NaN) * factor,
    first: end('x00409216', 'x00409214'),
    last: end('x00409211', 'x00409213'),
  };
  const sound = Object.values(found).every(Number.isFinite) && found.slope !== 0 && found.first <= found.last;
  return sound ? found : undefined;
}
