// npm run learn: learns from the marked dictations and the examples how remarks begin, where they belong, and what is normal.
import { writeFileSync } from 'node:fs';
import { isMainThread, parentPort, Worker, workerData } from 'node:worker_threads';
import { learned, learnPart } from './learning/learned.mjs';
import { dictations, examples } from './learning/material.mjs';
import { sourcesDigest } from './learning/sources.mjs';

const inThread = (part) =>
  new Promise((resolve, reject) =>
    new Worker(new URL(import.meta.url), { workerData: part }).once('message', resolve).once('error', reject),
  );

if (isMainThread) {
  const text = `${JSON.stringify({ of: await sourcesDigest(), ...(await learned(inThread)) }, null, 1)}\n`;
  writeFileSync('src/report/placing/learned.json', text);
  console.log(`${(text.length / 1e6).toFixed(1)} million letters`);
} else parentPort.postMessage(await learnPart(workerData, examples(), dictations()));
