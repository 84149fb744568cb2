// A small recurrent neural network that reads a dictation from both ends, step by step, and learns by stochastic gradient descent what
// to answer at each. `network.as` has the arithmetic.
import { readFileSync } from 'node:fs';
import { fileURLToPath } from 'node:url';
import { averaged, random } from './random.mjs';

export const NETWORK = fileURLToPath(new URL('./network.as', import.meta.url));

/** What is written of a step. */
const PARTS = [0, 1];
export const [ANSWERS, TRAITS] = PARTS;

const [RATE, START] = [0.04, 1e-3];

/** `sizes`: how many answers and places of traits there are, and how much of each a step, and how many steps a dictation may have. */
async function compiled(sizes) {
  // Those who only put networks together need no compiler, which takes seconds to load.
  const { main: compile } = await import('assemblyscript/asc');
  const source = Object.entries(sizes).map(([name, size]) => `export const ${name}: i32 = ${size};\n`);
  let binary;
  const { error, stderr } = await compile(
    ['network.ts', '--outFile', 'network.wasm', '-O3', '--enable', 'simd', '--noAssert', '--runtime', 'stub'],
    {
      readFile: (name) => (name === 'network.ts' ? source.join('') + readFileSync(NETWORK, 'utf8') : null),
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

/**
 * Learns from the dictations that `ofRound` gives for each round. `show(dictation, write, draw)` writes what is shown of it this
 * time, step by step: the `ANSWERS` that it may have, and its `TRAITS`. It gives the number of steps. `shown`: which share of the traits is shown, of those but `always`.
 */
export async function learnRecurrent(ofRound, show, { seed, rounds, last, sizes, shown, always }) {
  const { memory, learn, weights, squares, input, SIZE, UNITS, WEIGHTS, ENTRY } = await compiled(sizes);
  const { TRAIT_PLACES, MOST_ANSWERS, LONGEST } = sizes;
  const view = (Numbers, at, length) => new Numbers(memory.buffer, at, length);
  const model = view(Float32Array, weights, WEIGHTS);
  const entries = view(Int32Array, input, LONGEST * ENTRY);
  view(Float32Array, squares, WEIGHTS).fill(START);

  const draw = random(seed);
  const dense = TRAIT_PLACES * SIZE;
  for (let i = 0; i < dense; i++) model[i] = 0.1 * (2 * draw() - 1);
  for (let i = dense; i < WEIGHTS; i++) model[i] = (2 * draw() - 1) / Math.sqrt(2 * SIZE + 1);

  const starts = [0, MOST_ANSWERS].map((at) => at + PARTS.length);
  /** Writes those places that aren't hidden this time, behind what that part of the step has already. */
  function write(step, part, places, hide = 0) {
    const at = step * ENTRY;
    let next = at + starts[part] + entries[at + part];
    for (let i = 0; i < places.length; i++) if (!hide || draw() >= hide) entries[next++] = places[i];
    entries[at + part] = next - at - starts[part];
  }
  /** Before anything is written of a step. */
  write.begin = (step) => entries.fill(0, step * ENTRY, step * ENTRY + PARTS.length);
  const { known } = averaged({ known: model }, { rounds, last }, () => {
    for (const dictation of shuffled(ofRound(draw), draw)) learn(show(dictation, write, draw), RATE);
  });

  // All of it will be seen.
  const part = (from, length, share = 1) => known.subarray(from, from + length).map((weight) => weight * share);
  const traits = part(0, dense, shown);
  for (const place of always) traits.set(part(place * SIZE, SIZE), place * SIZE);
  const way = (2 * SIZE + 1) * 2 * SIZE;
  const units = (3 * SIZE + 1) * UNITS;
  return {
    traits: fineBytes(traits),
    ways: [0, 1].map((n) => rounded(part(dense + n * way, way))),
    units: rounded(part(dense + 2 * way, units)),
    tells: Array.from({ length: sizes.ANSWERS }, (_, answer) =>
      rounded(part(dense + 2 * way + units + answer * (UNITS + 1), UNITS + 1)),
    ),
  };
}

function shuffled(list, draw) {
  const all = [...list];
  for (let i = all.length - 1; i > 0; i--) {
    const j = Math.floor(draw() * (i + 1));
    [all[i], all[j]] = [all[j], all[i]];
  }
  return all;
}

/** How finely the weights of traits are kept. */
export const STEP = 1 / 48;
const fineBytes = (weights) =>
  Buffer.from(
    Int8Array.from(weights, (weight) => Math.max(-127, Math.min(127, Math.round(weight / STEP)))).buffer,
  ).toString('base64');
const rounded = (weights) => Array.from(weights, (weight) => Number(weight.toFixed(3))).join(' ');
