/** A place for a number in a template's text, and how measured values are written into it. */
// no-i18n-file
import type { MeasureRef, ReportMeasure } from '../../base/records/report.ts';
import { decimals } from '../../kit/wording/numbers.ts';

export interface Slot {
  /** The template's example, such as "12×8 мм", or " мм" for none. */
  tpl: string;
  /** Measured so far: millimetres or degrees. */
  vals: number[];
  /** Where the last of them was measured. */
  ref?: MeasureRef;
  /** The next measurement goes here. */
  target?: boolean;
}

export const BLANK_SLOT: Slot = { tpl: ' мм', vals: [] };

export const unitOf = ({ tpl }: Slot): string => /(мм|см|°)$/.exec(tpl.trimEnd())?.[1] ?? 'мм';
export const sizeCount = ({ tpl }: Slot): number => tpl.split('×').length;
export const isBlank = ({ tpl }: Slot): boolean => !/\d/.test(tpl);
export const isFilled = (slot: Slot): boolean => slot.vals.length >= sizeCount(slot);

export const takes = (slot: Slot, { angle }: ReportMeasure): boolean =>
  !isFilled(slot) && (unitOf(slot) === '°') === angle;

/** Tenths of a millimetre count only below a centimetre. */
const lengthIn = (unit: string, mm: number) => (unit === 'см' ? decimals(mm / 10, 1) : decimals(mm, mm < 10 ? 1 : 0));

function valuesText(vals: number[], unit: string, complete: boolean): string {
  if (unit === '°') return `${decimals(vals[0], 1)}°`;
  return `${vals.map((mm) => lengthIn(unit, mm)).join('×')}${complete ? '' : '×…'} ${unit}`;
}

export const measureText = ({ vals, angle }: ReportMeasure): string => valuesText(vals, angle ? '°' : 'мм', true);

export function slotText(slot: Slot): string {
  if (slot.vals.length) return valuesText(slot.vals, unitOf(slot), isFilled(slot));
  return isBlank(slot) ? `— ${unitOf(slot)}` : slot.tpl.trim();
}
