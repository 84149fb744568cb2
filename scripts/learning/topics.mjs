// Learns in which section each remark of a dictation belongs as it stands among the others: recurrent neural networks read all of them.
import { reportCode } from './code.mjs';
import { ADVICE, CONCLUSION, templates, tokensOf } from './material.mjs';
import { ANSWERS, learnRecurrent, NETWORK, STEP, TRAITS } from './network.mjs';
import { sourcesDigest } from './sources.mjs';

const CODE = "export * from './placing/wordTraits.ts'";
const { placeOfPause, traitsOf } = await reportCode(CODE);

const [ROUNDS, LAST] = [8, 3];
/** So much of what is shown is hidden each time: whole words, and what they look like. */
const HIDE = { words: 0.1, traits: 0.25 };

/** Whatever the study, these may be told. */
const ALWAYS = ['Дополнительно', 'Исследование', 'Область исследования', ADVICE];
const titles = [...new Set([...templates.flatMap((one) => one.titles), ...ALWAYS])].sort();
const numberOf = new Map(titles.map((title, i) => [title, i]));

/** A remark has so many words at most, and a dictation so many remarks. */
const [WORDS, LONGEST] = [90, 150];
const SIZES = {
  ANSWERS: titles.length,
  TRAIT_PLACES: 2 ** 15,
  MOST_ANSWERS: titles.length,
  MOST_TRAITS: WORDS * 10 + 1,
  LONGEST,
};

/** What is described, each remark with the titles that it suits. */
function itemOf({ template, remarks }) {
  const known = new Set([...template.titles, ...ALWAYS]);
  const end = remarks.findIndex((one) => one.titles.includes(CONCLUSION));
  let suited = [];
  return remarks.slice(0, end < 0 ? LONGEST : end).flatMap((remark) => {
    // What makes sense only behind the last remark stands there, whatever its words speak of.
    if (!remark.reliesOnLast || !suited.length) suited = remark.titles;
    const words = tokensOf(remark.breaths.join(' ')).slice(0, WORDS);
    if (!words.length) return [];
    const isKnown = suited.some((title) => known.has(title));
    return {
      words: words.map(({ word }) => traitsOf(word)),
      pause: placeOfPause(remark.afterBreath),
      answers: isKnown ? [...known].map((title) => 2 * numberOf.get(title) + Number(suited.includes(title))) : [],
    };
  });
}

/** Its remarks as they are shown this time. */
function show(item, write, draw) {
  for (const [i, { words, pause, answers }] of item.entries()) {
    write.begin(i);
    write(i, ANSWERS, answers);
    write(i, TRAITS, [pause]);
    for (const places of words) if (draw() >= HIDE.words) write(i, TRAITS, places, HIDE.traits);
  }
  return item.length;
}

/** Several networks are asked, which began otherwise: where one errs, the others often don't. */
export const TOPIC_NETWORKS = [1, 2];

/** One of them, from the chance that begins at `seed`. */
export async function learnTopics(dictations, seed) {
  const items = [...new Set(dictations.splice(0))].map(itemOf).filter(({ length }) => length);
  return learnRecurrent(() => items, show, {
    seed,
    rounds: ROUNDS,
    last: LAST,
    sizes: SIZES,
    shown: (1 - HIDE.words) * (1 - HIDE.traits),
    always: [false, true].map(placeOfPause),
  });
}

/** What `src/report/placing/learned-topics.json` holds. */
export const topics = async (networks) => ({ of: await topicsDigest(), step: STEP, titles, networks });

export const topicsDigest = () => sourcesDigest(CODE, 'topics.mjs', [NETWORK]);
