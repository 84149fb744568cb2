// no-i18n-file: spoken Russian
/** Words of a piece of dictation: their stems, their distance, and the kinds that the checks treat apart. */
import { low } from '../../../base/wordEdges.ts';
import { allMatches, asSentence, dWords } from '../../language/forms.ts';
import { editDistance } from '../../language/nearWords.ts';
import { withUnitsWritten } from '../../language/units.ts';

export const TOKEN = /[a-z]+|[а-яё]+|\d+/gi;

export const tokens = (text: string): string[] => allMatches(low(text), TOKEN);

export const FILLER =
  /^(?:э+|а+|м+|ну|так|вот|значит|дальше|далее|следующее|итак|это|там|же|и|с|на|в|по|запятая|точка|двоеточие|абзац|новой|строки)$/;

/** Words of degree, certainty and direction, which are never dropped or replaced. */
export const HARD =
  /^(?:умерен|выражен|незначит|значит.|минимал|легк|тяжел|груб|начальн|вероятн|возможн|подозр|исключ|медиал|латерал|передн|задн|верхн|нижн|сужен|расширен|увелич|уменьш|повыш|пониж|сниж|частичн|полн(?:ый|ая|ое|ого|ой)|двусторон|односторон|единичн|множествен)/;

/** Structures that go without saying, as the disc does after «протрузия», but that take no other word's place. */
export const STRUCTURE = /^(?:толщин|участ|полост|количеств|област|диск|позвон|сустав|связк|сочлен|признак|сегмент)/;

/** Words that name no finding. */
export const GLUE =
  /^(?:определя|выявля|визуализ|отмеча|уровн|сегмент|размер|диаметр|толщин|област|полост|участ|количеств|есть$|позвон|миллим|сантим|миллил|значит$|дальше|далее|следующ|итак|запятая|точка|двоеточ|абзац|строк|также|имеет|котор|около|этом|того|градус|процент|степен|половин|типа?$|десятых|целых|двести|триста|объем)/;

const ENDING =
  /(?:иями|ями|ами|ого|его|ому|ему|ыми|ими|ый|ий|ой|ая|яя|ое|ее|ые|ие|ых|их|ым|им|ом|ем|ую|юю|ов|ев|ах|ях|ам|ям|ей|[аяыиуюоеь])$/;

export const stem = (word: string): string => (word.length > 5 ? word.replace(ENDING, '') : word);

export const stemsOf = (text: string): string[] => dWords(text).map(stem);

/** Each word glued to the next, as the recogniser may have split one. */
export const gluedPairs = (words: string[]): string[] => words.slice(1).map((word, i) => words[i] + word);

/** The share of the longer word's letters that differ. */
export const far = (a: string, b: string): number =>
  a === b ? 0 : editDistance(a, b) / Math.max(a.length, b.length, 1);

export const anyWithin = (distance: number, word: string, others: readonly string[]): boolean =>
  others.includes(word) || others.some((other) => far(word, other) <= distance);

/** Whether two texts speak of the same thing, judged by the beginnings of their words. */
export function names(a: string, b: string): boolean {
  const beginnings = (text: string) => dWords(text).flatMap((word) => (word.length >= 4 ? [word.slice(0, 4)] : []));
  const named = beginnings(b);
  return beginnings(a).some((beginning) => named.includes(beginning));
}

export const withSignsInWords = (text: string): string =>
  text.replace(/[<≤]\s*(?=\d)/g, 'менее ').replace(/[>≥]\s*(?=\d)/g, 'более ');

/** A piece as it stands in a section. */
export const tidy = (text: string): string =>
  asSentence(
    withUnitsWritten(withSignsInWords(text).replace(/[{}<>]/g, ''))
      // «ретролистез L4 на 2 мм» has one size.
      .replace(/(?<![a-zа-яё]\d{0,2})(?<=\d)\s+(?:на|х|x)\s+(?=\d)/gi, ' × ')
      .replace(/\s+/g, ' ')
      .trim(),
  );
