// Which words remarks speak of: a word that often begins one is a noun by itself, and no part of another name.
import { isAdjective, isOblique, isPredicate, isPreposition, tokensOf } from './material.mjs';

const TIMES = 3;
const SHARE = 0.1;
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
  return [...counts].flatMap(([word, { all, begins }]) =>
    begins >= TIMES && begins >= SHARE * all && isNoun(word) && !MAY_BE_GENITIVE.test(word) ? [word] : [],
  );
}

/** «Выпота нет», «нет свободной жидкости»: what is said not to be there. */
export function absentIn(texts) {
  const absent = new Set();
  for (const text of texts) {
    const words = tokensOf(text).map(({ word }) => word);
    const at = words.findIndex((word, i) => word === 'нет' || (word === 'не' && words[i + 1]?.endsWith('но')));
    if (at < 0) continue;
    const noun = at ? words[at - 1] : words.slice(1).find((word) => !isOblique(word));
    if (noun && isNoun(noun)) absent.add(noun);
  }
  return [...absent];
}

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
    // «Кист не выявлено» describes no cyst.
    if (at < 0 || words.slice(0, at).some((word) => !isAdjective(word)) || words.includes('нет')) continue;
    const isDescribed = isNormal || words.slice(at + 1).some((word) => word === 'без' || isPredicate(word));
    const { alone = 0, described = 0 } = counts.get(words[at]) ?? {};
    counts.set(words[at], { alone: alone + Number(!isDescribed), described: described + Number(isDescribed) });
  }
  return [...counts].flatMap(([noun, { alone, described }]) => (alone > 1 && alone > 2 * described ? [noun] : []));
}
