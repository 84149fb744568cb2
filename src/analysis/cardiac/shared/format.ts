import { fixed } from '../../../kit/wording/numbers.ts';

/** A number with a decimal comma and no minus on a zero; a dash for what is no number. */
export function fmt(value: number | null | undefined, digits = 0): string {
  if (typeof value !== 'number' || !Number.isFinite(value)) return '—';
  return fixed(value, digits).replace(/^-(?=[0,]+$)/, '');
}
