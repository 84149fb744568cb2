import { learnCuts } from './cuts.mjs';
import { learnAnswer } from './logistic.mjs';
import {
  ADVICE,
  CONCLUSION,
  isAdjective,
  isPredicate,
  placeOf,
  qualityFeatures,
  templates,
  tokensOf,
} from './material.mjs';
import { findingsAmong, nounsOf, rolesIn } from './nouns.mjs';
import { bytes, packedSections } from './packed.mjs';
import { eachOnce, hashOf } from './random.mjs';
import { learnSections } from './sections.mjs';

/** «Печень и» by itself is neither normal nor a finding. */
export const saysSomething = (text) => /\s/.test(text) && !text.endsWith(' и');

const wordsOf = (text) => tokensOf(text).map(({ word }) => word);

const SAYS = /^(?:нет|не|без|\d.*)$/;
/** Its words, each with whether a comma stands before it, and whether that ends a clause or goes on with a list: «печень, почки». */
export function clausesIn(text) {
  const tokens = tokensOf(text);
  let says = false;
  return tokens.map(({ word, start }, i) => {
    const isComma = i > 0 && /[,;–—]/.test(text.slice(tokens[i - 1].end, start));
    const isClause = isComma && says;
    says = (says && !isComma) || SAYS.test(word) || isPredicate(word);
    return { word, isComma, isClause };
  });
}

/** The clauses of a remark, which may be told by themselves. */
function partsOf(words) {
  const starts = words.flatMap(({ isClause }, i) => (isClause || i === 0 ? [i] : []));
  return starts
    .map((start, n) => words.slice(start, starts[n + 1]).map(({ word }) => word))
    .filter((own) => own.length > 1);
}

/**
 * The words of a dictation, with its remarks. Before a word stands an end, none, or perhaps one (1, 0, 2): «печень не увеличена,
 * контуры ровные» is one sentence or two, and so are two remarks on one thing. «И» in the same breath goes on.
 */
function said({ template, remarks, isReport }) {
  const words = [];
  const ends = [];
  const parts = [];
  let last;
  for (const { titles: own, breaths, afterBreath, reliesOnLast } of remarks) {
    // What makes sense only behind the last remark stands there, whatever its words speak of.
    const isBeside = reliesOnLast && last !== undefined;
    const titles = isBeside ? last.titles : own.slice(0, 1);
    const all = clausesIn(breaths.join(' '));
    if (!all.length) continue;
    const isSame = last?.titles.some((title) => titles.includes(title));
    for (const [i, { word, isClause }] of all.entries()) {
      words.push(word);
      const isFirst = !i && (afterBreath || word !== 'и');
      ends.push(isFirst ? (isSame && !isReport ? 2 : 1) : isClause ? 2 : 0);
    }
    if (titles.includes(CONCLUSION)) continue;
    last = { words: all.map(({ word }) => word), titles, isBeside, template, before: last };
    parts.push(last);
    const clauses = partsOf(all);
    let before = last.before;
    if (clauses.length > 1)
      for (const clause of clauses) {
        before = { words: clause, titles, isBeside, template, before };
        parts.push(before);
      }
  }
  return { words, ends, parts };
}

/** Whether a remark says only that things are normal, or what else it may be. */
const quality = ({ text, isNormal }) => ({
  text,
  isYes: isNormal,
  places: qualityFeatures(wordsOf(text)).map(placeOf),
});

/** What a conclusion says: whether it is advice or a diagnosis. */
const concluded = ({ remarks }) =>
  remarks.flatMap(({ breaths, titles }) => {
    const text = breaths.join(' ');
    const isEither = [CONCLUSION, ADVICE].includes(titles[0]) && text !== '';
    return isEither ? quality({ text, isNormal: titles[0] === ADVICE }) : [];
  });

/** Examples as a doctor may say them one after the other: each with the next two for which one of its templates has sections. */
function inTurn(examples) {
  const known = examples.map((one) => ({ ...one, key: hashOf(one.title + one.text) })).sort((a, b) => a.key - b.key);
  const byTemplate = new Map(templates.map((one) => [one, known.filter(({ title }) => one.titles.includes(title))]));
  return known.flatMap((example) => {
    const suited = templates.filter(({ titles }) => titles.includes(example.title));
    const template = suited[example.key % suited.length];
    if (!template) return [];
    const own = byTemplate.get(template);
    const at = own.indexOf(example);
    const remarks = [0, 1, 2].map((n) => own[(at + n) % own.length]);
    return { template, remarks: remarks.map(({ title, text }) => ({ titles: [title], breaths: [text] })) };
  });
}

/** Its remarks. `isAgain`: what it begins with was spoken of before: «грыжа L4-L5 · грыжа касается корешка». */
function remarksOf({ remarks }) {
  const before = new Set();
  return remarks.map(({ breaths, isNormal }) => {
    const text = breaths.join(' ');
    const stems = wordsOf(text).flatMap((word) => (isAdjective(word) ? [] : word.slice(0, 5)));
    const isAgain = before.has(stems[0]);
    for (const stem of stems) before.add(stem);
    return { text, isNormal, isAgain };
  });
}

/** All that is said one after the other. The dictations take much room, and are needed no more then. */
const itemsSaid = (examples, dictations) =>
  eachOnce([...dictations.splice(0), ...inTurn(examples)], said).filter(({ words }) => words.length);

/** Each by itself. */
const allRemarks = (examples, dictations) => [
  ...examples,
  // What is said in passing leaves out what would tell whether it is normal.
  ...dictations.filter(({ isSpoken }) => !isSpoken).flatMap(remarksOf),
];
const judgedAmong = (remarks) => remarks.filter(({ text, isNormal }) => isNormal !== undefined && saysSomething(text));

/** Which words remarks speak of, and how. */
function wordLists(examples, dictations) {
  const all = allRemarks(examples, dictations);
  const nouns = nounsOf(all.map(({ text }) => text));
  const { structures, absent } = rolesIn(all.filter(({ text }) => saysSomething(text)));
  return {
    nouns: nouns.join(' '),
    findings: findingsAmong(
      judgedAmong(all).filter(({ isAgain }) => !isAgain),
      nouns,
    ).join(' '),
    structures: structures.join(' '),
    absent: absent.join(' '),
  };
}

/** What `src/report/placing/learned.json` holds, by parts. None needs another, so that each may have a thread of its own. */
const PARTS = {
  sections(examples, dictations) {
    const singles = examples.map(({ title, text }) => ({ words: wordsOf(text), titles: [title] }));
    const parts = itemsSaid(examples, dictations).flatMap((one) => one.parts);
    return packedSections(learnSections([...singles, ...parts], templates));
  },
  cuts(examples, dictations) {
    const { gaps, shapes } = learnCuts(itemsSaid(examples, dictations));
    return { gaps: bytes(gaps), shapes: bytes(shapes) };
  },
  normal: (examples, dictations) => ({
    normal: bytes(learnAnswer(judgedAmong(allRemarks(examples, dictations)).map(quality))),
  }),
  advice: (_, dictations) => ({ advice: bytes(learnAnswer(dictations.flatMap(concluded))) }),
  words: wordLists,
};

export const learnPart = (part, examples, dictations) => PARTS[part](examples, dictations);
