// no-i18n-file: spoken Russian
/** What is said of several things at once: «печень, селезёнка и почки не увеличены», «матка обычная, яичники тоже». */
import { low } from '../../base/wordEdges.ts';
import { D_LEVEL } from '../language/factText.ts';
import { agreeing, singular, tellsFinding } from './agreement.ts';
import { tokensOf } from './features.ts';
import { isSaidAbsent, isStructure } from './learned.ts';
import { saysNormal } from './normal.ts';
import { joined, LINK_AT_END } from './sentence.ts';
import { isSecondPlace, onlySaysWhere } from './whereabouts.ts';
import { isAdjective, isOblique, isPredicate, isPreposition, OF_PLACE, OF_SIDE } from './wordForms.ts';
import { wordsOf } from './words.ts';

const PAIR = new RegExp(`^${D_LEVEL}$`);

interface Said {
  /** «Селезёнка», «в почках»; empty for a finding. */
  names: string;
  /** «Не увеличена»; empty where that comes later. */
  statement: string;
}

function partsOf(text: string): Said {
  const words = Array.from(text.matchAll(/\S+/g), ({ 0: found, index }) => ({ word: low(found), index }));
  const isPlace = OF_PLACE.test(words[0]?.word ?? '');
  const isNamed = (word: string) => isPlace || isStructure(word) || isSaidAbsent(word) || PAIR.test(word);
  const states = (word: string) =>
    /^(?:не|нет|тоже|вс[её]|\d.*)$/.test(word) ||
    (isPreposition(word) && word !== 'и') ||
    (isPredicate(word) && !isStructure(word));
  // «В левом канале»
  const isOf = (word: string) => isAdjective(word) || isOblique(word) || (isPlace && /[оеё]м$/.test(word));
  const noun = words.findIndex(({ word }, i) => (i > 0 || !isPlace) && !isOf(word));
  const isOmitted = noun < 0 || (noun > 0 && states(words[noun]!.word));
  // «Передняя крестообразная» only names, «поджелудочная обычная» says something.
  const last = noun < 0 ? words.length : noun;
  const named = isOmitted ? Math.max(0, last - (noun < 0 && saysNormal(text) ? 2 : 1)) : noun;
  const at = words.find(
    ({ word }, i) => i > named && (isPlace || isAdjective(word) || states(word) || tellsFinding(word)),
  )?.index;
  if (at === undefined && !isOmitted && !isNamed(words[noun]!.word)) return { names: '', statement: text };
  return { names: text.slice(0, at).trim(), statement: at === undefined ? '' : text.slice(at) };
}

/** «Печень», «задний рог», but neither «киста» nor «печень увеличена»: what is said of them comes later. */
export function onlyNames(text: string): boolean {
  const words = tokensOf(text.replace(LINK_AT_END, '')).map(({ word }) => word);
  if (OF_PLACE.test(words[0] ?? '')) return onlySaysWhere(words);
  const { names, statement } = partsOf(text);
  return names !== '' && !statement;
}

/** «Печень и почки всё нормальное», «печень и почки всё хорошо» */
const ALL = /^вс[её] (?=([а-я]+))/i;

function saidOf(names: string, statement: string): string {
  const [all = '', first = ''] = ALL.exec(statement) ?? [];
  if (all && !isAdjective(first) && !isPredicate(first)) return `${names.replace(/:$/, '')}: ${statement}`;
  return `${names} ${agreeing(statement.slice(all.length), names)}`;
}

const REFERS =
  /(?:^| )(?:рядом|здесь|там|вокруг(?= не| нет|[.]?$)|(?:вокруг|внутри|в|под|над|за) (?:нег?о|н[её]м|ним|ней|них))(?![а-я])/i;
/** «Отёка вокруг нет» */
export const refersToLast = (text: string): boolean => REFERS.test(text);

