// npm run learn: learns from the marked dictations and the examples how remarks begin, where they belong, and what is normal, and
// measures how well that reads the dictations that were held back. `npm run learn measure` only measures, after a change of the code.
import { writeFileSync } from 'node:fs';
import { isMainThread, parentPort, Worker, workerData } from 'node:worker_threads';
import { reportCode } from './learning/code.mjs';
import { figuresOf, READER } from './learning/heldBack.mjs';
import { learned, learnPart } from './learning/learned.mjs';
import { dictations, examples } from './learning/material.mjs';
import { sourcesDigest } from './learning/sources.mjs';

const inThread = (part) =>
  new Promise((resolve, reject) =>
    new Worker(new URL(import.meta.url), { workerData: part }).once('message', resolve).once('error', reject),
  );

async function learn() {
  const text = `${JSON.stringify({ of: await sourcesDigest(), ...(await learned(inThread)) }, null, 1)}\n`;
  writeFileSync('src/report/placing/learned.json', text);
  console.log(`${(text.length / 1e6).toFixed(1)} million letters`);
}

if (isMainThread) {
  if (process.argv[2] !== 'measure') await learn();
  const figures = figuresOf(await reportCode(READER));
  writeFileSync('scripts/learning/figures.json', `${JSON.stringify(figures, null, 2)}\n`);
  console.log('Percent of the remarks held back that are read rightly:');
  console.table(figures);
} else parentPort.postMessage(await learnPart(workerData, examples(), dictations()));
