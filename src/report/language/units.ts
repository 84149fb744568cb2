// no-i18n-file: spoken Russian
/** Units as they are said, and as reports write them. */
import { WORD_END } from '../../base/wordEdges.ts';

/** An asterisk stands for any ending. */
const SAID = Object.entries({
  'куб* (?:сантиметр*|см)|(?:сантиметр*|см) куб*|куб(?:а|ов|ик*)': ' см³',
  'квадр* миллиметр*': ' мм²',
  'квадр* сантиметр*': ' см²',
  '(?:единиц* )?(?:по )?хаунсфилд*|hu': ' HU',
  ...{ 'миллиметр*|мм|mm': ' мм', 'сантиметр*|см|cm': ' см', 'миллилитр*|мл': ' мл', 'миллисекунд*|мс': ' мс' },
  ...{ 'процент*|%': ' %', 'градус*|°': '°', 'тесла|тл': ' Тл' },
}).map(([said, written]) => ({
  said: `(?:${said.replaceAll('*', '[а-яё]*').replaceAll(' ', '\\s+')})${WORD_END}`,
  written,
}));

export const UNIT = `(?:${SAID.map(({ said }) => said).join('|')})`;

const BEHIND_NUMBERS = SAID.map(({ said, written }) => [new RegExp(`(?<=\\d)\\s*${said}`, 'gi'), written] as const);

/** Behind numbers only: «мельче сантиметра» stays. */
export const withUnitsWritten = (text: string): string =>
  BEHIND_NUMBERS.reduce((all, [said, written]) => all.replace(said, written), text);
