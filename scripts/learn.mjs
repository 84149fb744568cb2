// npm run learn: learns from the marked dictations and the examples how remarks begin, where they belong, and what is normal, and
// measures how well that reads the dictations that were held back; which ready sentences a finding makes untrue; and which words are
// said to the program. `npm run learn measure` only measures the first, after a change of the code; `npm run learn ready` learns only
// the second, `npm run learn orders` only the third, `npm run learn corrections` only what a doctor means who changes something,
// `npm run learn carried` only which remarks are silently told of a side or a level, and `npm run learn context` only what the remarks
// before one tell of it. What reads whole dictations takes much longer, and is learned only by `npm run learn reading`.
import { readFileSync, renameSync, writeFileSync } from 'node:fs';
import { availableParallelism } from 'node:os';
import { isMainThread, parentPort, Worker, workerData } from 'node:worker_threads';
import { carried, figuresOf as figuresOfCarried } from './learning/carried.mjs';
import { reportCode } from './learning/code.mjs';
import { context } from './learning/context.mjs';
import { contradictions, figures as figuresOfReady, learnRun } from './learning/contradictions.mjs';
import { changes, figuresOfChanges } from './learning/corrections.mjs';
import { figuresOf, marksBy, READER, readBy } from './learning/heldBack.mjs';
import { learnPart } from './learning/learned.mjs';
import { asWritten, dictations, examples } from './learning/material.mjs';
import { figuresOf as figuresOfOrders, orders, packedUsual } from './learning/orders.mjs';
import { STEP } from './learning/packed.mjs';
import { learnReading } from './learning/reading.mjs';
import { learnSlips } from './learning/slips.mjs';
import { sourcesDigest } from './learning/sources.mjs';
import { writtenWords } from './learning/spellings.mjs';
import { wordVectors } from './learning/vectors.mjs';

const writer = (written) => (breath) => written.get(breath) ?? breath;
const from = (written) => dictations(writer(written));

/** What is learned by itself: what it writes, by the files, and how well it tells what was held back. */
const ALONE = {
  orders: {
    learn: async () => ({ 'editor/learned-orders': await orders() }),
    measure: async () => figuresOfOrders((await reportCode("export * from './editor/orders.ts'")).ordersIn),
    tells:
      'Percent of the breaths held back in which the right words are orders, and of their orders that are understood:',
  },
  ready: {
    learn: async () => ({ 'templates/contradictions': await contradictions((run) => inThread('readyRun', run)) }),
    measure: figuresOfReady,
    tells:
      'Percent of the untrue ready sentences that stay unasked beside findings held back, and of the true ones that go:',
  },
  carried: {
    learn: async () => ({ 'placing/learned-carried': await carried() }),
    measure: async () => {
      const { learned, scorerOf } = await reportCode(
        "export { scorerOf } from './placing/learned.ts'; export { default as learned } from './placing/learned-carried.json'",
      );
      return figuresOfCarried(scorerOf(learned.carries));
    },
    tells:
      'Percent of the remarks held back that have to say their side or level and do, and of those that say one wrongly:',
  },
  corrections: {
    learn: async () => ({ 'editor/learned-changes': await changes() }),
    measure: async () => figuresOfChanges((await reportCode("export * from './editor/edited.ts'")).edited),
    tells: 'Percent of the breaths held back that change earlier words rightly, and wrongly:',
  },
};

/** What threads do. Each loads the program as it is written by then. */
const WORK = {
  counted: () => ({ words: wordVectors(), usual: packedUsual() }),
  writtenBreaths: (breaths) =>
    breaths.map((breath) => [breath, asWritten(breath)]).filter(([breath, written]) => written !== breath),
  part: ({ part, written }) => learnPart(part, examples(), from(written)),
  context: async (written) => ({ 'placing/learned-context': await context(from(written)) }),
  readyRun: learnRun,
  learn: (name) => ALONE[name].learn(),
  read: async ({ share, shares }) => readBy(await reportCode(READER), share, shares),
  marksRead: async () => marksBy(await reportCode(READER)),
  measure: (name) => ALONE[name].measure(),
};

/** Most of what is made while learning stays, and would be moved again and again where new things have little room. */
const resourceLimits = { maxYoungGenerationSizeMb: 192 };
const inThread = (name, data) =>
  new Promise((resolve, reject) => {
    const worker = new Worker(new URL(import.meta.url), { workerData: { name, data }, resourceLimits })
      .once('error', reject)
      .once('message', async (result) => {
        await worker.terminate();
        resolve(result);
      });
  });

