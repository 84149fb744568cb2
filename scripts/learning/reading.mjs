// Learns to read whole dictations: where commas and full stops stand, of which section each remark speaks, and which make sense only
// behind the last one. `reading.py` teaches a recurrent neural network.
import { spawn } from 'node:child_process';
import { createHash } from 'node:crypto';
import { createWriteStream, existsSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { fileURLToPath } from 'node:url';
import { bundled, REPORT, reportCode } from './code.mjs';
import { breathOf, COMMA, marked, NONE, STOP } from './marked.mjs';
import { ADVICE, asWritten, CONCLUSION, dictated, dictations, templates, tokensOf } from './material.mjs';

const CODE = "export * from './placing/wordTraits.ts';";
const { placeOfPause, traitsOf } = await reportCode(CODE);

/** All weights are within 127 of these. */
export const STEP = 1 / 160;

/** Whatever the study, these may be told. */
const ALWAYS = ['Дополнительно', 'Исследование', 'Область исследования', ADVICE];
const titlesOf = (template) => [...new Set([...template.titles, ...ALWAYS])];
const titles = [...new Set(templates.flatMap(titlesOf))].sort();
const numbersOf = (own) => own.map((title) => titles.indexOf(title)).filter((number) => number >= 0);

/** The words of a breath of a written or spoken report, and the mark behind each. */
function breathWritten(text) {
  const tokens = tokensOf(text);
  const behind = tokens.map(({ end }, i) => {
    const between = text.slice(end, tokens[i + 1]?.start);
    return /[.!?](?:\s|$)/.test(between) ? STOP : /[,;:–—]|\s-\s/.test(between) ? COMMA : NONE;
  });
  return { words: tokens.map(({ word }) => word), behind };
}

/** 1 for what makes sense only behind the last remark, and -1 where that speaks of the same: then nobody asks. */
const reliesOn = (last, { named, reliesOnLast }) =>
  reliesOnLast ? 1 : !last || named.some((title) => last.includes(title)) ? -1 : 0;

/** A dictation, its remarks, and which marks may stand before each word. Only short ones tell nothing of these. */
function itemOf({ template, remarks, isReport, isSpoken, isEdited, isCareful }) {
  const all = { words: [], allowed: [], paused: [], remarks: [] };
  let [last, suited, before] = [undefined, [], 0];
  for (const remark of remarks) {
    const { titles: own, breaths, marked: edited, afterBreath, reliesOnLast } = remark;
    const read = edited?.map((breath) => breathOf(breath, false, asWritten)) ?? breaths.map(breathWritten);
    if (!read.some(({ words }) => words.length)) continue;
    const concludes = own.includes(CONCLUSION) || own.includes(ADVICE);
    // What makes sense only behind the last remark stands there, whatever its words speak of.
    if (!reliesOnLast || !last) suited = own;
    const relies = concludes ? -1 : reliesOn(last, remark);
    all.remarks.push({ at: all.words.length, suits: numbersOf(suited), relies, concludes: Number(concludes) });
    if (!reliesOnLast) last = remark.named;
    for (const [n, { words, behind }] of read.entries()) {
      all.words.push(...words);
      all.allowed.push(...words.map((_, i) => (isReport ? (i ? behind[i - 1] : before) : 0)));
      all.paused.push(...words.map((_, i) => Number(!i && (n > 0 || afterBreath))));
      before = behind.at(-1) ?? before;
    }
    if (!isEdited) before = STOP;
  }
  const kind = isCareful ? 'careful' : isEdited ? 'edited' : !isReport ? 'short' : isSpoken ? 'spoken' : 'written';
  return { kind, template: templates.indexOf(template), ...all };
}

/** Writes a line for each dictation, in which a number stands for each word. Gives the places of the words' traits. */
async function writeDictations(file) {
  const numbers = new Map([['заключение', 0]]);
  const numberOf = (word) => {
    if (!numbers.has(word)) numbers.set(word, numbers.size);
    return numbers.get(word);
  };
  const out = createWriteStream(file);
  const ofMarks = marked().map(({ words, allowed, paused }) => ({
    ...{ kind: 'marked', template: -1, words, allowed, remarks: [] },
    paused: paused.map(Number),
  }));
  for (const one of [...ofMarks, ...[...new Set(dictations()), ...dictated()].map(itemOf)])
    if (one.words.length) out.write(`${JSON.stringify({ ...one, words: one.words.map(numberOf) })}\n`);
  await new Promise((resolve) => out.end(resolve));
  return [...numbers.keys()].map((word) => traitsOf(word));
}

export const run = (command, args) =>
  new Promise((resolve, reject) => {
    spawn(command, args, { stdio: 'inherit' })
      .once('error', reject)
      .once('exit', (code) => (code ? reject(new Error(`${command} ended with ${code}`)) : resolve()));
  });

/** What `src/report/placing/learned-reading.json` holds. It goes on from what that has learned before. */
export async function learnReading() {
  const folder = mkdtempSync(join(tmpdir(), 'quillora-reading-'));
  try {
    const [said, about, weights] = ['dictations.jsonl', 'about.json', 'weights'].map((name) => join(folder, name));
    const places = await writeDictations(said);
    const known = templates.map((template) => numbersOf(titlesOf(template)));
    const pauses = [false, true].map(placeOfPause);
    writeFileSync(about, JSON.stringify({ step: STEP, titles: titles.length, known, pauses, places }));
    const before = `${REPORT}placing/learned-reading.json`;
    if (existsSync(before)) writeFileSync(weights, Buffer.from(JSON.parse(readFileSync(before)).weights, 'base64'));
    // Debian's own has its packages.
    await run('/usr/bin/python3', [fileURLToPath(new URL('./reading.py', import.meta.url)), said, about, weights]);
    return { of: await readingDigest(), step: STEP, titles, weights: readFileSync(weights, 'base64') };
  } finally {
    rmSync(folder, { recursive: true });
  }
}

/** Changes with what the network sees of a word. What else it could learn from may wait until somebody has the time. */
export const readingDigest = async () =>
  createHash('sha256')
    .update(await bundled(CODE))
    .digest('hex')
    .slice(0, 16);
