// Learns which ready sentences a finding makes untrue, by logistic regression on that part of the finding which tells most.
import { createHash } from 'node:crypto';
import { readdirSync, readFileSync } from 'node:fs';
import { fileURLToPath } from 'node:url';
import { bundled, REPORT, reportCode } from './code.mjs';
import { adaGrad, averaged, hashOf, learnEach } from './random.mjs';
import { reports } from './sources.mjs';

const HERE = fileURLToPath(new URL('contradictions/', import.meta.url));
const TRAITS = "export * from './templates/contradictionTraits.ts';";
/** Of which sections a finding speaks was learned before. */
const PROGRAM = `
  ${TRAITS}
  export { contradiction } from './templates/contradiction.ts';
  export * from './templates/foundIn.ts';
  export { toldOfSegment } from './templates/segmentFindings.ts';
  export { segmentLevel } from './language/segments.ts';
  export { reportReader } from './placing/reportReader.ts';
  export { builtInTemplates } from './templates/builtIn.ts';
`;

const json = (path) => JSON.parse(readFileSync(`${REPORT}${path}.json`, 'utf8'));

/** More would tell rare words apart, and take more room. */
const PLACES = 2 ** 20;

const ROUNDS = 8;
const AVERAGED = 5;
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
  const [, title = '', said = ''] = /^\[([^\]]+)\] (.*)/.exec(line) ?? [];
  return Array.from(said.matchAll(/(\d+)=(.*?)(?= \d+=|$)/g), ([, number, sentence]) => ({
    number: Number(number),
    title,
    sentence,
  }));
}

/** «finding | sentences that it makes untrue | those that it leaves in doubt», by the numbers in the head of its study. */
function findingsIn(text) {
  let ready = [];
  let study = '';
  return text.split('\n').flatMap((line) => {
    if (line.startsWith('# ')) [ready, study] = [[], line.slice(2).trim()];
    if (line.startsWith('[')) ready.push(...readyIn(line));
    if (line.startsWith('[') || !line.includes('|')) return [];
    const [finding, untrue, doubtful] = line.split('|').map((part) => part.trim());
    const beside = ready.filter(({ number }) => !numbersIn(doubtful).includes(number));
    return {
      pairs: beside.map((one) => ({ study, finding, ...one, isUntrue: numbersIn(untrue).includes(one.number) })),
    };
  });
}

/** What the program knows of each pair: what of the finding counts, and how surely it speaks of the section. */
function asRead({ foundIn, concerns, reportReader, segmentLevel, toldOfSegment, builtInTemplates }, pairs) {
  const templates = new Map(builtInTemplates.map(({ id, sections }) => [id, sections]));
  const readers = new Map();
  const known = new Map();
  return pairs.flatMap((pair) => {
    const { study, finding, title } = pair;
    const level = segmentLevel(title);
    const sections = templates.get(study);
    const found = foundIn(finding);
    const told = level ? toldOfSegment('', found, level) : found;
    if (!sections || !told) return [];
    if (!readers.has(study)) readers.set(study, reportReader(sections));
    const key = `${study} ${finding}`;
    if (!known.has(key)) known.set(key, concerns(found, readers.get(study)));
    return { ...pair, finding: told, share: known.get(key)[sections.findIndex(({ t }) => t === title)] ?? 0 };
  });
}

/** One finding in so many of each file is held back, to measure by. */
const HELD_BACK = 20;
const findings = () =>
  texts().flatMap((text) => findingsIn(text).map((one, i) => ({ ...one, isHeldBack: i % HELD_BACK === 0 })));

/** Of the ready sentences beside findings held back: how many percent of the untrue ones stay unasked, and of the true ones go. */
export async function figures() {
  const program = await reportCode(PROGRAM);
  const { contradiction, DOUBTFUL, UNTRUE } = program;
  const heldBack = findings().filter(({ isHeldBack }) => isHeldBack);
  const pairs = asRead(
    program,
    heldBack.flatMap((one) => one.pairs),
  );
  const surely = ({ finding, title, sentence, share }) => contradiction(finding, title, sentence, share);
  const percent = (some, isWrong) => Math.round((1000 * some.filter(isWrong).length) / some.length) / 10;
  return {
    untrueStay: percent(
      pairs.filter(({ isUntrue }) => isUntrue),
      (pair) => surely(pair) <= DOUBTFUL,
    ),
    trueGo: percent(
      pairs.filter(({ isUntrue }) => !isUntrue),
      (pair) => surely(pair) > UNTRUE,
    ),
  };
}

