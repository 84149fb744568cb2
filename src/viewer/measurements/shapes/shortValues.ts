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
  return parts.filter(Boolean).join(' · ');
}

export const oneLine = (text: string): string => text.replaceAll('\n', ' · ');
