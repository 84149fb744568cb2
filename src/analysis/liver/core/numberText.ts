/** Numbers as the liver's panels write and read them, in the page's language. */
import { currentLanguage } from '../../../i18n/language.ts';

const writesDot = (language: string) => language === 'en';

function written(value: number, least: number, most: number): string {
  if (!Number.isFinite(value)) return '—';
  const rounded = Number(value.toFixed(most));
  const text = least ? rounded.toFixed(least) : String(rounded);
  return writesDot(currentLanguage()) ? text : text.replace('.', ',');
}

export const fix = (value: number, most = 2): string => written(value, 0, most);
export const one = (value: number): string => written(value, 1, 1);
export const pct = (value: number): string => `${one(value)} %`;

/** Takes either decimal mark where it can't be a group mark; NaN for what is no number. */
export function parseNumber(typed: string, language: string = currentLanguage()): number {
  let text = typed.replace(/\s/g, '');
  if (writesDot(language)) text = /^-?\d+,\d{1,2}$/.test(text) ? text.replace(',', '.') : text.replaceAll(',', '');
  else if (text.includes(',')) text = text.replaceAll('.', '').replace(',', '.');
  return text ? Number(text) : NaN;
}
