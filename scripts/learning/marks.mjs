// Learns which marks stand between the words of dictations: several threads read some at a time, then change the weights together.
import { isMainThread, Worker, workerData } from 'node:worker_threads';
import { NETWORK, rowsOf } from './material.mjs';
import { COUNT, LONGEST, learner, memoryFor, PLACES, SIZES } from './network.mjs';
import { hashOf, random } from './random.mjs';

const { rows: ROWS, word: WORD } = NETWORK;
const THREADS = 4;
const ROUNDS = 4;
/** So many dictations are read between two changes. */
const TOGETHER = 16;
const RATE = 3e-3;
/** The first changes are small. */
const SLOW = 200;
/** Of the last changes so much counts, and of their squares. */
const [MEAN, SQUARE] = [0.9, 0.999];

/** What may stand before a word, a bit for each: nothing, a comma or a full stop. */
export const [NONE, COMMA, STOP] = [1, 2, 4];

/** Sometimes only a part of a dictation was said yet. */
const IN_PART = 0.5;
function partOf({ words, marks }, draw) {
  const starts = marks.flatMap((mark, i) => (mark & STOP ? [i] : []));
  if (draw() >= IN_PART || !starts.length) return { words, marks };
  const from = starts[Math.floor(draw() * starts.length)];
  const to = starts[starts.indexOf(from) + 1 + Math.floor(2 * draw())];
  return { words: words.slice(from, to), marks: marks.slice(from, to) };
}

/** In a stable order by chance, those of about the same length together, so that no thread waits long for the others. */
function inGroups(items, round) {
  const mixed = items
    .map((item) => ({ ...item, chance: hashOf(`${item.key} ${round}`) }))
    .sort((a, b) => (a.words.length >> 3) - (b.words.length >> 3) || a.chance - b.chance);
  const groups = [];
  for (let i = 0; i < mixed.length; i += TOGETHER) groups.push(mixed.slice(i, i + TOGETHER));
  return groups.sort(([a], [b]) => a.chance - b.chance);
}

async function learnInThread({ memory, starts, thread, items, vocabulary }) {
  const rowsByWord = vocabulary.map(rowsOf);
  const learn = await learner(memory, starts, thread);
  const all = new Float32Array(memory.buffer);
  const gate = new Int32Array(memory.buffer, 0, 2);
  /** At which step each row was read last. */
  const read = new Int32Array(memory.buffer, 4 * starts.read, ROWS);
  function waitForOthers() {
    const round = Atomics.load(gate, 1);
    if (Atomics.add(gate, 0, 1) < THREADS - 1) {
      while (Atomics.load(gate, 1) === round) Atomics.wait(gate, 1, round);
      return;
    }
    Atomics.store(gate, 0, 0);
    Atomics.add(gate, 1, 1);
    Atomics.notify(gate, 1);
  }

  /** By what all threads found. */
  function change(from, to, rate, known) {
    for (let i = from; i < to; i++) {
      let wanted = 0;
      for (let at = starts.changes + i, t = 0; t < THREADS; t++, at += COUNT) {
        wanted += all[at];
        all[at] = 0;
      }
      const mean = MEAN * all[starts.means + i] + (1 - MEAN) * wanted;
      const square = SQUARE * all[starts.squares + i] + (1 - SQUARE) * wanted * wanted;
      all[starts.means + i] = mean;
      all[starts.squares + i] = square;
      all[starts.weights + i] -= (rate * mean) / (Math.sqrt(square / known) + 1e-8);
    }
  }
  const ofThread = (count) => [thread, thread + 1].map((part) => Math.floor((count * part) / THREADS));
  const [[firstRow, lastRow], [first, last]] = [ofThread(ROWS), ofThread(COUNT - SIZES.words)];
  /** Each thread changes its share of the weights. Words that nobody said stay as they are. */
  function changeShare(step, steps) {
    const rate = (RATE * (1 - step / steps) * Math.min(1, step / SLOW)) / (1 - MEAN ** step);
    const known = 1 - SQUARE ** step;
    for (let row = firstRow; row < lastRow; row++)
      if (read[row] === step) change(row * WORD, (row + 1) * WORD, rate, known);
    change(SIZES.words + first, SIZES.words + last, rate, known);
  }

  let step = 0;
  for (let round = 0; round < ROUNDS; round++) {
    const groups = inGroups(items, round);
    for (const group of groups) {
      step++;
      const share = 1 / group.reduce((sum, { words }) => sum + words.length, 0);
      for (const [i, item] of group.entries()) {
        if (i % THREADS !== thread) continue;
        const draw = random(item.chance);
        const { words, marks } = partOf(item, draw);
        const rows = words.map((word) => rowsByWord[word]);
        for (const row of rows.flat()) read[row] = step;
        learn(rows, marks, share, draw);
      }
      waitForOthers();
      changeShare(step, ROUNDS * groups.length);
      waitForOthers();
    }
  }
}

/** Small numbers by chance, so that not all of them learn the same. */
function begin(all, start) {
  const draw = random();
  for (const [name, at] of Object.entries(PLACES)) {
    const most = name === 'words' ? 0.2 : name.endsWith('Bias') ? 0 : 0.1;
    for (let i = 0; i < SIZES[name]; i++) all[start + at + i] = most * (2 * draw() - 1);
  }
}

/** `said`: the words of dictations, and the marks that may stand before each. Gives the network's matrices. */
export async function learnMarks(said) {
  const { starts, bytes } = memoryFor(THREADS);
  const pages = Math.ceil(bytes / 65536);
  const memory = new WebAssembly.Memory({ initial: pages, maximum: 16384, shared: true });
  const all = new Float32Array(memory.buffer);
  begin(all, starts.weights);
  // Numbers take less room than words, for each thread has its own.
  const vocabulary = [...new Set(said.flatMap(({ words }) => words))];
  const numbers = new Map(vocabulary.map((word, i) => [word, i]));
  const items = said
    .filter(({ words }) => words.length > 1 && words.length <= LONGEST)
    .map(({ words, marks }) => ({
      words: words.map((word) => numbers.get(word)),
      marks,
      key: hashOf(`${words.join(' ')} ${marks.join('')}`),
    }));
  await Promise.all(
    Array.from(
      { length: THREADS },
      (_, thread) =>
        new Promise((resolve, reject) =>
          new Worker(new URL(import.meta.url), {
            workerData: { ofMarks: { memory, starts, thread, items, vocabulary } },
          })
            .once('error', reject)
            .once('exit', resolve),
        ),
    ),
  );
  return Object.fromEntries(
    Object.entries(PLACES).map(([name, at]) => [
      name,
      Float32Array.from(all.subarray(starts.weights + at, starts.weights + at + SIZES[name])),
    ]),
  );
}

if (!isMainThread && workerData?.ofMarks) await learnInThread(workerData.ofMarks);
