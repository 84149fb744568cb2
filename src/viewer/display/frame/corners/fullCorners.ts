/** The corner texts at their richest: patient, series and how the image was taken. */

import type { ImageRecord } from '../../../../base/records/images.ts';
import type { ReformattedImage } from '../../../../base/records/volumes.ts';
import { T } from '../../../../i18n/language.ts';
import { use } from '../../../../kit/registry.ts';
import { fmtDate, fmtTime } from '../../../../kit/wording/dates.ts';
import { decimals } from '../../../../kit/wording/numbers.ts';
import { plural } from '../../../../kit/wording/plural.ts';
import { numberedSeriesTitle, ptName } from '../../names.ts';
import type { Viewport } from '../../viewport.ts';
import type { CornerLines, Lines } from './imageLines.ts';
import { positionLine, thicknessLine } from './imageLines.ts';

/**
 * Empty parts are dropped first, so no stray blanks remain. The two blanks matter: the lower
 * corners are split at them to translate each part by itself.
 */
const joined = (...parts: string[]) => parts.filter(Boolean).join('  ');

/** "TE 4,2", or nothing without a value. */
function named(name: string, value: number | undefined, digits: number, unit = ''): string {
  // Zero counts as no value, as does undefined. An empty name leaves out its blank too, which
  // gives the value with its unit alone.
  return value ? `${name ? `${T(name)} ` : ''}${decimals(value, digits)}${T(unit)}` : '';
}

/**
 * Leading zeros are cut off: "045Y" is worded as 45 years and "006M" as 6 months. Nothing but
 * zeros, or an empty text, gives no age. Weeks, days and whatever doesn't fit the pattern are
 * returned as recorded.
 */
function ageText(age: string): string {
  const [, number, unit] = /^0*(\d*)([YMWD]?)$/i.exec(age.trim()) ?? [];
  if (number === '') return '';
  if (number && /^y$/i.test(unit ?? '')) return T(`${number} ${plural(Number(number), 'год', 'года', 'лет')}`);
  if (number && /^m$/i.test(unit ?? '')) return T(`${number} мес`);
  return age;
}

const sexText = (sex: string) => T({ M: 'М', F: 'Ж' }[sex] ?? '');

/**
 * Spacing times count is in millimetres, a tenth of it in centimetres: 512 columns at 0.5 mm make
 * 25.6.
 */
function fieldOfView({ cols, rows, colSpacing, rowSpacing }: ImageRecord): string {
  if (!rowSpacing) return '';
  return `FOV ${decimals((colSpacing * cols) / 10, 1)}×${decimals((rowSpacing * rows) / 10, 1)} см`;
}

/**
 * The spacing is named only beside a thickness, and not for a reformatted image, whose thickness
 * line is already worded as a step.
 */
function thicknessBlock(image: ImageRecord & Partial<ReformattedImage>): Lines {
  const own = thicknessLine(image);
  const spacing = own && !image.reformatted ? named('шаг', image.spacingBetween, 2) : '';
  return [joined(own, spacing), image.onDetector && 'Размеры на детекторе, без поправки на увеличение'];
}

/**
 * For CT the tube current stands in only when there is no mAs. Everything else gets the three MR
 * times, and as missing ones drop out, an image without them gives an empty line.
 */
function timing(image: ImageRecord): string {
  if (image.modality === 'CT')
    return joined(
      named('', image.kvp, 0, ' кВ'),
      named('', image.mAs, 0, ' мАс') || named('', image.tubeCurrent, 0, ' мА'),
    );
  return joined(
    named('TR', image.repetitionTime, 0),
    named('TE', image.echoTime, 1),
    named('TI', image.inversionTime, 0),
  );
}

/**
 * An image with b = 0 gets no line, just like one without a b value.
 */
const bValue = ({ bValue: b }: ImageRecord) => (b && b > 0 ? `b = ${decimals(b, 0)}` : '');
const centimetres = (mm: number, digits: number) => decimals(mm / 10, digits);

/**
 * The choice for narrow viewports. It adds neither name nor patient ID, so it needs no anonymous
 * form.
 */
