// npm run learn: learns from the marked dictations and the examples how remarks begin, where they belong, and what is normal, and
// measures how well that reads the dictations that were held back; which ready sentences a finding makes untrue; and which words are
// said to the program. `npm run learn measure` only measures the first, after a change of the code; `npm run learn ready` learns only
// the second, `npm run learn orders` only the third, `npm run learn corrections` only what a doctor means who changes something,
// `npm run learn context` only what the remarks before one tell of it, and `npm run learn marks` only where commas and full stops stand.
import { readFileSync, writeFileSync } from 'node:fs';
import { availableParallelism } from 'node:os';
import { isMainThread, parentPort, Worker, workerData } from 'node:worker_threads';
import { reportCode } from './learning/code.mjs';
import { context } from './learning/context.mjs';
import { contradictions, figures as figuresOfReady, learnRun } from './learning/contradictions.mjs';
import { changes, figuresOfChanges } from './learning/corrections.mjs';
import { figuresOf, marksBy, READER, readBy } from './learning/heldBack.mjs';
import { learned, learnPart } from './learning/learned.mjs';
import { marks } from './learning/marks.mjs';
import { asWritten, dictations, examples } from './learning/material.mjs';
import { figuresOf as figuresOfOrders, orders } from './learning/orders.mjs';
import { sourcesDigest } from './learning/sources.mjs';
import { writtenWords } from './learning/spellings.mjs';
import { wordVectors } from './learning/vectors.mjs';

function from(written) {
  const read = dictations((breath) => written.get(breath));
  written.clear();
  return read;
}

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
    tells: 'Percent of the untrue ready sentences that stay beside findings held back, and of the true ones that go:',
  },
  corrections: {
    learn: async () => ({ 'editor/learned-changes': await changes() }),
    measure: async () => figuresOfChanges((await reportCode("export * from './editor/edited.ts'")).edited),
    tells: 'Percent of the breaths held back that change earlier words rightly, and wrongly:',
  },
};

/** What threads do. Each loads the program as it is written by then. */
const WORK = {
  writtenBreaths: (breaths) => breaths.map((breath) => [breath, asWritten(breath)]),
  part: ({ part, written }) => learnPart(part, examples(), from(written)),
  marks: async (written) => ({ 'placing/learned-marks': await marks(from(written)) }),
  context: async (written) => ({ 'placing/learned-context': await context(from(written)) }),
  readyRun: learnRun,
  learn: (name) => ALONE[name].learn(),
  read: async ({ share, shares }) => readBy(await reportCode(READER), share, shares),
  marksRead: async () => marksBy(await reportCode(READER)),
  measure: (name) => ALONE[name].measure(),
};

const inThread = (name, data) =>
  new Promise((resolve, reject) => {
    const worker = new Worker(new URL(import.meta.url), { workerData: { name, data } })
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
const LEARNERS = 6;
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

/** All breaths, and how reports write them, for the threads that need it. To find that out takes each of them half a minute. */
async function writtenBreaths() {
  const found = new Set();
  dictations((breath) => {
    found.add(breath);
    return breath;
  });
  const breaths = [...found];
  return new Map(await inThreads('writtenBreaths', (share) => breaths.filter((_, i) => i % THREADS === share)));
}

const write = (files, space = 2) => {
  for (const [path, known] of Object.entries(files))
    writeFileSync(`src/report/${path}.json`, `${JSON.stringify(known, null, space)}\n`);
};

/** Orders, and then corrections, which need of all that remarks teach only their words. No other thread reads these files. */
async function correctionsBehind(words) {
  write(await inThread('learn', 'orders'));
  const known = JSON.parse(readFileSync('src/report/placing/learned.json', 'utf8'));
  write({ 'placing/learned': { ...known, ...(await words) } }, 1);
  return inThread('learn', 'corrections');
}

async function learnAll() {
  // The threads read with these.
  write({ 'language/written-words': writtenWords(), 'placing/learned-words': wordVectors() });
  const written = await writtenBreaths();
  const words = inThread('part', { part: 'words', written });
  const [marks, remarks, context, changes] = await Promise.all([
    inTurn('marks', written),
    learned((part) => (part === 'words' ? words : inTurn('part', { part, written }))),
    inTurn('context', written),
    correctionsBehind(words),
  ]);
  write({ ...marks, ...context, ...changes });
  write({ 'placing/learned': { of: await sourcesDigest(), ...remarks } }, 1);
  // It reads the findings as the program does by now.
  const [ready] = await Promise.all([inThread('learn', 'ready'), measure()]);
  write(ready);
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
  if (['marks', 'context'].includes(only)) write(await inThread(only, await writtenBreaths()));
  if (only in ALONE) write(await inThread('learn', only));
  if (only === 'measure') await measure();
  await Promise.all(Object.keys(ALONE).flatMap((name) => (!only || only === name ? measureAlone(name) : [])));
}
