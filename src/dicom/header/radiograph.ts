/** What a radiograph or a mammogram shows: its view, its side and what it is made for. */
import type { DataSet } from 'dicom-parser';
import type { ImageRecord, RadiographInfo, RadiographView } from '../../base/records/images.ts';
import { items, text } from '../file/fields.ts';

/**
 * Image classes meant for further processing; either one sets forProcessing even when the file's
 * presentation intent, x00080068, says nothing.
 */
const DX_PROCESSING = '1.2.840.10008.5.1.4.1.1.1.1.1';
export const MG_PRESENTATION = '1.2.840.10008.5.1.4.1.1.1.2';
const MG_PROCESSING = '1.2.840.10008.5.1.4.1.1.1.2.1';

/**
 * Keyed by the bare value, because projection checks the scheme first and lets SRT and SNM3 share
 * the R- entries.
 */
const DX_VIEWS = new Map<string, RadiographView>([
  ['399348003', 'AP'],
  ['272479007', 'PA'],
  ['399067008', 'LAT'],
  ['399173006', 'LL'],
  ['399198007', 'RL'],
  ['R-10206', 'AP'],
  ['R-40888', 'PA'],
  ['R-10214', 'PA'],
  ['R-102CD', 'LAT'],
  ['R-10236', 'LL'],
  ['R-10232', 'RL'],
]);
/**
 * Keyed by scheme and value together, in the upper-case form that codeText builds.
 */
const MG_VIEWS = new Map<string, RadiographView>([
  ['SCT:399162004', 'CC'],
  ['SRT:R-10242', 'CC'],
  ['SCT:399368009', 'MLO'],
  ['SRT:R-10226', 'MLO'],
]);
/**
 * LLD, RLD, LLO and RLO have no coded counterpart in DX_VIEWS, so they come only from the view
 * position.
 */
const POSITIONS = ['AP', 'PA', 'LAT', 'LL', 'RL', 'LLD', 'RLD', 'LLO', 'RLO'] as const;
const SIDES = ['L', 'R', 'B', 'U'] as const;

/** Nothing for images that are neither. */
export function radiographInfo(
  ds: DataSet,
  { modality, sopClass, imageType }: Pick<ImageRecord, 'modality' | 'sopClass' | 'imageType'>,
): RadiographInfo | undefined {
  const mammography = modality === 'MG' && (sopClass === MG_PRESENTATION || sopClass === MG_PROCESSING);
  if (!mammography && modality !== 'CR' && modality !== 'DX') return undefined;
  const capitals = (tag: string) => text(ds, tag).toUpperCase();

  const codes = items(ds, 'x00540220');
  // Several view codes count as none, yet codes.length still tells projection that the view was
  // coded.
  const code = codes.length === 1 ? codes[0] : undefined;
  const imageSide = capitals('x00200062');
  const seriesSide = capitals('x00200060');
  // A mammogram without an image side doesn't borrow the series' side, so its laterality stays
  // empty.
  const side = imageSide || (mammography ? '' : seriesSide);
  const laterality = SIDES.find((known) => known === side) ?? '';
  const partial =
    mammography &&
    (capitals('x00281350') === 'YES' || text(ds, 'x00281351') !== '' || items(ds, 'x00281352').length > 0);
  const [origin, purpose, ...further] = imageType.split('\\').map((value) => value.trim());
  // Empty further values don't matter, but ORIGINAL\PRIMARY\POST_PROCESSED isn't plain and so
  // can't be mammo.
  const plain = origin === 'ORIGINAL' && purpose === 'PRIMARY' && !further.some(Boolean);
  return {
    view: mammography ? mammogramView(code) : projection(code, codes.length > 0, capitals('x00185101')),
    laterality,
    mammography,
    partial,
    mammo: mammography && (imageSide === 'L' || imageSide === 'R') && !partial && plain,
    modified: items(code, 'x00540222').length > 0,
    sideConflict: (side !== '' && !laterality) || (imageSide !== '' && seriesSide !== '' && imageSide !== seriesSide),
    forProcessing: capitals('x00080068') === 'FOR PROCESSING' || [DX_PROCESSING, MG_PROCESSING].includes(sopClass),
  };
}

function mammogramView(code: DataSet | undefined): RadiographView {
  return (code && MG_VIEWS.get(codeText(code))) ?? '';
}

/** A view told in two ways that differ is none. */
function projection(code: DataSet | undefined, coded: boolean, position: string): RadiographView {
  // "SRT:R-10206" gives the scheme SRT and the value R-10206, hence AP. A local scheme such as
  // 99LOCAL fails the test below even when its value is in the map.
  const [scheme, value = ''] = code ? codeText(code).split(':') : [];
  const standard = scheme === 'SCT' ? /^\d+$/.test(value) : /^(SRT|SNM3)$/.test(scheme ?? '') && value.startsWith('R-');
  const codedView = (standard && DX_VIEWS.get(value)) || '';
  const legacyView = POSITIONS.find((known) => known === position) ?? '';
  if (codedView && legacyView && codedView !== legacyView) return '';
  // A code that is present but unknown hides the view position too: a local code beside PA gives
  // no view.
  return coded ? codedView : legacyView;
}

/** Its scheme and value: "SCT:399162004". */
function codeText(code: DataSet): string {
  // Upper case on both parts makes the lookups ignore how the file spells them.
  return `${text(code, 'x00080102')}:${text(code, 'x00080100')}`.toUpperCase();
}
