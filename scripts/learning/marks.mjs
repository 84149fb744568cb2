// Learns where commas and full stops stand: a small recurrent neural network reads whole dictations from both ends, and the words
// around a gap tell of it, too. By stochastic gradient descent, through all that was read. `marksNetwork.as` has the arithmetic.
import { readFileSync } from 'node:fs';
import { fileURLToPath } from 'node:url';
import { reportCode } from './code.mjs';
import { COMMA, marked, markedFiles, NONE, STOP } from './marked.mjs';
import { tokensOf } from './material.mjs';
import { averaged, random } from './random.mjs';
import { sourcesDigest } from './sources.mjs';

const CODE = "export * from './placing/markTraits.ts';";
const { gapPlaces, placeOfPause, seenWord } = await reportCode(CODE);

const [ROUNDS, LAST] = [8, 3];
/** An editor's marks tell more than a writer's, who might as well have set others. They are shown so many times. */
const MARKED = 5;
const [RATE, START] = [0.04, 1e-3];
/** So much of what is shown is hidden each time: whole words, what they look like, and what the words around a gap tell together. */
const HIDE = { words: 0.1, traits: 0.25, gaps: 0.4 };

const NETWORK = fileURLToPath(new URL('./marksNetwork.as', import.meta.url));
async function network() {
  // Those who only put networks together need no compiler, which takes seconds to load.
  const { main: compile } = await import('assemblyscript/asc');
  let binary;
  const { error, stderr } = await compile(
    ['network.ts', '--outFile', 'network.wasm', '-O3', '--enable', 'simd', '--noAssert', '--runtime', 'stub'],
    {
      readFile: (name) => (name === 'network.ts' ? readFileSync(NETWORK, 'utf8') : null),
      writeFile: (_, contents) => {
        binary = contents;
      },
      listFiles: () => [],
    },
  );
  if (error) throw new Error(`${error.message}\n${stderr}`);
  const { instance } = await WebAssembly.instantiate(binary, { env: { abort: () => {} } });
  const known = Object.entries(instance.exports).map(([name, one]) => [
    name,
    one instanceof WebAssembly.Global ? one.value : one,
  ]);
  return Object.fromEntries(known);
}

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

function shuffled(list, draw) {
  const all = [...list];
  for (let i = all.length - 1; i > 0; i--) {
    const j = Math.floor(draw() * (i + 1));
    [all[i], all[j]] = [all[j], all[i]];
  }
  return all;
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

/** Several networks are asked, which began otherwise: where one errs, the others often don't. */
export const NETWORKS = [3, 4];

/** One of them, from the chance that begins at `seed`. */
export async function learnNetwork(dictations, seed) {
  const { memory, learn, weights, squares, input, ...sizes } = await network();
  const { WEIGHTS, ENTRY, MOST_TRAITS, LONGEST, SIZE, UNITS, MARKS, TRAIT_PLACES, GAP_PLACES } = sizes;
  const view = (Numbers, at, length) => new Numbers(memory.buffer, at, length);
  const model = view(Float32Array, weights, WEIGHTS);
  const entries = view(Int32Array, input, LONGEST * ENTRY);
  view(Float32Array, squares, WEIGHTS).fill(START);
  const reports = [...new Set(dictations.splice(0))].filter(({ isReport }) => isReport).map(itemOf);
  const items = [...reports, ...marked().map(itemOfMarked)].filter(({ words }) => words.length <= LONGEST);

  const draw = random(seed);
  const ofGaps = TRAIT_PLACES * SIZE;
  const dense = ofGaps + MARKS * GAP_PLACES;
  for (let i = 0; i < ofGaps; i++) model[i] = 0.1 * (2 * draw() - 1);
  for (let i = dense; i < WEIGHTS; i++) model[i] = (2 * draw() - 1) / Math.sqrt(2 * SIZE + 1);

  /** Writes those places that aren't hidden this time behind `at`, and gives how many they are. */
  function showPlaces(places, hide, at) {
    let count = 0;
    for (let i = 0; i < places.length; i++) if (draw() >= hide) entries[at + count++] = places[i];
    return count;
  }
  function show({ words, marks, pauses }) {
    for (let i = 0; i < words.length; i++) {
      const at = i * ENTRY;
      entries[at] = marks[i];
      entries[at + 3] = placeOfPause(pauses[i]);
      entries[at + 1] = 1 + (draw() < HIDE.words ? 0 : showPlaces(words[i].places, HIDE.traits, at + 4));
      entries[at + 2] = i && marks[i] ? showPlaces(gapPlaces(words, i), HIDE.gaps, at + 3 + MOST_TRAITS) : 0;
    }
  }
  const shownTimes = items.flatMap((item) => Array.from({ length: item.times }, () => item));
  const { known } = averaged({ known: model }, { rounds: ROUNDS, last: LAST }, () => {
    for (const item of shuffled(shownTimes, draw)) {
      const said = saidAgain(item, draw);
      if (said.words.length < 2) continue;
      show(said);
      learn(said.words.length, RATE);
    }
  });

  // All of it will be seen.
  const part = (from, length, share = 1) => known.subarray(from, from + length).map((weight) => weight * share);
  const traits = part(0, ofGaps, (1 - HIDE.words) * (1 - HIDE.traits));
  for (const pause of [false, true]) {
    const at = placeOfPause(pause) * SIZE;
    traits.set(part(at, SIZE), at);
  }
  const gapsOf = (mark) => part(ofGaps + mark * GAP_PLACES, GAP_PLACES, 1 - HIDE.gaps);
  const none = gapsOf(0);
  const way = (2 * SIZE + 1) * 2 * SIZE;
  const units = (2 * SIZE + 1) * UNITS;
  return {
    gaps: [1, 2].map((mark) => gapsOf(mark).map((weight, i) => weight - none[i])),
    reads: {
      traits: fineBytes(traits),
      ways: [0, 1].map((n) => rounded(part(dense + n * way, way))),
      units: rounded(part(dense + 2 * way, units)),
      tells: [0, 1, 2].map((mark) => rounded(part(dense + 2 * way + units + mark * (UNITS + 1), UNITS + 1))),
    },
  };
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

const STEP = 1 / 48;
const fineBytes = (weights) =>
  Buffer.from(
    Int8Array.from(weights, (weight) => Math.max(-127, Math.min(127, Math.round(weight / STEP)))).buffer,
  ).toString('base64');
const rounded = (weights) => Array.from(weights, (weight) => Number(weight.toFixed(3))).join(' ');

export const marksDigest = () => sourcesDigest(CODE, 'marks.mjs', [NETWORK, ...markedFiles()]);
