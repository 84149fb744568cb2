import { T } from '../../../i18n/language.ts';

/** A value in one line, for the rows below an image. */
export function shortValues(text: string): string {
  const [, mean, sd] = /Среднее: (\S+) {2}SD: (\S+)/.exec(text) ?? [];
  if (mean === undefined) return oneLine(text);
  const rest = (name: string) => new RegExp(`${name}: (.*)`).exec(text)?.[1];
  const [area, ratio, difference] = ['Площадь', 'Отношение к исходной', 'Разница с исходной'].map(rest);
  const parts = [
    text.includes('ADC') && 'ADC',
    `ср. ${mean} ± ${sd}${text.includes('HU') ? ' HU' : ''}`,
    area,
    ...text.split('\n').filter((line) => line.startsWith('Объём')),
    ratio && `отношение ${ratio}`,
    difference && `разница ${difference}`,
  ];
  return joined(parts.filter((part): part is string => !!part));
}

/** Each part is translated by itself: a phrase with a gap for a number would reach across its neighbours. */
const joined = (parts: string[]) => parts.map((part) => T(part)).join(' · ');

export const oneLine = (text: string): string => joined(text.split('\n'));
