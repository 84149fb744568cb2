/** Where an image lies in the patient and how large its pixels are. */
import type { DataSet } from 'dicom-parser';
import type { ImageRecord } from '../../base/records/images.ts';
import type { PatientPoint, Vector } from '../../base/records/points.ts';
import { binary, decimal, items, num, numAny, text, texts } from '../file/fields.ts';

const POSITION = 'x00200032';
const ORIENTATION = 'x00200037';
const PIXEL_SPACING = 'x00280030';
const DETECTOR_SPACING = 'x00181164';
const MAGNIFICATION = 'x00181114';
const CALIBRATION = 'x00280a02';

type Place = Pick<ImageRecord, 'position' | 'rowDir' | 'colDir'>;
type Spacing = Pick<ImageRecord, 'rowSpacing' | 'colSpacing'>;

/** Half a place is none: reference lines and volumes must not rest on a guessed number. */
export function placeOf(ds: DataSet): Place {
  const position = numbers(texts(ds, POSITION), 0);
  const values = texts(ds, ORIENTATION);
  const rowDir = numbers(values, 0);
  const colDir = numbers(values, 3);
  const directed = rowDir?.some(Boolean) && colDir?.some(Boolean);
  return {
    position: position as PatientPoint | undefined,
    rowDir: directed ? (rowDir as Vector) : undefined,
    colDir: directed ? (colDir as Vector) : undefined,
  };
}

/** Three values from one place on. */
function numbers(values: string[], from: number): [number, number, number] | undefined {
  const three = [0, 1, 2].map((i) => decimal(values[from + i]));
  return three.includes(undefined) ? undefined : (three as [number, number, number]);
}

/** Lengths fall back to pixels without a whole pair of spacings. */
export function spacingPair(row = 0, col = 0): Spacing {
  return row > 0 && col > 0 ? { rowSpacing: row, colSpacing: col } : { rowSpacing: 0, colSpacing: 0 };
}

const ULTRASOUND_REGIONS = 'x00186011';
const TWO_DIMENSIONAL = 1;
const CENTIMETRES = 3;

/**
 * Millimetres as the ultrasound device calibrated them. Nothing when the picture has parts of another scale, or curves
 * over time: a length there would be wrong.
 */
function ultrasoundSpacing(ds: DataSet): Spacing | undefined {
  const [first, ...others] = items(ds, ULTRASOUND_REGIONS).map((region) => {
    const isPlane = binary(region, 'x00186012', 'US') === TWO_DIMENSIONAL;
    const isMeasured = ['x00186024', 'x00186026'].every((tag) => binary(region, tag, 'US') === CENTIMETRES);
    const millimetres = (tag: string) => 10 * Math.abs(numAny(region, tag, 'FD') ?? 0);
    return isPlane && isMeasured ? spacingPair(millimetres('x0018602e'), millimetres('x0018602c')) : spacingPair();
  });
  const isSame = (one: Spacing) => one.rowSpacing === first!.rowSpacing && one.colSpacing === first!.colSpacing;
  return first?.rowSpacing && others.every(isSame) ? first : undefined;
}

export function spacingOf(ds: DataSet): Spacing & Pick<ImageRecord, 'onDetector'> {
  const own = spacingPair(num(ds, PIXEL_SPACING), num(ds, PIXEL_SPACING, 1));
  const atDetector = num(ds, DETECTOR_SPACING) ?? 0;
  if (own.rowSpacing) {
    const same = atDetector > 0 && Math.abs(own.rowSpacing - atDetector) < 0.0001;
    return { ...own, onDetector: same && !text(ds, CALIBRATION) };
  }
  const scanned = ultrasoundSpacing(ds);
  if (scanned) return { ...scanned, onDetector: false };
  const scale = Math.max(1, num(ds, MAGNIFICATION) ?? 1);
  return {
    ...spacingPair(atDetector / scale, (num(ds, DETECTOR_SPACING, 1) ?? 0) / scale),
    onDetector: atDetector > 0 && scale === 1,
  };
}
