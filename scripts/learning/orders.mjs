// Learns which words of a breath are said to the program, and what they ask for.
import { createHash } from 'node:crypto';
import { readdirSync, readFileSync } from 'node:fs';
import { fileURLToPath } from 'node:url';
import { bundled, reportCode } from './code.mjs';
import { learnAnswer } from './logistic.mjs';
import { learnRows } from './rows.mjs';
import { reports } from './sources.mjs';

const HERE = fileURLToPath(new URL('orders/', import.meta.url));
const REPORTS = fileURLToPath(new URL('reports/', import.meta.url));
const CODE = `
  export * from './editor/orderTraits.ts';
  export { PLACES } from './placing/features.ts';
  export { lazily } from '../base/lazily.ts';
`;
const { ASKED, keepUsual, lazily, orderTraits, PARTS, PLACES, pairOf, placeFor, placeOfTrait, usualIn, ...traits } =
  await reportCode(CODE);
const { asksForSomething, restTraits, spokenWords, TRAIT_PLACES, turnTraits, wordTraits } = traits;

/** Reports in spoken words, in which nothing is said to the program. All of them would outweigh the dictations with orders. */
const ONE_REPORT_IN = 2;
const spokenReports = () =>
  readdirSync(REPORTS)
    .filter((name) => name.startsWith('spoken'))
    .sort()
    .map((name) =>
      readFileSync(REPORTS + name, 'utf8')
        .split('\n')
        .filter((line, i) => /^[^#]/.test(line) && Math.floor(i / 2) % ONE_REPORT_IN === 0)
        .join('\n')
        .replace(/\[[^\]]*\]/g, '')
        .replace(/\s+\/\s+/g, '\n'),
    );
const texts = () =>
  readdirSync(HERE)
    .sort()
    .map((name) => readFileSync(HERE + name, 'utf8'));

/** «печень не увеличена {так дальше}next»: its words, each with the order that it belongs to, and what the orders ask for. */
function breathIn(line) {
  const words = [];
  const orders = [];
  let isNamed = false;
  for (const [mark, asked] of line.matchAll(/\}([a-z]+)|[{<>]|[^{}<>]+/g)) {
    if (mark === '{') orders.push([]);
    else if (asked) Object.assign(orders.at(-1), { asked });
    else if (/[<>]/.test(mark)) isNamed = mark === '<';
    else
      for (const { word } of spokenWords(mark)) {
        const order = orders.at(-1)?.asked ? undefined : orders.at(-1);
        words.push({ word, isNamed, isOrder: order !== undefined, begins: order?.length === 0 && orders.length > 1 });
        order?.push(isNamed ? '<' : word);
      }
  }
  return { said: words.map(({ word }) => word), words, orders };
}

/** One breath in so many of each file is held back, to measure by. */
const HELD_BACK = 20;
const breaths = () =>
  [...texts(), ...spokenReports()].flatMap((text) =>
    text
      .split('\n')
      .filter((line) => /^[^#]/.test(line) && line.trim())
      .map((line, i) => ({ line, ...breathIn(line), isHeldBack: i % HELD_BACK === 0 })),
  );

/** From how many times on a word or pair of words counts as rare, usual and very usual in reports. */
const LEVELS = [3, 10, 80];

/** How usual words and pairs of words are in reports, at the places of these. */
const usualWords = lazily(() => {
  const times = new Map();
  const count = (words) => times.set(words, (times.get(words) ?? 0) + 1);
  for (const line of reports()) {
    const words = line[0] === '#' ? [] : spokenWords(line.replace(/\[[^\]]*\]/g, ' ')).map(({ word }) => word);
    for (const [i, word] of words.entries()) {
      count(word);
      if (i) count(pairOf(words[i - 1], word));
    }
  }
  const usual = new Int8Array(PLACES);
  for (const [words, often] of times) keepUsual(usual, words, LEVELS.filter((least) => often >= least).length);
  return usual;
});
const usual = (words) => usualIn(usualWords(), words);
export const packedUsual = () => Buffer.from(usualWords().buffer).toString('base64');

const placesOf = (question, traits) => [...new Set(traits.map((trait) => placeOfTrait(question + trait)))];

/** What each word shows, and whether it belongs to the report, to an order, or to what the order names. */
const rowOf = ({ line, said, words }) => ({
  text: line,
  shown: said.map((_, at) => placesOf('', wordTraits(said, at, usual))),
  turns: said.map((_, at) => placesOf('', turnTraits(said, at, usual))),
  is: words.map(({ isOrder, isNamed }) => (isOrder ? (isNamed ? 2 : 1) : 0)),
});

function* cases({ line, said, words, orders }) {
  for (const [at, { isOrder, begins }] of words.entries())
    if (isOrder && words[at - 1]?.isOrder)
      yield { text: `${line} ${at}`, isYes: begins, places: placesOf('begin', wordTraits(said, at, usual)) };
  for (const [i, order] of orders.entries())
    for (const asked of ASKED)
      yield {
        text: `${line} ${i} ${asked}`,
        isYes: order.asked === asked,
        places: placesOf(asked, orderTraits(order)),
      };
}

/** How many percent of the breaths held back have each word told rightly, and how many percent of their orders are understood. */
export function figuresOf(ordersIn) {
  const heldBack = breaths().filter((one) => one.isHeldBack);
  const read = heldBack.map(({ line, words, orders }) => {
    const text = line.replace(/\}[a-z]+|[{<>]/g, '');
    const found = ordersIn(text);
    const orderAt = ({ start }) => found.find((one) => one.start <= start && start < one.end);
    const places = spokenWords(text);
    const firsts = places.filter((_, i) => words[i].isOrder && (words[i].begins || !words[i - 1]?.isOrder));
    return {
      isRight: places.every((word, i) => words[i].isOrder === (orderAt(word) !== undefined)),
      understood: orders.map(({ asked }, i) => orderAt(firsts[i])?.asks === asked),
    };
  });
  const percent = (answers) => Number(((100 * answers.filter(Boolean).length) / answers.length).toFixed(2));
  return {
    breaths: read.length,
    words: percent(read.map(({ isRight }) => isRight)),
    orders: percent(read.flatMap(({ understood }) => understood)),
  };
}

/** Words of the report beside an order, and such as an order may leave behind though they belong to it. */
function* rests({ line, said, words, orders }) {
  const parts = [];
  for (const [at, { isOrder, begins }] of words.entries()) {
    if (!at || begins || isOrder !== words[at - 1].isOrder) parts.push({ isOrder, from: at });
    parts.at(-1).to = at + 1;
  }
  const orderAt = (i) => (parts[i]?.isOrder ? said.slice(parts[i].from, parts[i].to) : []);
  const rest = (from, to, before, next, isYes) => ({
    text: `${line} ${from} ${to}`,
    isYes,
    places: placesOf('', restTraits(before, said.slice(from, to), next, usual)),
  });
  const looksReported = (from, to) =>
    usual(said[from]) > 0 &&
    words.slice(from, to).every(({ word, isNamed }) => !isNamed && !asksForSomething(word, usual));
  const left = orders.filter((order) => order.length);
  for (const [i, { isOrder, from, to }] of parts.entries()) {
    const [before, next] = [orderAt(i - 1), orderAt(i + 1)];
    if (!isOrder) {
      if (orders.length) yield rest(from, to, before, next, false);
      continue;
    }
    // What is to be added stands behind the order, and belongs to the report.
    if (left.shift().asked === 'put') continue;
    for (let at = from + 1; at < to; at++) {
      if (looksReported(at, to)) yield rest(at, to, said.slice(from, at), next, true);
      if (looksReported(from, at)) yield rest(from, at, before, said.slice(at, to), true);
    }
  }
}

const STEP = 1 / 24;
const MOST = 127;

/** What was seen less often tells nothing yet. */
const OFTEN = 3;

/** Tells which places were seen often enough. */
function knownPlaces(all) {
  const times = new Uint32Array(TRAIT_PLACES);
  for (const places of all) for (const place of places) times[place]++;
  return (places) => Int32Array.from(places.filter((place) => times[place] >= OFTEN));
}

const written = (weights) =>
  Buffer.from(
    Int8Array.from(weights, (weight) => Math.max(-MOST, Math.min(MOST, Math.round(weight / STEP)))).buffer,
  ).toString('base64');

/** What `src/report/editor/learned-orders.json` holds. */
export async function orders() {
  const learnedFrom = breaths().filter(({ isHeldBack, said }) => !isHeldBack && said.length);
  const rows = learnedFrom.map(rowOf);
  const known = knownPlaces(rows.flatMap(({ shown, turns }) => [...shown, ...turns]));
  for (const row of rows) Object.assign(row, { shown: row.shown.map(known), turns: row.turns.map(known) });
  const weights = learnRows(rows, { parts: PARTS, places: TRAIT_PLACES, placeFor });
  const asked = learnedFrom.flatMap((one) => [...cases(one), ...rests(one)]);
  const knownAsked = knownPlaces(asked.map(({ places }) => places));
  const answers = learnAnswer(
    asked.map((one) => ({ ...one, places: knownAsked(one.places) })),
    TRAIT_PLACES,
  );
  const usual = packedUsual();
  return { of: await ordersDigest(), step: STEP, weights: written(weights), answers: written(answers), usual };
}

/** Changes with all that decides what is learned. */
export async function ordersDigest() {
  const hash = createHash('sha256');
  for (const text of [...texts(), ...reports()]) hash.update(text);
  for (const code of [CODE, `export * from '${fileURLToPath(import.meta.url)}'`]) hash.update(await bundled(code));
  return hash.digest('hex').slice(0, 16);
}
