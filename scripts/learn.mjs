// npm run learn: learns from the marked dictations and the examples how remarks begin, where they belong, and what is normal, and
// measures how well that reads the dictations that were held back; which ready sentences a finding makes untrue; and which words are
// said to the program. `npm run learn measure` only measures the first, after a change of the code; `npm run learn ready` learns only
// the second, and `npm run learn orders` only the third, in a minute.
import { writeFileSync } from 'node:fs';
import { isMainThread, parentPort, Worker, workerData } from 'node:worker_threads';
import { reportCode } from './learning/code.mjs';
import { context } from './learning/context.mjs';
import { contradictions, figuresOf as figuresOfReady } from './learning/contradictions.mjs';
import { figuresOf, READER } from './learning/heldBack.mjs';
import { learned, learnPart } from './learning/learned.mjs';
import { dictations, examples } from './learning/material.mjs';
import { figuresOf as figuresOfOrders, orders } from './learning/orders.mjs';
import { sourcesDigest } from './learning/sources.mjs';
import { writtenWords } from './learning/spellings.mjs';

const inThread = (part) =>
  new Promise((resolve, reject) =>
    new Worker(new URL(import.meta.url), { workerData: part }).once('message', resolve).once('error', reject),
  );

const written = (path, known) => writeFileSync(`src/report/${path}.json`, `${JSON.stringify(known, null, 2)}\n`);

async function learn() {
  written('language/written-words', writtenWords());
  const text = `${JSON.stringify({ of: await sourcesDigest(), ...(await learned(inThread)) }, null, 1)}\n`;
  writeFileSync('src/report/placing/learned.json', text);
  console.log(`${(text.length / 1e6).toFixed(1)} million letters`);
}

const only = process.argv[2];

if (isMainThread && (!only || only === 'orders')) {
  written('editor/learned-orders', await orders());
  const { ordersIn } = await reportCode("export * from './editor/orders.ts'");
  console.log(
    'Percent of the breaths held back in which the right words are orders, and of their orders that are understood:',
  );
  console.table(figuresOfOrders(ordersIn));
}

if (isMainThread && (!only || only === 'ready')) {
  written('templates/contradictions', await contradictions());
  const { contradiction } = await reportCode("export * from './templates/contradiction.ts'");
  console.log(
    'Percent of the untrue ready sentences that stay beside findings held back, and of the true ones that go:',
  );
  console.table(figuresOfReady(contradiction));
}

if (isMainThread && (!only || only === 'context')) written('placing/learned-context', await context());

if (isMainThread && (!only || only === 'measure')) {
  if (only !== 'measure') await learn();
  const figures = figuresOf(await reportCode(READER));
  writeFileSync('scripts/learning/figures.json', `${JSON.stringify(figures, null, 2)}\n`);
  console.log('Percent of the remarks held back that are read rightly:');
  console.table(figures);
}

if (!isMainThread) parentPort.postMessage(await learnPart(workerData, examples(), dictations()));
