import { KINDS, reportCode } from './code.mjs';
import { learnCuts } from './cuts.mjs';
import { learnAnswer } from './logistic.mjs';
import { COMMA, learnMarks, NONE, STOP } from './marks.mjs';
import {
  CONCLUSION,
  gapFeatures,
  groupsOf,
  isAdjective,
  isLevel,
  LONGEST,
  normalSizes,
  pairOf,
  placeOf,
  qualityFeatures,
  relianceFeatures,
  templates,
  tokensOf,
} from './material.mjs';
import { rowsProgram } from './network.mjs';
import { findingsAmong, nounsOf, rolesIn } from './nouns.mjs';
import { packed, packedFinely } from './packed.mjs';
import { hashOf } from './random.mjs';
import { learnSections } from './sections.mjs';

/** «Печень и» by itself is neither normal nor a finding. */
const saysSomething = (text) => /\s/.test(text) && !text.endsWith(' и');

const wordsOf = (text) => tokensOf(text).map(({ word }) => word);

/** Its words, each with whether a comma stands before it. */
function clausesIn(text) {
  const tokens = tokensOf(text);
  return tokens.map(({ word, start }, i) => ({
    word,
    isClause: i > 0 && /[,;–—]/.test(text.slice(tokens[i - 1].end, start)),
  }));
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
  const paused = [];
  const ends = [];
  /** Where a sentence goes on about the section of the one before. */
  const sameAgain = new Set();
  const parts = [];
  let last;
  for (const { titles, breaths, afterBreath } of remarks) {
    const own = breaths.map(clausesIn);
    if (!own.flat().length) continue;
    const isSame = last?.titles.some((title) => titles.includes(title));
    if (isSame) sameAgain.add(words.length);
    for (const [b, breath] of own.entries())
      for (const [w, { word, isClause }] of breath.entries()) {
        words.push(word);
        paused.push(!w && (b > 0 || afterBreath));
        const isFirst = !w && !b && (afterBreath || word !== 'и');
        ends.push(isFirst ? (isSame && !isReport ? 2 : 1) : isClause ? 2 : 0);
      }
    if (titles.includes(CONCLUSION)) continue;
    const all = own.flat();
    last = { words: all.map(({ word }) => word), titles, template, before: last };
    parts.push(last);
    const clauses = partsOf(all);
    let before = last.before;
    if (clauses.length > 1)
      for (const clause of clauses) {
        before = { words: clause, titles, template, before };
        parts.push(before);
      }
  }
  return {
    template,
    words,
    paused,
    ends,
    sameAgain,
    parts,
    isReport,
    half: hashOf(words.join(' ')) % 2,
  };
}

/** Of the gaps in short dictations, one in so many counts as one without a comma: most of them are. */
const SOME = 6;

/**
 * The words of some remarks, and which marks may stand before each. Only reports have commas: in short dictations there may be one
 * between any two words, and before what is told of the same section. «И» in the same breath goes on.
 */
function marked(remarks, isReport) {
  const perhaps = isReport ? 0 : COMMA;
  const marks = [];
  const words = remarks.flatMap(({ titles, breaths, afterBreath }, n) => {
    const isSame = remarks[n - 1]?.titles.some((title) => titles.includes(title));
    return clausesIn(breaths.join(' ')).map(({ word, isClause }, i) => {
      if (i) marks.push(isClause ? COMMA : marks.length % SOME ? NONE | perhaps : NONE);
      else marks.push(!afterBreath && word === 'и' ? NONE : STOP | (isSame ? perhaps : 0));
      return word;
    });
  });
  return { words, marks };
}

/** A conclusion is read by itself. */
const markedIn = ({ remarks, isReport }) =>
  [false, true].map((isConclusion) =>
    marked(
      remarks.filter(({ titles }) => titles.includes(CONCLUSION) === isConclusion),
      isReport,
    ),
  );

/** Whether a remark says only that things are normal. */
const quality = ({ text, isNormal }) => ({
  text,
  isYes: isNormal,
  places: qualityFeatures(wordsOf(text)).map(placeOf),
});

/** Whether what speaks of something else than the remark before it makes sense only behind that. */
function relying({ remarks }) {
  let isAtLevel = false;
  return remarks.flatMap(({ titles, breaths, isNormal, reliesOnLast }, i) => {
    const before = remarks[i - 1]?.titles ?? titles;
    const text = breaths.join(' ');
    const words = wordsOf(text);
    const wasAtLevel = isAtLevel;
    isAtLevel = !isNormal && (words.some(isLevel) || (isAtLevel && reliesOnLast));
    if ([...titles, ...before].includes(CONCLUSION) || before.some((title) => titles.includes(title))) return [];
    return [{ text, isYes: reliesOnLast, places: relianceFeatures(words, wasAtLevel).map(placeOf) }];
  });
}

/** What is said next of a section is another sentence, or a clause of the last one. */
const betweenStatements = ({ template, words, ends, sameAgain }) =>
  ends.flatMap((end, i) =>
    i && (end === 2 || sameAgain.has(i))
      ? {
          text: `${template.id} ${i} ${words.join(' ')}`,
          isYes: end === 2,
          places: gapFeatures(words, i).map(placeOf),
        }
      : [],
  );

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

