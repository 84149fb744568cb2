// no-i18n-file: spoken Russian
/** Units as they are said, and as reports write them. */
import { WORD_END } from '../../base/wordEdges.ts';
import { units } from './spelling.json';

/** An asterisk stands for any ending. */
const SAID = Object.entries(units).map(([said, written]) => ({
  said: `(?:${said.replaceAll('*', '[а-яё]*').replaceAll(' ', '\\s+')})${WORD_END}`,
  written,
}));

export const UNIT = `(?:${SAID.map(({ said }) => said).join('|')})`;

/** Behind the number of a vertebra or a stage: «увеличилась с5 мм» names none, and «перелом L1 2 степени» only one. */
export const NO_SIZE = `(?!\\d|[.,]\\d|\\s*(?:${UNIT}|степен(?:и|ью)|стади[ие]|балл))`;

const BEHIND_NUMBERS = SAID.map(({ said, written }) => [new RegExp(`(?<=\\d)\\s*${said}`, 'gi'), written] as const);

/** Behind numbers only: «мельче сантиметра» stays. */
export const withUnitsWritten = (text: string): string =>
  BEHIND_NUMBERS.reduce((all, [said, written]) => all.replace(said, written), text);
