import { once } from 'node:events';
import { Worker } from 'node:worker_threads';
import { normalSizes } from './material.mjs';
import { findingsAmong, nounsOf, rolesIn } from './nouns.mjs';
import { packed } from './packed.mjs';
import { learnQuality } from './quality.mjs';

const SEEDS = [1, 2, 3, 4];

/** What chance made of one run is no part of the average of several. */
async function learnPaths(examples, dictations) {
  const runs = await Promise.all(
    SEEDS.map(async (seed) => {
      const worker = new Worker(new URL('pathWorker.mjs', import.meta.url), {
        workerData: { examples, dictations, seed },
      });
      const [path] = await once(worker, 'message');
      return path;
    }),
  );
  const [first] = runs;
  for (const [part, values] of Object.entries(first.model))
    first.model[part] = values.map((_, i) => runs.reduce((sum, { model }) => sum + model[part][i], 0) / runs.length);
  return first;
}

/** «Печень и» by itself is neither normal nor a finding. */
const saysSomething = (text) => /\s/.test(text) && !text.endsWith(' и');

/** What `src/report/placing/learned.json` holds. */
export async function learned(examples, dictations) {
  const said = dictations.flatMap(({ remarks }) =>
    remarks.map(({ breaths, isNormal }) => ({ text: breaths.join(' '), isNormal })),
  );
  const judged = [...examples, ...said].filter(({ text, isNormal }) => isNormal !== undefined && saysSomething(text));
  const textsOf = (remarks) => remarks.map(({ text }) => text);
  const nouns = nounsOf(textsOf([...examples, ...said]));
  const { structures, absent } = rolesIn([...examples, ...said].filter(({ text }) => saysSomething(text)));
  return {
    ...packed(await learnPaths(examples, dictations), learnQuality(judged)),
    sizes: normalSizes(examples),
    nouns: nouns.join(' '),
    findings: findingsAmong(judged, nouns).join(' '),
    structures: structures.join(' '),
    absent: absent.join(' '),
  };
}
