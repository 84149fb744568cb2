/**
 * What remarks speak of. The examples tell it by the word that they begin with: a finding stands by itself («киста почки»),
 * of a structure something is said («почка не увеличена»).
 */
import { low } from '../../base/wordEdges.ts';
import {
  agrees,
  headAt,
  isAdjective,
  isFeminine,
  isOblique,
  isPredicate,
  isPreposition,
  mayBeSubject,
} from './wordForms.ts';

export type Subject = 'finding' | 'structure';

export const wordsOf = (text: string): string[] => low(text).match(/[а-яa-z]+(?:-[а-яa-z]+)*|\d+(?:[.,]\d+)?/g) ?? [];

/** Where «очагов нет» or «выпота не выявлено» says that something is not there; -1 for nowhere. */
const absenceAt = (words: readonly string[]): number =>
  words.findIndex((word, i) => i > 0 && (word === 'нет' || (word === 'не' && words[i + 1]?.endsWith('но'))));

/** «Разрыва» and «разрывов» alike. */
const firstNoun = (words: readonly string[]): string => words.find((word) => !isOblique(word))?.slice(0, 4) ?? '';

/** «Сколиоз не выявлен» describes no scoliosis. */
const DETECTED = /^(?:выявл|обнаруж|определ|отмеч|наблюда|отсутств)/;
/** That something is normal is hardly said of a finding. */
const NORMAL_WEIGHT = 5;

interface Count {
  alone: number;
  described: number;
}
const kindBy = (count?: Count): Subject | undefined =>
  count && count.alone + count.described > 1
    ? count.alone > 2 * count.described
      ? 'finding'
      : 'structure'
    : undefined;

/** «Булла», «буллы» and «булл» have the same. */
const rootOf = (word: string): string => word.replace(/(?:[ао]в|ев|[ая]ми|[ая]х|[аяоеиыуюьй])$/, '');

export class Subjects {
  private readonly roots = new Map<string, Count>();
  private readonly absent = new Set<string>();
  private readonly counts = new Map<string, Count>();
  private readonly feminine = new Set<string>();

  learn(example: string, isNormal: boolean): void {
    const words = wordsOf(example);
    if (!words.length || isPreposition(words[0]!)) return;
    if (absenceAt(words) > 0) {
      this.absent.add(firstNoun(words));
      return;
    }
    const at = headAt(words);
    const [head = '', next = ''] = words.slice(at);
    // «Лёгкие чистые»: an adjective by its form alone.
    const isNoun =
      mayBeSubject(head) ||
      (isAdjective(head) && (next === 'без' || isPredicate(next) || (isAdjective(next) && words.length === at + 2)));
    if (!isNoun) return;
    const rest = words.slice(at + 1);
    const end = rest.findIndex((word) => isPreposition(word) && word !== 'не');
    const said = end < 0 ? rest : rest.slice(0, end);
    const isDescribed =
      !said.some((word) => DETECTED.test(word)) &&
      ((isAdjective(next) && agrees(head, next)) ||
        rest[end] === 'без' ||
        said.some((word) => isPredicate(word) && agrees(head, word)));
    const [counts, roots] = [
      this.counts.get(head) ?? { alone: 0, described: 0 },
      this.roots.get(rootOf(head)) ?? { alone: 0, described: 0 },
    ];
    for (const count of [counts, roots])
      if (!isDescribed) count.alone++;
      else count.described += isNormal ? NORMAL_WEIGHT : 1;
    this.counts.set(head, counts);
    this.roots.set(rootOf(head), roots);
    if (isFeminine(words[at - 1] ?? '')) this.feminine.add(head);
  }

  /** «Отёка костного мозга нет» begins with what is not there, in the genitive. */
  isDenial(words: readonly string[]): boolean {
    const end = absenceAt(words);
    if (end < 1 || end > 5 || words.slice(0, end).some(isPredicate)) return false;
    // «В суставе выпота нет», but not «в перикарде нет», where something was said before
    const denied = isPreposition(words[0]!) ? (end > 2 ? words.slice(end - 1, end) : []) : words;
    return this.absent.has(firstNoun(denied));
  }

  /** «Нет выпота» denies, «нет латерального мениска» corrects. */
  isOftenAbsent(word: string): boolean {
    return this.absent.has(word.slice(0, 4));
  }

  /** Undefined for a word that hardly any example begins with. */
  kindOf(word: string): Subject | undefined {
    return kindBy(this.counts.get(word)) && this.kindOfRoot(word);
  }

  /** Also in another case: «линия перелома». */
  kindOfRoot(word: string): Subject | undefined {
    return kindBy(this.roots.get(rootOf(word)));
  }

  /** «Киста», but neither «почки» nor «тела», which may belong to the noun before them. */
  isNominative(word: string): boolean {
    return !/[иыая]$/.test(word) || this.feminine.has(word);
  }
}
