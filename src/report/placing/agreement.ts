// no-i18n-file: Russian endings
/** The endings of words that go with one thing or several: «печень увеличена», «почки увеличены». */
import { low } from '../../base/wordEdges.ts';
import { isFinding, isNamed } from './learned.ts';
import { isAdjective, isPredicate, isPreposition } from './wordForms.ts';
import { wordsOf } from './words.ts';

/** The endings beside «он», «она», «оно» and «они». */
const ENDINGS: readonly (readonly [any: RegExp, forms: readonly [string, string, string, string]])[] = [
  [/(?<=[гкхжшщч])(?:ий|ая|[ое]е|ие)$/, ['ий', 'ая', 'ое', 'ие']],
  [/(?<=н)(?:ий|яя|ее|ие)$/, ['ий', 'яя', 'ее', 'ие']],
  [/(?:ый|ая|ое|ые)$/, ['ый', 'ая', 'ое', 'ые']],
  [/л(?:ся|ась|ось|ись)$/, ['лся', 'лась', 'лось', 'лись']],
  [/[ею]т(?=ся$|$)/, ['ет', 'ет', 'ет', 'ют']],
  [/[ия]т(?=ся$|$)/, ['ит', 'ит', 'ит', 'ят']],
  [/(?<=[бвгджзклмпрстфхцчшщ])н[аоы]$/, ['ен', 'на', 'но', 'ны']],
  [/[аоы]?$/, ['', 'а', 'о', 'ы']],
];
const SEVERAL = 3;
/** What a noun ends with that is one of «протрузии», «грыжи», «выбухания». */
const ONE = ['я', 'а', 'е', 'о', 'ь', ''];

/** «Мениск» for «мениски» */
export const oneOf = (noun: string): string | undefined =>
  /[ыияа]$/.test(noun)
    ? ONE.map((ending) => noun.slice(0, -1) + ending).find((one) => one !== noun && isNamed(one))
    : undefined;

/** «Киста» and «кисты» */
export const tellsFinding = (word: string): boolean =>
  isFinding(word) || (/[ыи]$/.test(word) && isFinding(oneOf(word) ?? ''));

/** Which of the endings go with these. */
function formOf(names: string): number {
  const words = wordsOf(names);
  if (words.includes('и')) return SEVERAL;
  const adjective = words.find(isAdjective);
  if (adjective) return [/[ыи]й$/, /[ая]я$/, /[ое]е$/, /$/].findIndex((ending) => ending.test(adjective));
  const noun = words[0] ?? '';
  // «Рёбра» are several, «селезёнка» is one.
  if (/[ыи]$/.test(noun) || (/[ая]$/.test(noun) && /[оеё]$/.test(oneOf(noun) ?? ''))) return SEVERAL;
  return /[оеё]$/.test(noun) ? 2 : /[ая]$|(?<!тел|р)ь$/.test(noun) ? 1 : 0;
}

const inForm = (word: string, form: number): string => {
  if (word === 'не' || !(isAdjective(low(word)) || isPredicate(low(word)))) return word;
  const [any, forms] = ENDINGS.find(([ending]) => ending.test(word))!;
  return word.replace(any, forms[form]!);
};

/** Behind a size, a preposition or a verb other words are meant: «имеет ровный контур». */
const isOther = (word: string, before = ''): boolean =>
  /^\d/.test(word) || (isPreposition(low(word)) && !/^(?:не|и)$/i.test(word)) || /[еиюяуа]т$/.test(before);

/** «Не увеличены», said of the spleen alone: «не увеличена». */
export function agreeing(statement: string, names: string): string {
  const form = formOf(names);
  const words = statement.split(' ');
  const end = words.findIndex((word, i) => isOther(word, words[i - 1]));
  return words.map((word, i) => (end < 0 || i < end ? inForm(word, form) : word)).join(' ');
}

/** «Небольшие протрузии дисков» at one level: «небольшая протрузия диска». */
export function singular(text: string): string {
  const words = text.replace(/(?<=^| )уровнях(?= |$)/, 'уровне').split(' ');
  const noun = words.map((word) => oneOf(low(word))).find((one) => one !== undefined);
  if (!noun) return words.join(' ');
  const form = formOf(noun);
  return words
    .map((word) =>
      isAdjective(low(word))
        ? inForm(word, form)
        : oneOf(low(word)) === noun
          ? noun
          : word.replace(/(?<=[а-я]{3})ов$/, 'а').replace(/(?<=[а-я]{3})ых$/, 'ого'),
    )
    .join(' ');
}