function shortCorners(image: ImageRecord & Partial<ReformattedImage>, slice: Lines, radiograph: Lines): CornerLines {
  const { curved, section } = image;
  return {
    tl: [T(positionLine(image)), T(fieldOfView(image))],
    tr: [...radiograph, fmtDate(image.studyDate)],
    bl: [
      ...slice,
      curved && `Глубина ${decimals(curved.depth, 1)} мм`,
      section && `${centimetres(section.at, 1)} из ${centimetres(section.length, 1)} см по кривой`,
      ...thicknessBlock(image),
      timing(image),
      bValue(image),
    ],
  };
}

function curveLines(viewport: Viewport, { curved, section }: Partial<ReformattedImage>): Lines {
  const cpr = use('Cpr');
  // The viewport's own angle goes before the shared one. Below it is brought into the range from
  // −180 up to 180: 350 becomes 890, 170 after the remainder, and so −10.
  const turn = viewport.cprAngle ?? cpr?.angle ?? 0;
  return [
    curved &&
      (cpr?.vessel
        ? `Осевая линия ${centimetres(curved.length, 2)} см`
        : `Глубина ${curved.depth > 0 ? '+' : ''}${decimals(curved.depth, 1)} мм · кривая ${centimetres(curved.length, 2)} см`),
    curved && `Поворот ${decimals(((turn + 540) % 360) - 180, 0)}°`,
    section && `Сечение: ${centimetres(section.at, 1)} из ${centimetres(section.length, 1)} см по кривой`,
  ];
}

/**
 * The common endings are cut from the maker's name to keep the line short; the field strength
 * appears only if it is recorded.
 */
function scanner({ manufacturer, model, field }: ImageRecord): string {
  const maker = manufacturer.replace(/ (Medical Systems|Healthcare)/i, '');
  return joined(maker, model, named('', field, 1, ' Тл'));
}

function matrixText({ acqMatrix }: ImageRecord): string {
  return acqMatrix.length >= 2 ? `Матрица ${acqMatrix[0]}×${acqMatrix[1]}` : '';
}

/**
 * Gives three corners, and the caller adds the lower right one. The short form is chosen before
 * anonymity is looked at; in the long form, anonymity leaves only age and sex in the upper left
 * corner.
 */
export function fullCorners(
  viewport: Viewport,
  image: ImageRecord,
  slice: Lines,
  radiograph: Lines,
  short: boolean,
  anonymous: boolean,
): CornerLines {
  if (short) return shortCorners(image, slice, radiograph);
  const { seriesClock } = image;
  const about = [ageText(image.patientAge), sexText(image.patientSex)];
  const isCt = image.modality === 'CT';
  // Entries may be empty or false where a value is missing. They stay in the lists, and writeLines
  // drops them when it fills the corner.
  return {
    tl: anonymous
      ? [joined(...about)]
      : [
          ptName(image.patientName),
          image.patientId && `ID: ${image.patientId}`,
          joined(fmtDate(image.patientBirth), ...about),
          image.institution,
        ],
    tr: [
      ...radiograph,
      image.studyDesc,
      viewport.series && numberedSeriesTitle(viewport.series),
      joined(fmtDate(seriesClock.date || image.studyDate), fmtTime(seriesClock.time || image.studyTime)),
      scanner(image),
      image.coil,
    ],
    bl: [
      ...slice,
      ...curveLines(viewport, image),
      positionLine(image),
      ...thicknessBlock(image),
      timing(image),
      isCt &&
        joined(
          image.kernel && T('Ядро {0}').replace('{0}', () => image.kernel),
          named('CTDIvol', image.ctdiVol, 1, ' мГр'),
        ),
      joined(
        named('FA', image.flipAngle, 0, '°'),
        (image.echoTrain ?? 0) > 1 ? named('ETL', image.echoTrain, 0) : '',
        named('NEX', image.averages, 1),
        named('BW', image.bandwidth, 0),
      ),
      joined(matrixText(image), fieldOfView(image)),
      bValue(image),
    ],
  };
}
