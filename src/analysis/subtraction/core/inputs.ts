/** Which series can take part in a subtraction at all. */
import type { ImageRecord } from '../../../base/records/images.ts';
import type { SeriesRecord } from '../../../base/records/series.ts';
import { isHeartCine } from '../../../dicom/recognising/dynamics.ts';

const SUB_TOKENS = new Set(['SUB', 'SUBTRACT', 'MODULUS SUBTRACT', 'PHASE SUBTRACT', 'SUBTRACTION']);
/**
 * The short word must stand between separators: t1_fl3d_sub matches, subclavian and sub-x do not.
 * The Russian stem matches anywhere.
 */
const SUB_NAME = /* no-i18n */ /(?:^|[_\s:])(?:sub|subtr\w*)(?:$|[_\s:])|субтр/i;

/** Projections, reformats and maps. */
const NOT_SOURCE_TOKENS = new Set([
  ...[
    'PROJECTION IMAGE',
    'COLLAPSE',
    'PJN',
    'MIP',
    'MIN IP',
    'MAX_IP',
    'MIN_IP',
    'MIP_SAG',
    'MIP_COR',
    'MIP_TRA',
    'TMIP',
  ],
  ...['REFORMATTED', 'MPR', 'CURVED_MPR', 'VOLUME_RENDER'],
  ...['ADC', 'EADC', 'DIFFUSION MAP', 'T1 MAP', 'T2 MAP', 'VELOCITY MAP', 'PHASE MAP'],
  ...['TTP', 'PBP', 'RELCBV', 'RELCBF', 'RELMTT', 'WI', 'WO', 'PEI'],
]);
/**
 * An underscore counts as a word character, so \b finds no edge in T1_MIP_TRA; the separate _MIP_
 * covers such names.
 */
const NOT_SOURCE_NAME = /^(?:FILT_PHA|PJN|COL)\s*:|\bMIP\b|_MIP_|synthetic/i;
const NOT_MAGNITUDE = new Set(['P', 'PHASE', 'R', 'REAL', 'I', 'IMAGINARY']);
const MAP_TOKENS = new Set(['PERFUSION_ASL', 'ASL', 'T2_STAR MAP']);

/** The values of an attribute that has several. */
export const valuesOf = (attribute = ''): string[] =>
  attribute
    .split('\\')
    .map((value) => value.trim())
    .filter(Boolean);

/**
 * No image gives an empty list, so callers can pass the first image of an empty series.
 */
export const tokens = (image: ImageRecord | undefined): string[] => valuesOf(image?.imageType);

/**
 * Whole values are compared, so a longer word that merely contains SUB does not count.
 */
export const isSubtractionImage = (image: ImageRecord | undefined): boolean =>
  tokens(image).some((token) => SUB_TOKENS.has(token));

const isSubtraction = ({ subtraction, images, desc }: SeriesRecord): boolean =>
  !!subtraction || isSubtractionImage(images[0]) || SUB_NAME.test(desc);

/**
 * The explicit component outranks the third value of the image type: MAGNITUDE there clears an
 * image whose type says P. An empty component falls back to the type.
 */
function isPhaseOrMap(image: ImageRecord): boolean {
  const types = tokens(image);
  const component = image.complexComponent || types[2] || '';
  return NOT_MAGNITUDE.has(component.toUpperCase()) || types.some((type) => MAP_TOKENS.has(type));
}

function isProjection(first: ImageRecord, desc: string): boolean {
  const types = tokens(first);
  return (
    types[1]?.includes('SECONDARY') || types.some((one) => NOT_SOURCE_TOKENS.has(one)) || NOT_SOURCE_NAME.test(desc)
  );
}

/** A b-value of 0 says nothing by itself: some scanners write it into every image. */
const isDiffusion = ({ bValue = 0, isAdc, imageType }: ImageRecord): boolean =>
  bValue > 0 || isAdc || imageType.includes('DIFFUSION');

/** Why the series is neither a mask nor a contrast series; null when it can be either. */
export function inputProblem(series: SeriesRecord): string | null {
  // The order decides which reason is told. A finished subtraction is named as such before the
  // tests for derived images and projections, which it could fail too.
  const { images, modality, localizer, bGroup, derived, desc } = series;
  const [first] = images;
  if (!first) return 'В серии нет снимков';
  if (modality !== 'MR') return 'Субтракция считается только для МРТ';
  if (localizer) return 'Это локалайзер';
  if (isSubtraction(series)) return 'Это уже субтракция';
  if (bGroup || isDiffusion(first) || derived) return 'Это диффузия или карта';
  if (isHeartCine(series)) return 'Это кино сердца';
  // Every image is looked at here, since one phase image among magnitudes would spoil its pair.
  // The neighbouring tests judge by the first image.
  if (images.some(isPhaseOrMap)) return 'Это фазовое изображение или карта';
  if (first.rgb || first.samples > 1) return 'Цветной снимок';
  if (isProjection(first, desc)) return 'Это проекция или карта';
  // An absent rescale type and US, unspecified units, are accepted; anything else, such as HU, is
  // refused.
  return ['', 'US'].includes(first.rescaleType.trim()) ? null : 'Значения не в условных единицах МРТ';
}