const THREADS = availableParallelism();
/** In as many threads as there are cores. Each does its share, and gives a list. */
async function inThreads(name, shareOf) {
  const shares = Array.from({ length: THREADS }, (_, share) => inThread(name, shareOf(share)));
  return (await Promise.all(shares)).flat();
}

/** More at once would need too much memory. */
const LEARNERS = 8;
const waiting = [];
let running = 0;
/** In a thread as soon as there is room. What was asked for first begins first. */
async function inTurn(name, data) {
  if (running < LEARNERS) running++;
  else await new Promise((resolve) => waiting.push(resolve));
  const learnt = await inThread(name, data);
  if (waiting.length) waiting.shift()();
  else running--;
  return learnt;
}

/** The breaths that reports write in another way, for the threads that need it. To find them takes half a minute of one core. */
async function writtenBreaths() {
  const found = new Set();
  const find = (breath) => {
    found.add(breath);
    return breath;
  };
  dictations(find);
  const breaths = [...found];
  return new Map(await inThreads('writtenBreaths', (share) => breaths.filter((_, i) => i % THREADS === share)));
}

/** At once, so that no thread reads half a file. */
const write = (files, space = 2) => {
  for (const [path, known] of Object.entries(files)) {
    const file = `src/report/${path}.json`;
    writeFileSync(`${file}.new`, `${JSON.stringify(known, null, space)}\n`);
    renameSync(`${file}.new`, file);
  }
};
const addTo = (path, parts, space) =>
  write({ [path]: { ...JSON.parse(readFileSync(`src/report/${path}.json`, 'utf8')), ...parts } }, space);

async function learnAll() {
  // The threads read with these.
  write({ 'language/written-words': writtenWords() });
  const counted = inThread('counted').then(({ words, usual }) => {
    write({ 'placing/learned-words': words });
    addTo('editor/learned-orders', { usual });
  });
  const written = await writtenBreaths();
  const always = { of: await sourcesDigest(), step: STEP };
  const learn = async (part) => {
    const learnt = await inTurn('part', { part, written });
    addTo('placing/learned', { ...always, ...learnt }, 1);
    return learnt;
  };
  const words = learn('words');
  const [sections, cuts, normal, advice] = ['sections', 'cuts', 'normal', 'advice'].map(learn);
  /** They read with what is known by then. */
  const changes = Promise.all([words, counted]).then(() => inTurn('learn', 'corrections'));
  const ready = Promise.all([words, sections, normal]).then(() => inThread('learn', 'ready'));
  const others = [inTurn('context', written), inTurn('learn', 'orders'), inTurn('learn', 'carried'), changes, ready];
  write(Object.assign({}, ...(await Promise.all(others))));
  const remarks = await Promise.all([sections, cuts, normal, advice, words]);
  write({ 'placing/learned': Object.assign(always, ...remarks) }, 1);
}

async function measure() {
  const marks = inThread('marksRead');
  const figures = figuresOf(await inThreads('read', (share) => ({ share, shares: THREADS })));
  writeFileSync('scripts/learning/figures.json', `${JSON.stringify({ ...figures, marks: await marks }, null, 2)}\n`);
  console.log('Percent of the remarks held back that are read rightly:');
  console.table(figures);
  console.log('Percent of the dictations held back whose commas and full stops are all right:');
  console.table({ marks: await marks });
}

async function measureAlone(name) {
  const figures = await inThread('measure', name);
  console.log(ALONE[name].tells);
  console.table(figures);
}

if (!isMainThread) parentPort.postMessage(await WORK[workerData.name](workerData.data));
else {
  const only = process.argv[2];
  if (!only) await learnAll();
  if (only === 'reading') write({ 'placing/learned-reading': await learnReading() });
  if (only === 'slips') write({ 'placing/learned-slips': await learnSlips() });
  if (only === 'context') write(await inThread(only, await writtenBreaths()));
  if (only in ALONE) write(await inThread('learn', only));
  const measured = Object.keys(ALONE).filter((name) => !only || only === name);
  await Promise.all([...(!only || only === 'measure' ? [measure()] : []), ...measured.map(measureAlone)]);
}
