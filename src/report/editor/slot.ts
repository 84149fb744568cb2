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

/** Its measurement was removed: only the number is left. */
const isOrphan = ({ vals, ref }: Slot) => vals.length > 0 && !ref;

/** A number without its measurement gives way only where the doctor pointed at it. */
export const takes = (slot: Slot, { angle }: ReportMeasure): boolean =>
  (!isFilled(slot) || (slot.target === true && isOrphan(slot))) && (unitOf(slot) === '°') === angle;

const MOST_TIMES_THE_EXAMPLE = 4;

/** A 12 mm cyst is no liver of 145 mm. */
export function isLikely({ tpl }: Slot, { vals, angle }: ReportMeasure): boolean {
  const example =
    Number.parseFloat(/\d+(?:[.,]\d+)?/.exec(tpl)?.[0].replace(',', '.') ?? '') * (/см\s*$/.test(tpl) ? 10 : 1);
  if (angle || !example) return true;
  const times = vals[0]! / example;
  return times < MOST_TIMES_THE_EXAMPLE && times > 1 / MOST_TIMES_THE_EXAMPLE;
}

export function withMeasure(slot: Slot, { vals, ref }: ReportMeasure): Slot {
  const before = isOrphan(slot) ? [] : slot.vals;
  const marks = [...((before.length && slot.ref?.marks) || []), ...(ref.marks ?? [])];
  return { tpl: slot.tpl, vals: [...before, ...vals], ref: { ...ref, marks } };
}

/** Without what was measured last. */
export function withoutLast({ tpl, vals, ref }: Slot): Slot {
  const last = ref?.marks?.at(-1);
  const marks = ref?.marks?.slice(0, -1);
  return {
    tpl,
    vals: vals.slice(0, -(last?.count ?? vals.length)),
    ref: marks?.length ? { ...ref!, marks } : undefined,
  };
}

/** Tenths of a millimetre count only below a centimetre. */
const lengthIn = (unit: string, mm: number) => (unit === 'см' ? decimals(mm / 10, 1) : decimals(mm, mm < 10 ? 1 : 0));

/** A number of its own, without an example of a template. */
export const measuredSlot = ({ vals, ref, angle }: ReportMeasure): Slot => ({
  tpl: `${vals.map(() => ' ').join('×')}${angle ? '°' : 'мм'}`,
  vals,
  ref,
});

export const measureText = (measure: ReportMeasure): string => slotText(measuredSlot(measure));

export function slotText(slot: Slot): string {
  const { tpl, vals } = slot;
  const unit = unitOf(slot);
  if (!vals.length) return isBlank(slot) ? `— ${unit}` : tpl.trim();
  if (unit === '°') return `${decimals(vals[0], 1)}°`;
  return `${vals.map((mm) => lengthIn(unit, mm)).join('×')}${isFilled(slot) ? '' : '×…'} ${unit}`;
}