/** «Макроаденома гипофиза» of «макроаденома гипофиза 18 мм»: what was found, and of what. */
function findingIn(text: string): string[] {
  const words = text.replace(/[.,;:]/g, ' $& ').split(/\s+/);
  const known = words.findIndex((word) => tellsFinding(low(word)));
  const first = words.findIndex((word) => !isAdjective(low(word)));
  const isOther = (word: string) =>
    isPreposition(word) || isStructure(word) || isPredicate(word) || !/^[а-яё]{3}/.test(word);
  const finding = known < 0 && first >= 0 && !isOther(low(words[first]!)) ? first : known;
  if (finding < 0) return [];
  const start = words.findLastIndex((word, i) => i < finding && !isAdjective(low(word))) + 1;
  const ends = (word: string) =>
    !/^[а-яё]{3,}$/.test(word) || isPreposition(word) || isPredicate(word) || OF_SIDE.test(word);
  const length = words.slice(finding + 1).findIndex((word) => ends(low(word)));
  return [
    words.slice(start, finding + 1).join(' '),
    ...words.slice(finding + 1, length < 0 ? undefined : finding + 1 + length),
  ];
}

const FINITE = /[а-я]{2}(?:[аяеёиую]т|ят)(?:ся)?$/;
/** «Макроаденома» · «прорастает в синус»: in another section it needs its subject. */
export function withSubjectOf(before: string, text: string): string {
  const [verb = ''] = wordsOf(text);
  const subject = isPredicate(verb) && FINITE.test(verb) ? findingIn(before).join(' ') : '';
  return (subject && joined(subject, ' ', text)) || text;
}

/** «Камни в желчном пузыре и» · «правой почке»: each place with what is there. */
export function withFindingOf(before: string, text: string): string {
  const words = wordsOf(text);
  const [finding] = findingIn(before);
  // «С компрессией корешка и стенозом канала»
  if (!finding || / со? /.test(before) || !isSecondPlace(words)) return text;
  const [, behind = ''] = before.split(finding);
  const preposition = OF_PLACE.test(words[0]!) ? '' : (/^ ([а-я]+) /.exec(behind)?.[1] ?? '');
  return [finding, ...(OF_PLACE.test(preposition) ? [preposition] : []), text].join(' ');
}

const AS_BEFORE = /^(?:тоже|также)[.\s]*$/i;

/** «Яичники тоже» behind «матка обычная» */
export function withSameStatement(before: string, text: string): string {
  const { names, statement } = partsOf(text);
  const said = AS_BEFORE.test(statement) && partsOf(before).statement;
  return said && said !== before ? saidOf(names, said) : text;
}

/** «Медиальный и» · «латеральный мениски»: each with the noun that comes last, of which there is one. */
function withNoun(names: readonly string[]): string[] {
  const last = names.at(-1)!.split(' ');
  const plain = names.map((name) => name.replace(LINK_AT_END, ''));
  const lacksNoun = (name: string) => name.split(' ').every((word) => isAdjective(low(word)));
  // «Доля непарной вены» has a noun of its own.
  if (!plain.some(lacksNoun)) return plain;
  return plain.map((name) => {
    const whole = lacksNoun(name) ? [name, ...last.slice(name.split(' ').length)].join(' ') : name;
    return /^[а-я]+(?:[ыи]й|[ая]я|[ое]е) /i.test(whole) ? singular(whole) : whole;
  });
}

/** A sentence for each of several things of which the last tells what is said of all; undefined when that can't be told. */
export function eachByItself(texts: readonly string[]): string[] | undefined {
  // «В почках и надпочечниках кист нет»
  const [where] = /^[а-я]+ /i.exec(texts[0]!) ?? [''];
  const last = texts.at(-1)!;
  const isShared = OF_PLACE.test(low(where.trim())) && !OF_PLACE.test(wordsOf(last)[0] ?? '');
  const { names, statement } = partsOf(isShared ? where + last : last);
  return names && statement ? withNoun([...texts.slice(0, -1), names]).map((one) => saidOf(one, statement)) : undefined;
}
