// Learns which ready sentences a finding makes untrue, by logistic regression on that part of the finding which tells most.
import { createHash } from 'node:crypto';
import { readdirSync, readFileSync } from 'node:fs';
import { fileURLToPath } from 'node:url';
import { bundled, reportCode } from './code.mjs';
import { adaGrad, averaged, hashOf, random } from './random.mjs';
import { reports } from './sources.mjs';

const HERE = fileURLToPath(new URL('contradictions/', import.meta.url));
const CODE = `
  export * from './templates/contradictionTraits.ts';
  export { PLACES } from './placing/features.ts';
  export { isSegmentTitle } from './language/segments.ts';
`;
const { PLACES, UNTRUE, traitsOf, mostTold, isSegmentTitle } = await reportCode(CODE);

const ROUNDS = 16;
const AVERAGED = 10;
const DROPOUT = 0.4;
/** At first no part tells more than another. */
const WHOLE_ROUNDS = 2;

const texts = () =>
  readdirSync(HERE)
    .sort()
    .map((name) => readFileSync(HERE + name, 'utf8'));

const numbersIn = (text = '') => text.split(' ').filter(Boolean).map(Number);

/** The ready sentences that a line of a study's head holds. */
function readyIn(line) {
  const [, title, said] = /^\[([^\]]+)\] (.*)/.exec(line) ?? [];
  // The level tells of which segment a finding speaks.
  if (!title || isSegmentTitle(title)) return [];
  return Array.from(said.matchAll(/(\d+)=(.*?)(?= \d+=|$)/g), ([, number, sentence]) => ({
    number: Number(number),
    title,
    sentence,
  }));
}

/** «finding | sentences that it makes untrue | those that it leaves in doubt», by the numbers in the head of its study. */
function findingsIn(text) {
  let ready = [];
  return text.split('\n').flatMap((line) => {
    if (line.startsWith('# ')) ready = [];
    if (line.startsWith('[')) ready.push(...readyIn(line));
    if (line.startsWith('[') || !line.includes('|')) return [];
    const [finding, untrue, doubtful] = line.split('|').map((part) => part.trim());
    const beside = ready.filter(({ number }) => !numbersIn(doubtful).includes(number));
    return {
      finding,
      pairs: beside.map((one) => ({ finding, ...one, isUntrue: numbersIn(untrue).includes(one.number) })),
    };
  });
}

/** One finding in so many of each file is held back, to measure by. */
const HELD_BACK = 20;
const findings = () =>
  texts().flatMap((text) => findingsIn(text).map((one, i) => ({ ...one, isHeldBack: i % HELD_BACK === 0 })));

/** Of the ready sentences beside findings held back: how many percent of the untrue ones stay, and of the true ones go. */
export function figuresOf(contradiction) {
  const pairs = findings()
    .filter(({ isHeldBack }) => isHeldBack)
    .flatMap((one) => one.pairs);
  const isTaken = ({ finding, title, sentence }) => contradiction(finding, title, sentence) > UNTRUE;
  const percent = (some, isWrong) => Math.round((1000 * some.filter(isWrong).length) / some.length) / 10;
  return {
    untrueStay: percent(
      pairs.filter(({ isUntrue }) => isUntrue),
      (pair) => !isTaken(pair),
    ),
    trueGo: percent(
      pairs.filter(({ isUntrue }) => !isUntrue),
      isTaken,
    ),
  };
}

/** One whole report in so many tells enough. */
const REPORTS = 10;

/** «Остальные диски не изменены» tells that not all are normal. */
const OF_REST = /остальн|друг(?:ие|их|ой)/i;

/** What the reports say is normal beside a finding, that finding doesn't make untrue. */
function* pairsInReports() {
  const ready = new Map();
  let study = '';
  for (const line of texts().flatMap((text) => text.split('\n'))) {
    if (line.startsWith('# ')) study = line.slice(2);
    for (const one of line.startsWith('[') ? readyIn(line) : []) {
      if (!ready.has(study)) ready.set(study, new Map());
      ready.get(study).set(one.number, one);
    }
  }
  for (const [i, line] of reports().entries()) {
    if (line.startsWith('# ')) study = line.slice(2).trim();
    if (i % REPORTS || !line.includes('=]')) continue;
    const remarks = Array.from(line.matchAll(/\[([^\]]+)\]([^[]*)/g), ([, titles, said]) => ({
      titles: titles.replace(/[=+]/g, '').split('|'),
      isNormal: titles.includes('=') && !OF_REST.test(said),
      isFinding: !titles.includes('='),
      said: said.trim(),
    })).filter(({ titles }) => !/Заключение|Рекомендации/.test(titles.join()));
    const found = remarks.filter(({ isFinding }) => isFinding);
    const abnormal = new Set(remarks.flatMap(({ titles, isNormal }) => (isNormal ? [] : titles)));
    const normal = new Set(remarks.flatMap(({ titles }) => titles).filter((title) => !abnormal.has(title)));
    for (const one of ready.get(study)?.values() ?? [])
      if (normal.has(one.title)) for (const { said } of found) yield { finding: said, ...one, isUntrue: false };
  }
}

function learnedWeights(pairs) {
  const items = pairs.map(({ finding, title, sentence, isUntrue }) => ({
    isUntrue,
    traits: traitsOf(finding, title, sentence),
    key: hashOf(`${finding} ${title} ${sentence}`),
  }));
  const model = { weights: new Float32Array(PLACES) };
  const adjust = adaGrad(model);
  return averaged(model, { rounds: ROUNDS, last: AVERAGED }, (round) => {
    const order = items.map((item) => ({ item, key: hashOf(`${item.key} ${round}`) })).sort((a, b) => a.key - b.key);
    for (const { item, key } of order) {
      const draw = random(key);
      const { ready } = item.traits;
      const words = item.traits.words.map((places) => places.filter(() => draw() >= DROPOUT));
      const isWhole = item.isUntrue && round < WHOLE_ROUNDS;
      const told = mostTold({ ready, words: isWhole ? [words.flat()] : words }, model.weights);
      const step = Number(item.isUntrue) - 1 / (1 + Math.exp(-told.score));
      if (Math.abs(step) < 1e-3) continue;
      const shown = isWhole || (item.isUntrue && told.to === 0) ? words : words.slice(told.from, told.to);
      for (const place of [...ready, ...shown.flat()]) adjust.weights(place, step);
    }
  }).weights;
}

const STEP = 1 / 32;
const MOST = 127;

/** What `src/report/templates/contradictions.json` holds. */
export async function contradictions() {
  const pairs = findings()
    .flatMap((one) => (one.isHeldBack ? [] : one.pairs))
    .concat([...pairsInReports()]);
  const steps = Int8Array.from(learnedWeights(pairs), (weight) =>
    Math.max(-MOST, Math.min(MOST, Math.round(weight / STEP))),
  );
  return { of: await contradictionsDigest(), step: STEP, weights: Buffer.from(steps.buffer).toString('base64') };
}

/** Changes with all that decides what is learned. */
export async function contradictionsDigest() {
  const hash = createHash('sha256');
  for (const text of [...texts(), ...reports()]) hash.update(text);
  for (const code of [CODE, `export * from '${fileURLToPath(import.meta.url)}'`]) hash.update(await bundled(code));
  return hash.digest('hex').slice(0, 16);
}
