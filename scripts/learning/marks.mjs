// Learns where commas and full stops stand: recurrent neural networks read whole dictations, and the words around a gap tell of it, too.
import { reportCode } from './code.mjs';
import { COMMA, markedFiles, NONE, STOP } from './marked.mjs';
import { tokensOf } from './material.mjs';
import { ANSWERS, fineBytes, GAPS, learnRecurrent, NETWORK, STEP, shuffled, TRAITS } from './network.mjs';
import { sourcesDigest } from './sources.mjs';

const CODE = "export * from './placing/markTraits.ts';";
const { gapPlaces, placeOfPause, seenWord } = await reportCode(CODE);

const [ROUNDS, LAST] = [8, 3];
/** So many of the reports are shown in each round. */
const REPORTS = 0.5;
/** An editor's marks tell more than a writer's, who might as well have set others. They are shown so many times. */
const MARKED = 4;
/** So much of what is shown is hidden each time: whole words, what they look like, and what the words around a gap tell together. */
const HIDE = { words: 0.1, traits: 0.25, gaps: 0.4 };

const MARKS = [NONE, COMMA, STOP];
const SIZES = {
  ANSWERS: MARKS.length,
  TRAIT_PLACES: 2 ** 15,
  GAP_PLACES: 2 ** 19,
  MOST_ANSWERS: MARKS.length,
  MOST_TRAITS: 12,
  MOST_GAPS: 28,
  LONGEST: 1000,
};

/** A written or spoken report: the words that it holds, and the mark before each. */
function itemOf({ remarks, isSpoken }) {
  const words = [];
  const allowed = [];
  const paused = [];
  let between = '.';
  for (const { breaths, afterBreath } of remarks) {
    let isFirst = true;
    for (const [b, breath] of breaths.entries()) {
      const tokens = tokensOf(breath);
      for (const [i, { word, start }] of tokens.entries()) {
        if (i) between = breath.slice(tokens[i - 1].end, start);
        const isStop = isFirst || /[.!?](?:\s|$)/.test(between);
        allowed.push(isStop ? STOP : /[,;:–—]|\s-\s/.test(between) ? COMMA : NONE);
        words.push(seenWord(word));
        paused.push(!i && (b > 0 || afterBreath));
        isFirst = false;
      }
      if (tokens.length) between = breath.slice(tokens.at(-1).end);
    }
  }
  return { words, allowed, paused, isWritten: !isSpoken, times: 1 };
}

const itemOfMarked = ({ words, allowed, paused }) => ({
  words: words.map(seenWord),
  allowed,
  paused,
  times: MARKED,
});

/** Its sentences, each from one word to before another. */
function sentencesOf({ words, allowed }) {
  const starts = words.flatMap((_, i) => (i === 0 || allowed[i] === STOP ? [i] : []));
  return starts.map((from, n) => ({ from, to: starts[n + 1] ?? words.length }));
}

/** How somebody may say it: only a part, in another order, and with other pauses. */
function saidAgain(item, draw) {
  const { words, allowed, paused, isWritten, times } = item;
  let sentences = sentencesOf(item);
  const isPart = draw() < 0.3;
  if (isPart) {
    const at = Math.floor(draw() * sentences.length);
    sentences = sentences.slice(at, at + 1 + Number(draw() < 0.3));
  } else if (times === 1 && draw() < 0.5) sentences = shuffled(sentences, draw);
  const order = sentences.flatMap(({ from, to }) => Array.from({ length: to - from }, (_, i) => from + i));
  const marks = order.map((at) => allowed[at]);
  // What came first in the report may come later now.
  if (!isPart && times === 1) marks.fill(STOP, order.indexOf(0), order.indexOf(0) + 1);
  const isBare = isPart && draw() < 0.7;
  const isOther = !isWritten && draw() < 0.7;
  const [between, within] = [draw(), isOther ? 0.1 * draw() : 0.05];
  const pauses = order.map((at, i) => {
    if (isBare || !i) return !i;
    if (isWritten) return draw() < (marks[i] === STOP ? between : within);
    return isOther ? draw() < (paused[at] ? between : within) : paused[at];
  });
  return { words: order.map((at) => words[at]), marks, pauses };
}

/** By the bits of the marks that may stand. */
const ALLOWED = Array.from({ length: 8 }, (_, allowed) => MARKS.map((mark, i) => 2 * i + Number((allowed & mark) > 0)));

/** Its words as they are shown this time, each with the marks that may stand before it. */
function show(item, write, draw) {
  const { words, marks, pauses } = saidAgain(item, draw);
  for (const [i, word] of words.entries()) {
    write.begin(i);
    write(i, TRAITS, [placeOfPause(pauses[i])]);
    if (draw() >= HIDE.words) write(i, TRAITS, word.places, HIDE.traits);
    if (!i || !marks[i]) continue;
    write(i, ANSWERS, ALLOWED[marks[i]]);
    write(i, GAPS, gapPlaces(words, i), HIDE.gaps);
  }
  return words.length;
}

/** Several networks are asked, which began otherwise: where one errs, the others often don't. */
export const NETWORKS = [3, 4];

/** One of them, from the chance that begins at `seed`. */
export async function learnNetwork(dictations, marked, seed) {
  const reports = [...new Set(dictations.splice(0))].filter(({ isReport }) => isReport).map(itemOf);
  const items = [...reports, ...marked.map(itemOfMarked)].filter(({ words }) => words.length <= SIZES.LONGEST);
  const ofRound = (draw) =>
    items.flatMap((item) => (item.times > 1 ? Array(item.times).fill(item) : draw() < REPORTS ? item : []));
  const { gaps, reads } = await learnRecurrent(ofRound, show, {
    seed,
    rounds: ROUNDS,
    last: LAST,
    sizes: SIZES,
    shown: { traits: (1 - HIDE.words) * (1 - HIDE.traits), gaps: 1 - HIDE.gaps },
    always: [false, true].map(placeOfPause),
  });
  const [none, ...others] = gaps;
  return { gaps: others.map((weights) => weights.map((weight, i) => weight - none[i])), reads };
}

/** What `src/report/placing/learned-marks.json` holds. */
export const marks = async (networks) => ({
  of: await marksDigest(),
  step: STEP,
  gaps: [0, 1].map((mark) =>
    fineBytes(
      networks[0].gaps[mark].map(
        (_, i) => networks.reduce((sum, { gaps }) => sum + gaps[mark][i], 0) / networks.length,
      ),
    ),
  ),
  networks: networks.map(({ reads }) => reads),
});

export const marksDigest = () => sourcesDigest(CODE, 'marks.mjs', [NETWORK, ...markedFiles()]);
