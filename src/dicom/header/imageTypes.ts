/** Whether the scanner took an image, or a program computed it from others. */
import type { DataSet } from 'dicom-parser';
import type { ImageRecord } from '../../base/records/images.ts';
import { items, text } from '../file/fields.ts';
import { LOSSLESS } from '../file/syntaxes.ts';

/** As the scanner took it, not computed from other images. */
export function isOriginal({ imageType }: Pick<ImageRecord, 'imageType'>): boolean {
  return /^ORIGINAL\\PRIMARY(\\|$)/.test(imageType);
}

/** A picture of a screen or of paper, whatever modality it names. Its values measure nothing. */
export const isSecondaryCapture = (sopClass: string): boolean =>
  /^1\.2\.840\.10008\.5\.1\.4\.1\.1\.7(\.\d)?$/.test(sopClass);

/** Marks where structures lie in other images; it has pixels, but nothing to look at by itself. */
export const isSegmentation = ({ sopClass, modality }: Pick<ImageRecord, 'sopClass' | 'modality'>): boolean =>
  modality === 'SEG' || sopClass.startsWith('1.2.840.10008.5.1.4.1.1.66.');

type Measuring = Pick<ImageRecord, 'modality' | 'sopClass' | 'imageType' | 'rescaleType' | 'seriesDesc'>;

/** "US" is the unit that nobody stated. */
const isUnitStated = (rescaleType: string): boolean => !!rescaleType && !/^(US|UNSPECIFIED)$/i.test(rescaleType);
const hasOtherUnit = (rescaleType: string): boolean =>
  isUnitStated(rescaleType) && !/^(HU|HOUNSFIELD)/i.test(rescaleType);
/** The types of materials and of blood flow, whatever unit such a map claims to have. */
const MAP_TYPE =
  /(^|\\)(EFF_ATOMIC_NUM|ELECTRON_DENSITY|MAT_(SPECIFIC|FRACTIONAL|VALUE_BASED)|R?CB[FV]|MTT|TTP|TMAX)(\\|$)/;
/** Computed maps that have neither the unit nor the type of one. */
const MAP_NAME =
  /* no-i18n */ /iodine|jod|йод|z[ _-]?eff|(effective|atomic)[ _-](z|number)|electron[ _-]?density|blood[ _-]?(flow|volume)|transit[ _-]?time|(?<![a-z])(r?cb[fv]|pbv|mtt|ttp|tmax)(?![a-z])/i;

const isCtMap = ({ imageType, rescaleType, seriesDesc }: Measuring): boolean =>
  hasOtherUnit(rescaleType) ||
  MAP_TYPE.test(imageType) ||
  (!isUnitStated(rescaleType) && !isOriginal({ imageType }) && MAP_NAME.test(seriesDesc));

/**
 * In Hounsfield units. A captured screen keeps the modality of what it shows, but has grey levels, and a map of iodine, of
 * the effective atomic number or of blood flow has a unit of its own.
 */
export const isCt = (image: Measuring): boolean =>
  image.modality === 'CT' &&
  !isSecondaryCapture(image.sopClass) &&
  !/\bSCREEN\b/.test(image.imageType) &&
  !isCtMap(image);

/** Values of the type that only computed images have. */
const COMPUTED =
  /ADC|FRAC|TRACE|CALC|COMP|SYNTH|MPR|CPR|REFORMAT|RESAMPL|PROJECTION|MIP|SUB|ADDITION|MEAN|AVERAGE|MAP|RATIO|CB[FV]|MTT|TTP|TMAX|ARRIVAL|DERIVED|SCREEN|FUS(ED|ION)|^(FA|FF|PDFF|R2|R2\*|T2\*)$/;
export const isComputed = ({ imageType }: Pick<ImageRecord, 'imageType'>): boolean =>
  kindsOf(imageType).some((kind) => COMPUTED.test(kind));

/** What follows the first two values. */
const kindsOf = (imageType: string) =>
  imageType
    .split('\\')
    .slice(2)
    .map((value) => value.trim());

/** An earlier derivation follows in brackets. */
const COMPRESSED_ONLY = /^[^[]*\b(lossless|reversible)\b[^[]*$/i;
/** "Uncompressed predecessor" and "Full fidelity image". */
const COMPRESSION_CODES = ['121320', '121327'];

/** An archive that compressed an image may hand it out uncompressed. It was acquired, and its name tells of no sums. */
const wasUnpacked = ({ acquisitionTime, seriesDesc }: Pick<ImageRecord, 'acquisitionTime' | 'seriesDesc'>): boolean =>
  acquisitionTime !== undefined && !COMPUTED.test(seriesDesc.toUpperCase()) && !MAP_NAME.test(seriesDesc);

/**
 * Some archives call an image derived because they compressed it. As long as no pixel changed it is still what the
 * scanner took, and gets the type that it had then.
 */
export function typeBeforeCompression(
  ds: DataSet,
  record: Pick<ImageRecord, 'imageType' | 'sopClass' | 'transferSyntax' | 'acquisitionTime' | 'seriesDesc'>,
): string {
  const { imageType, sopClass, transferSyntax } = record;
  const [origin, purpose] = imageType.split('\\').map((value) => value.trim());
  const lossy = text(ds, 'x00282110') === '01';
  if (origin !== 'DERIVED' || lossy || isSecondaryCapture(sopClass) || isComputed({ imageType })) return imageType;
  const description = text(ds, 'x00082111');
  const sources = items(ds, 'x00082112');
  const reasons = [...items(ds, 'x00089215'), ...sources.flatMap((source) => items(source, 'x0040a170'))];
  const told = description ? COMPRESSED_ONLY.test(description) : reasons.length > 0;
  const silent = !description && !sources.length && purpose === 'SECONDARY';
  const untold = silent && (LOSSLESS.has(transferSyntax) || wasUnpacked(record));
  const contradicted = reasons.some((reason) => !COMPRESSION_CODES.includes(text(reason, 'x00080100')));
  return (told || untold) && !contradicted ? ['ORIGINAL', 'PRIMARY', ...kindsOf(imageType)].join('\\') : imageType;
}
