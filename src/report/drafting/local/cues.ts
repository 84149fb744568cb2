// no-i18n-file: Russian endings
/** Pairs of neighbouring words that point to one section, learned from the shipped examples and nothing else. */
import { low } from '../../../base/wordEdges.ts';
import { allMatches, distinct } from '../../language/forms.ts';
import examples from '../routing-examples.json';

/** Of all places where an ending can begin the first is found, which gives the longest ending. */
const ENDING = /(?:ыми|ими|ого|его|ому|ему|ами|ые|ие|ой|ый|ий|ая|ое|ых|их|ом|ем|ов|ях|ах|ую|ей|[аяыиуое])$/;

export const stem = (token: string): string => (token.length > 3 ? token.replace(ENDING, '') : token);

export const stemsOf = (text: string): string[] => allMatches(low(text), /[a-zа-я0-9]+/g).map(stem);

export function pairKeys(text: string): string[] {
  const stems = stemsOf(text).map((one) => (/^\D{3,}$/.test(one) ? one : ''));
  return distinct(stems.flatMap((one, i) => (one && stems[i + 1] ? [`${one} ${stems[i + 1]}`] : [])));
}

/** The section title for each pair key. */
export type Cues = ReadonlyMap<string, string>;

/** A cue is a pair that two examples of one title share and that no other title has. */
export function train(bank: Record<string, string[]>): Cues {
  const titlesByKey = new Map<string, string[]>();
  for (const [title, phrases] of Object.entries(bank))
    for (const key of distinct(phrases.map(low)).flatMap(pairKeys))
      titlesByKey.set(key, [...(titlesByKey.get(key) ?? []), title]);
  return new Map(
    [...titlesByKey]
      .filter(([, titles]) => titles.length >= 2 && distinct(titles).length === 1)
      .map(([key, titles]) => [key, titles[0]!]),
  );
}

export const learned: Cues = train(examples);