/** For each stretch of words, how surely it speaks of one section, as a logarithm. */
function unitiesOf({ words, template }, { model, traits, places, titles }) {
  const known = places.get(template.id);
  const size = titles.length;
  const told = words.map((word, i) => {
    const scores = [groupsOf(word), i ? pairOf(words[i - 1], word) : []].map((names) => {
      const sum = new Float64Array(known.length);
      for (const name of names) {
        const trait = traits.get(name);
        if (trait !== undefined)
          known.forEach((title, c) => {
            sum[c] += model.words[trait * size + title];
          });
      }
      return sum;
    });
    return { alone: scores[0], joined: scores[1] };
  });
  const unities = new Float32Array(words.length * LONGEST);
  const sum = new Float64Array(known.length);
  for (let from = 0; from < words.length; from++) {
    known.forEach((title, c) => {
      sum[c] = model.begins[title];
    });
    for (let to = from + 1; to <= words.length && to - from <= LONGEST; to++) {
      const { alone, joined } = told[to - 1];
      let most = -Infinity;
      for (let c = 0; c < sum.length; c++) {
        sum[c] += alone[c] + (to - from > 1 ? joined[c] : 0);
        if (sum[c] > most) most = sum[c];
      }
      let all = 0;
      for (let c = 0; c < sum.length; c++) all += Math.exp(sum[c] - most);
      unities[from * LONGEST + to - from - 1] = -Math.log(all);
    }
  }
  return unities;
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

/** All that is learned from, as each part needs it. */
function materialOf(examples, dictations) {
  const all = () => [...examples, ...dictations.flatMap(remarksOf)];
  const singles = examples.map(({ title, text }) => ({ words: wordsOf(text), titles: [title] }));
  return {
    examples,
    dictations,
    // Not all parts need them, and they take much room.
    itemsSaid: () => [...dictations, ...inTurn(examples)].map(said).filter(({ words }) => words.length),
    get all() {
      return all();
    },
    get judged() {
      return all().filter(({ text, isNormal }) => isNormal !== undefined && saysSomething(text));
    },
    sectionsFrom: (some) => learnSections([...singles, ...some.flatMap(({ parts }) => parts)], templates),
  };
}

/** Which words remarks speak of, and how. */
function wordLists({ all, judged }) {
  const nouns = nounsOf(all.map(({ text }) => text));
  const { structures, absent } = rolesIn(all.filter(({ text }) => saysSomething(text)));
  return {
    nouns: nouns.join(' '),
    findings: findingsAmong(
      judged.filter(({ isAgain }) => !isAgain),
      nouns,
    ).join(' '),
    structures: structures.join(' '),
    absent: absent.join(' '),
  };
}

const kindsFrom = (material) => reportCode(KINDS, { titles: [], ...wordLists(material) });

/** Where commas stand in the sentences of signed reports. */
async function commasFrom(material) {
  const sentences = material.dictations.flatMap(({ remarks, isReport }) =>
    isReport ? remarks.map(({ breaths }) => clausesIn(breaths.join(' '))) : [],
  );
  const { shapedWord } = await kindsFrom(material);
  return learnCuts(
    sentences.map((sentence) => ({
      words: sentence.map(({ word }) => word),
      ends: sentence.map(({ isClause }, i) => Number(isClause || i === 0)),
    })),
    shapedWord,
  );
}

async function cutsFrom(material) {
  const { itemsSaid, sectionsFrom } = material;
  const items = itemsSaid();
  const { shapedWord } = await kindsFrom(material);
  // How surely words are of one section is told by what was learned of other dictations, as it will be.
  const halves = [0, 1].map((half) => sectionsFrom(items.filter((item) => item.half !== half)));
  return learnCuts(
    items.map((item) => ({ ...item, unities: unitiesOf(item, halves[item.half]) })),
    shapedWord,
  );
}

/** None needs another, so that each may have a thread of its own. */
const PARTS = {
  cuts: cutsFrom,
  marks: ({ examples, dictations }) => learnMarks([...dictations, ...inTurn(examples)].flatMap(markedIn)),
  sections: ({ itemsSaid, sectionsFrom }) => sectionsFrom(itemsSaid()),
  normal: ({ judged }) => learnAnswer(judged.map(quality)),
  reliance: ({ dictations }) => learnAnswer(dictations.flatMap(relying)),
  commas: commasFrom,
  clauses: ({ itemsSaid }) =>
    learnAnswer(
      itemsSaid()
        .filter(({ isReport }) => isReport)
        .flatMap(betweenStatements),
    ),
  rest: (material) => ({ sizes: normalSizes(material.examples), ...wordLists(material) }),
};

export const learnPart = (part, examples, dictations) => PARTS[part](materialOf(examples, dictations));

/** What `src/report/placing/learned.json` holds. `learn` gives what `learnPart` learns. */
export async function learned(learn) {
  const learnt = {};
  // These are soon done. One after the other they need less room.
  async function learnOthers() {
    for (const name of ['normal', 'reliance', 'commas', 'clauses', 'rest']) learnt[name] = await learn(name);
  }
  const [ofCuts, ofSections, marks] = await Promise.all([
    learn('cuts'),
    learn('sections'),
    learn('marks'),
    learnOthers(),
  ]);
  const { rest, commas, ...answers } = learnt;
  return {
    ...packed(ofSections, ofCuts, { ...answers, commas: commas.gaps, clauseShapes: commas.shapes }),
    ...rest,
    rowsProgram: Buffer.from(await rowsProgram()).toString('base64'),
    marks: packedFinely(marks),
  };
}