/** One whole report in so many tells enough. */
const REPORTS = 4;

/** «Остальные диски не изменены» tells that not all are normal. */
const OF_REST = /остальн|друг(?:ие|их|ой)/i;

const stemsOf = (text) =>
  text
    .toLowerCase()
    .match(/[а-яё]{4,}/g)
    ?.map((word) => word.slice(0, 5)) ?? [];
/** «Конус обычный» says nothing of the roots, «почки обычные» tells of all that is ready on them. */
function isToldBy(remarks, { title, sentence }, ready) {
  const own = new Set(remarks.filter(({ titles }) => titles.includes(title)).flatMap(({ said }) => stemsOf(said)));
  const isTold = (text) => stemsOf(text).some((stem) => own.has(stem));
  return isTold(sentence) || !ready.some((other) => other.title === title && isTold(other.sentence));
}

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
    })).filter(({ titles }) => !titles.includes('Рекомендации'));
    const abnormal = new Set(remarks.flatMap(({ titles, isNormal }) => (isNormal ? [] : titles)));
    const normal = new Set(remarks.flatMap(({ titles }) => titles).filter((title) => !abnormal.has(title)));
    const known = [...(ready.get(study)?.values() ?? [])];
    for (const one of known)
      if (normal.has(one.title) && isToldBy(remarks, one, known))
        // «L3-L4 чисто» names the level, too.
        for (const { said, titles, isFinding } of remarks)
          if (isFinding || (/^Сегмент/.test(one.title) && titles.includes(one.title)))
            yield { study, finding: said, ...one, isUntrue: false };
  }
}

/** On average they are surer than one. */
const RUNS = 3;

function weightsOf(run, { stepsTo, traitsOf, mostTold }, pairs) {
  const items = pairs.map(({ finding, title, sentence, share, isUntrue }) => ({
    isUntrue,
    traits: traitsOf(finding, title, sentence, stepsTo(share)),
    key: hashOf(`${finding} ${title} ${sentence}`),
  }));
  const model = { weights: new Float32Array(PLACES) };
  const adjust = adaGrad(model);
  const learnRound = (round) =>
    learnEach(items, `${run} ${round}`, ({ isUntrue, traits }, draw) => {
      const { ready } = traits;
      const words = traits.words.map((places) => places.filter(() => draw() >= DROPOUT));
      const isWhole = isUntrue && round < WHOLE_ROUNDS;
      const told = mostTold({ ready, words: isWhole ? [words.flat()] : words }, model.weights);
      const step = Number(isUntrue) - 1 / (1 + Math.exp(-told.score));
      if (Math.abs(step) < 1e-3) return;
      const shown = isWhole || (isUntrue && told.to === 0) ? words : words.slice(told.from, told.to);
      for (const place of [...ready, ...shown.flat()]) adjust.weights(place & (PLACES - 1), step);
    });
  return averaged(model, { rounds: ROUNDS, last: AVERAGED }, learnRound).weights;
}

/** What one run learns. None needs another, so that each may have a thread of its own. */
export const learnRun = async ({ run, pairs }) => weightsOf(run, await reportCode(TRAITS), pairs);

const STEP = 1 / 32;
const MOST = 127;

/** What `src/report/templates/contradictions.json` holds. `learn` gives what `learnRun` learns. */
export async function contradictions(learn) {
  const said = findings().flatMap((one) => (one.isHeldBack ? [] : one.pairs));
  const pairs = asRead(await reportCode(PROGRAM), [...said, ...pairsInReports()]);
  const runs = await Promise.all(Array.from({ length: RUNS }, (_, run) => learn({ run, pairs })));
  const steps = Int8Array.from(runs[0], (_, place) => {
    const weight = Math.fround(runs.reduce((sum, weights) => sum + weights[place], 0) / RUNS);
    return Math.max(-MOST, Math.min(MOST, Math.round(weight / STEP)));
  });
  return { of: await contradictionsDigest(), step: STEP, weights: Buffer.from(steps.buffer).toString('base64') };
}

/** Changes with all that decides what is learned. */
export async function contradictionsDigest() {
  const hash = createHash('sha256');
  for (const text of [...texts(), ...reports()]) hash.update(text);
  hash.update(json('placing/learned').of);
  for (const code of [TRAITS, `export * from '${fileURLToPath(import.meta.url)}'`]) hash.update(await bundled(code));
  return hash.digest('hex').slice(0, 16);
}
