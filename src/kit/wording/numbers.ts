/** Numbers as the program writes them: with a decimal comma and no more digits than they are worth. */

/** At most `digits` decimals, without zeros at the end; nothing for what is no number. */
export function decimals(value: number | null | undefined, digits: number): string {
  if (value === null || value === undefined || !Number.isFinite(value)) return '';
  const text = String(Number(value.toFixed(digits)));
  return text === '-0' ? '0' : text.replace('.', ',');
}

/** A pixel value: whole numbers as they are, small ones with three digits that count. */
export function fmtVal(value: number): string {
  if (Number.isInteger(value)) return String(value);
  return Math.abs(value) < 100 ? String(Number(value.toPrecision(3))).replace('.', ',') : String(Math.round(value));
}

/** Always as many decimals, for values that stand among their like. */
export function fixed(value: number, digits: number): string {
  return value.toFixed(digits).replace('.', ',');
}

/** Stands where a figure would. */
const NOT_MEASURED = '—';

/** A computed figure: no minus on a zero, and a dash for what is no number. */
export function figure(value: number | null | undefined, digits: number): string {
  if (typeof value !== 'number' || !Number.isFinite(value)) return NOT_MEASURED;
  return fixed(value, digits).replace(/^-(?=[0,]+$)/, '');
}

/** Words with figures in them, for a text that leaves the program: nothing where one of them was not measured. */
export const ifMeasured = (words: TemplateStringsArray, ...figures: string[]): string =>
  figures.includes(NOT_MEASURED) ? '' : String.raw({ raw: words }, ...figures);

/** What there is of them, as one sentence with a heading; nothing when there is none. */
export function sentenceOf(heading: string, parts: readonly string[]): string | false {
  const present = parts.filter(Boolean);
  return present.length > 0 && `${heading}${present.join(', ')}.`;
}
