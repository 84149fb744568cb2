// Which words remarks speak of: a word that often begins one is a noun by itself, and no part of another name.
import { isAdjective, isOblique, isPredicate, isPreposition, REPORTING_VERB, tokensOf } from './material.mjs';

const TIMES = 3;
const SHARE = 0.1;
/** What is denied so often is no structure of which a denial happened to speak. */
const DENIED = 0.02;
/** «Почки» may belong to the noun before it: «киста почки». */
const MAY_BE_GENITIVE = /[ыи]$/;

const isNoun = (word) =>
  /^[а-я]{3}/.test(word) && ![isPreposition, isAdjective, isPredicate, isOblique].some((isOther) => isOther(word));

export function nounsOf(texts) {
  const counts = new Map();
  for (const text of texts) {
    const words = tokensOf(text).map(({ word }) => word);
    const first = words.findIndex((word) => !isAdjective(word));
    words.forEach((word, i) => {
      const { all = 0, begins = 0 } = counts.get(word) ?? {};
      counts.set(word, { all: all + 1, begins: begins + Number(i === first) });
    });
  }
  // «Латерально» tells how, as there is «латеральный»; «ребро» has no such adjective.
  const isAdverb = (word) =>
    word.endsWith('о') && ['ый', 'ая', 'ые'].some((end) => counts.has(word.slice(0, -1) + end));
  const nouns = [...counts].flatMap(([word, { all, begins }]) =>
    begins >= TIMES && begins >= SHARE * all && isNoun(word) && !MAY_BE_GENITIVE.test(word) && !isAdverb(word)
      ? [word]
      : [],
  );
  // «Селезёнке» is another form of «селезёнка», «сегменте» of «сегмент».
  const isOtherForm = (word) =>
    word.endsWith('е') && ['а', ''].some((ending) => nouns.includes(word.slice(0, -1) + ending));
  return nouns.filter((word) => !isOtherForm(word));
}

const isInPlace = (words, i) =>
  [words[i], words[i - 1] ?? ''].some(isPreposition) ||
  (isOblique(words[i - 1] ?? '') && isPreposition(words[i - 2] ?? ''));
/** Where «нет» or «не выявлено» stands. */
const deniesAt = (words) =>
  words.findIndex((word, i) => word === 'нет' || (word === 'не' && words[i + 1]?.endsWith('но')));
/** Neither «сердце не увеличено» nor «слева жидкости нет». */
const isGenitive = (word) => (isNoun(word) || isOblique(word)) && !/(?:[ое]|[ая]х)$|^с(?:лева|права)$/.test(word);

/** «Свободной жидкости», «переломов костей»: what stands before «нет» as far as nothing else is said. */
function deniedBefore(words, at) {
  const start = words.findLastIndex((word, i) => i < at && (word === 'и' || isAdjective(word) || isPredicate(word)));
  return words.slice(start + 1, at).filter((_, i) => !isInPlace(words, start + 1 + i));
}

/**
 * What remarks do with their nouns. Of `structures` something is said, also of several: «почки не увеличены». What is `absent`
 * is said not to be there: «выпота нет», «нет свободной жидкости».
 */
export function rolesIn(remarks) {
  const counts = new Map();
  const count = (noun, role) => {
    const roles = counts.get(noun) ?? { all: 0, alone: 0, described: 0, denied: 0 };
    counts.set(noun, { ...roles, [role]: roles[role] + 1 });
  };
  for (const { text, isNormal } of remarks) {
    const words = tokensOf(text).map(({ word }) => word);
    for (const word of words) count(word, 'all');
    const at = deniesAt(words);
    if (at >= 0) {
      const denied = at ? deniedBefore(words, at) : words.slice(1);
      // «Камней» and «данных» have the endings of adjectives.
      const noun = denied.find((word) => !isOblique(word)) ?? denied.at(-1);
      if (isNormal && noun && isGenitive(noun)) count(noun, 'denied');
      continue;
    }
    const first = words.findIndex((word) => !isAdjective(word));
    if (!/^[а-я]{3}/.test(words[first]) || isPreposition(words[first]) || isPredicate(words[first])) continue;
    const says = (word) => ['без', 'не'].includes(word) || isPredicate(word) || isAdjective(word);
    count(words[first], words.slice(first + 1).some(says) ? 'described' : 'alone');
  }
  const having = (suits) => [...counts].flatMap(([noun, roles]) => (suits(roles) ? [noun] : []));
  return {
    structures: having(({ alone, described, denied }) => described >= TIMES && described > alone + denied),
    absent: having(({ all, described, denied }) => denied > DENIED * all && denied >= described),
  };
}

const NOT_FOUND = new RegExp(` не ${REPORTING_VERB}`);

/**
 * A finding stands by itself («киста почки»), of a structure something is said («почка не увеличена»). Gives the nouns that
 * stand so at least twice as often.
 */
export function findingsAmong(remarks, nouns) {
  const known = new Set(nouns);
  const counts = new Map();
  for (const { text, isNormal } of remarks) {
    const words = tokensOf(text).map(({ word }) => word);
    const at = words.findIndex((word) => known.has(word));
    // «Кист не выявлено» and «выпот не определяется» describe none.
    const isDenied = words.includes('нет') || (isNormal && NOT_FOUND.test(words.join(' ')));
    if (at < 0 || words.slice(0, at).some((word) => !isAdjective(word)) || isDenied) continue;
    // «Выпот растягивает капсулу» tells what it does, and not how it is.
    const tells = (word) => word === 'без' || (isPredicate(word) && !word.endsWith('т'));
    const isDescribed = isNormal || words.slice(at + 1).some(tells);
    const { alone = 0, described = 0 } = counts.get(words[at]) ?? {};
    counts.set(words[at], { alone: alone + Number(!isDescribed), described: described + Number(isDescribed) });
  }
  return [...counts].flatMap(([noun, { alone, described }]) => (alone > 1 && alone > 2 * described ? [noun] : []));
}
