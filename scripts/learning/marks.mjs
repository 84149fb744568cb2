// Learns where commas and full stops stand: a recurrent neural network reads whole dictations. `marks.py` teaches it.
import { spawn } from 'node:child_process';
import { createHash } from 'node:crypto';
import { createWriteStream, existsSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { fileURLToPath } from 'node:url';
import { bundled, REPORT, reportCode } from './code.mjs';
import { COMMA, marked, NONE, STOP } from './marked.mjs';
import { dictations, tokensOf } from './material.mjs';

const CODE = "export * from './placing/wordTraits.ts';";
const { placeOfPause, traitsOf } = await reportCode(CODE);

/** All weights are within 127 of these. */
const STEP = 1 / 160;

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
        words.push(word);
        paused.push(!i && (b > 0 || afterBreath));
        isFirst = false;
      }
      if (tokens.length) between = breath.slice(tokens.at(-1).end);
    }
  }
  return { kind: isSpoken ? 'spoken' : 'written', words, allowed, paused };
}

/** Writes a line for each dictation, in which a number stands for each word. Gives the places of the words' traits. */
async function writeDictations(file) {
  const numbers = new Map();
  const numberOf = (word) => {
    if (!numbers.has(word)) numbers.set(word, numbers.size);
    return numbers.get(word);
  };
  const out = createWriteStream(file);
  const reports = [...new Set(dictations())].filter(({ isReport }) => isReport).map(itemOf);
  for (const { kind = 'marked', words, allowed, paused } of [...marked(), ...reports])
    out.write(`${JSON.stringify({ kind, words: words.map(numberOf), allowed, paused: paused.map(Number) })}\n`);
  await new Promise((resolve) => out.end(resolve));
  return [...numbers.keys()].map((word) => traitsOf(word));
}

const run = (command, args) =>
  new Promise((resolve, reject) => {
    spawn(command, args, { stdio: 'inherit' })
      .once('error', reject)
      .once('exit', (code) => (code ? reject(new Error(`${command} ended with ${code}`)) : resolve()));
  });

/** What `src/report/placing/learned-marks.json` holds. It goes on from what that has learned before. */
export async function learnMarks() {
  const folder = mkdtempSync(join(tmpdir(), 'quillora-marks-'));
  try {
    const [said, sizes, weights] = ['dictations.jsonl', 'traits.json', 'weights'].map((name) => join(folder, name));
    const places = await writeDictations(said);
    writeFileSync(sizes, JSON.stringify({ step: STEP, pauses: [false, true].map(placeOfPause), places }));
    const before = `${REPORT}placing/learned-marks.json`;
    if (existsSync(before)) writeFileSync(weights, Buffer.from(JSON.parse(readFileSync(before)).weights, 'base64'));
    await run('python3', [fileURLToPath(new URL('./marks.py', import.meta.url)), said, sizes, weights]);
    return { of: await marksDigest(), step: STEP, weights: readFileSync(weights, 'base64') };
  } finally {
    rmSync(folder, { recursive: true });
  }
}

/** Changes with what the network sees of a word. What else it could learn from may wait until somebody has the time. */
export const marksDigest = async () =>
  createHash('sha256')
    .update(await bundled(CODE))
    .digest('hex')
    .slice(0, 16);
