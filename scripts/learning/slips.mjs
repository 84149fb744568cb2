// Learns what somebody takes back while speaking: «в левой, ой, в правой почке». `slips.py` teaches a recurrent neural network which
// words go, and which take the place of others.
import { createHash } from 'node:crypto';
import { createWriteStream, existsSync, mkdtempSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { fileURLToPath } from 'node:url';
import { bundled, REPORT, reportCode } from './code.mjs';
import { random } from './random.mjs';
import { run, STEP } from './reading.mjs';
import { heardDictations } from './sources.mjs';

const CODE = `
  export * from './placing/saidAgain.ts';
  export * from './placing/wordTraits.ts';
  export { tokensOf } from './placing/features.ts';
`;
const OTHERS = `
  export { isForm, sideOf } from './placing/changedWords.ts';
  export { isOrdering } from './editor/orders.ts';
  export { asWritten } from './language/spelling.ts';
  export { traitsIn } from './placing/readingNetwork.ts';
  export { isFinding, isStructure } from './placing/learned.ts';
  export { alikeness, isWritten } from './placing/likeWords.ts';
  export { isAdjective, isPredicate, isPreposition } from './placing/wordForms.ts';
`;
const report = await reportCode(CODE + OTHERS);
const { isPreposition } = report;

const HERE = fileURLToPath(new URL('.', import.meta.url));

/** What becomes of a word, as in `src/report/placing/slips.ts`. */
const [STAYS, GOES, NEW, WRONG] = [0, 1, 2, 3];

/** The words of breaths, with what the program makes of each. */
const wordsIn = (breaths) =>
  breaths.flatMap((breath) => {
    const text = report.asWritten(breath);
    return report
      .tokensOf(text)
      .map(({ word, start, end }, i) => ({ word, said: text.slice(start, end).toLowerCase(), isPaused: !i }));
  });
const breathsOf = (line) => line.split(/ ?\/ ?/).filter(Boolean);

/** «Левой» for «слева», and «второй» for «вторая» */
function isLike({ said: one }, { said: other }) {
  const side = report.sideOf(one);
  return one === other || (side ? side === report.sideOf(other) : report.isForm(one, other));
}

/** A new word costs so much more than one that went, and a run of those a bit more. */
const [ADDED, RUN] = [3, 0.5];

/** The cheapest way from the words that were said to those that are meant: for each step whether a word stays, goes, or is added. */
function stepsBetween(said, meant) {
  const width = meant.length + 1;
  // Behind a word that went, and behind any other.
  const costs = [0, 1].map(() => new Float64Array((said.length + 1) * width).fill(Infinity));
  const ways = [0, 1].map(() => []);
  costs[0][0] = 0;
  const reach = (to, at, cost, way) => {
    if (cost >= costs[to][at]) return;
    costs[to][at] = cost;
    ways[to][at] = way;
  };
  for (let i = 0; i <= said.length; i++)
    for (let j = 0; j <= meant.length; j++)
      for (const last of [0, 1]) {
        const at = i * width + j;
        const cost = costs[last][at];
        if (said[i] && said[i].said === meant[j]?.said) reach(0, at + width + 1, cost, { step: 'stays', last, at });
        if (meant[j]) reach(0, at + 1, cost + ADDED, { step: 'added', last, at });
        if (said[i]) reach(1, at + width, cost + 1 + (last ? 0 : RUN), { step: 'goes', last, at });
      }
  const end = said.length * width + meant.length;
  const steps = [];
  let last = Number(costs[1][end] < costs[0][end]);
  for (let at = end; at; ) {
    const way = ways[last][at];
    steps.unshift(way.step);
    [at, last] = [way.at, way.last];
  }
  return steps;
}

/** What becomes of each word that was said, so that those stand that are meant; undefined where others are needed. */
function fatesOf(said, meant) {
  const fates = [];
  const added = [];
  let next = 0;
  for (const step of stepsBetween(said, meant)) {
    if (step === 'added') {
      const last = added.at(-1);
      if (last?.at === fates.length && last.to === next) last.to++;
      else added.push({ at: fates.length, from: next, to: next + 1 });
    } else fates.push(step === 'goes' ? GOES : STAYS);
    if (step !== 'goes') next++;
  }
  for (const { at, from, to } of added) {
    const words = meant.slice(from, to);
    let [start, end] = [at, at];
    while (fates[start - 1] === GOES) start--;
    while (fates[end] === GOES) end++;
    const isSaidAt = (place) =>
      (place >= end || place + words.length <= start) &&
      words.every((word, i) => fates[place + i] === GOES && isLike(said[place + i], word));
    const place = fates.findLastIndex((_, place) => isSaidAt(place));
    if (place < 0 || start === end) return undefined;
    fates.fill(NEW, place, place + words.length);
    for (let i = start; i < end; i++) if (fates[i] === GOES) fates[i] = WRONG;
  }
  return fates;
}

/** An order to the program is none, and a slip is put right soon. */
const MOST_BREATHS = 3;
const isChanged = ({ fate }) => fate !== STAYS;
const isSlip = (words) => {
  const [first, last] = [words.findIndex(isChanged), words.findLastIndex(isChanged)];
  const over = words.slice(first + 1, last + 1).filter(({ isPaused }) => isPaused).length;
  const asks = ({ fate, said }) => fate === GOES && report.isOrdering(said) && !/^(?:извин|прост|пиши)/.test(said);
  return over <= MOST_BREATHS && !words.some(asks);
};

/** One passage in so many of each file is held back, to measure by. */
const HELD_BACK = { slips: 20, corrections: 5 };

/** What doctors said, and behind «=» what may stand in the report. */
const passagesIn = (folder, isMeant = () => true) =>
  readdirSync(HERE + folder)
    .filter(isMeant)
    .sort()
    .flatMap((file) =>
      readFileSync(`${HERE}${folder}/${file}`, 'utf8')
        .trim()
        .split(/\n\n+/)
        .map((passage, i) => {
          const [said, ...meant] = passage.split('\n').map((line) => breathsOf(line.replace(/^= ?/, '')));
          return { said, meant, isHeldBack: (i + 1) % HELD_BACK[folder] === 0 };
        }),
    );

/** The words of passages, with what becomes of each. */
function* slipsIn(passages) {
  for (const passage of passages) {
    const said = wordsIn(passage.said);
    const fates = passage.meant.map((meant) => fatesOf(said, wordsIn(meant))).find(Boolean);
    const words = fates && said.map((word, i) => ({ ...word, fate: fates[i] }));
    if (words?.length && isSlip(words)) yield words;
  }
}

/** How many of the slips held back are put right, and changed into something else, and how many others stay as they were said, in percent. */
export function figuresOf(corrected) {
  const textOf = (breaths) =>
    wordsIn(breaths)
      .map(({ said }) => said)
      .join(' ');
  const read = passagesIn('slips')
    .filter(({ isHeldBack }) => isHeldBack)
    .map(({ said, meant }) => {
      const right = meant.map(textOf);
      const [was, is] = [said, corrected(said)].map(textOf);
      return { isSlip: !right.includes(was), isRight: right.includes(is), isChanged: is !== was };
    });
  const [slips, others] = [true, false].map((isSlip) => read.filter((one) => one.isSlip === isSlip));
  const percent = (all, suits) => Number(((100 * all.filter(suits).length) / all.length).toFixed(1));
  return {
    right: percent(slips, ({ isRight }) => isRight),
    wrong: percent(slips, ({ isRight, isChanged }) => isChanged && !isRight),
    kept: percent(others, ({ isRight }) => isRight),
  };
}

/** What is said before the right words, and behind them. */
const BEFORE =
  'нет, вернее, точнее, то есть, ой, ой нет, нет нет, простите, извините, да нет, тьфу, ох, виноват, пардон, хотя нет, а нет, стоп, нет погодите, я имею в виду, прошу прощения, хотел сказать, что я говорю, оговорился, ошиблась, господи, не то, ну нет, вру, а точнее, поправка'.split(
    ', ',
  );
const BEHIND =
  'вернее, точнее, то есть, конечно, простите, извините, оговорился, я имею в виду, ошиблась, прошу прощения, всё-таки, виноват, хотел сказать'.split(
    ', ',
  );

const VALUE = /\d|^с?(?:прав|лев)|^в(?:право|лево)$/;
const SIDES = { прав: 'лев', лев: 'прав' };
/** So alike are words that may be taken for each other, and of so many one is. */
const [ALIKE, MOST_ALIKE] = [0.6, 12];

/** For a word another one of its kind, by chance: «верхней» for «нижней», and 15 for 12. */
function mistakes(dictations, draw) {
  const times = new Map();
  for (const { said } of dictations.flat()) times.set(said, (times.get(said) ?? 0) + 1);
  const kindOf = (word) =>
    [report.isAdjective, report.isPredicate, report.isFinding, report.isStructure].map((is) => is(word)).join() +
    word.slice(-2);
  const ofKind = new Map();
  for (const [word, count] of times)
    if (count > 5 && word.length > 3 && !VALUE.test(word) && report.isWritten(word))
      ofKind.set(kindOf(word), [...(ofKind.get(kindOf(word)) ?? []), word]);
  const known = new Map();
  const likeOnes = (word) => {
    if (!known.has(word))
      known.set(
        word,
        (ofKind.get(kindOf(word)) ?? [])
          .filter((other) => other.slice(0, 5) !== word.slice(0, 5))
          .map((other) => ({ other, like: report.alikeness(word, other) ?? 0 }))
          .filter(({ like }) => like > ALIKE)
          .sort((a, b) => b.like - a.like)
          .slice(0, MOST_ALIKE)
          .map(({ other }) => other),
      );
    return known.get(word);
  };
  /** Another number for one of those in a word: «L3-L4» for «L4-L5», and 14 for 12. */
  const withOther = (said) =>
    said.replace(/\d+/g, (number) =>
      String(Math.max(1, Number(number) + (draw() < 0.5 ? 1 : -1) * Math.ceil(draw() ** 3 * 10))),
    );
  return ({ word, said }) => {
    const like = VALUE.test(said) ? [] : likeOnes(said);
    const other = /\d/.test(said)
      ? withOther(said)
      : VALUE.test(said)
        ? said.replace(/прав|лев/, (side) => SIDES[side])
        : like[Math.floor(draw() * like.length)];
    return other && other !== said ? { word: word.includes('§') ? word : other, said: other } : undefined;
  };
}

/** So many words somebody says before he notices. */
const LONGEST = 5;

/** A stretch of a dictation in which somebody slips; undefined where nothing in it can be mistaken. */
function slipMade(dictation, mistakenFor, draw) {
  const oneOf = (all) => all[Math.floor(draw() * all.length)];
  const starts = dictation.flatMap(({ isPaused }, i) => (isPaused ? i : []));
  const breath = Math.floor(draw() * starts.length);
  const [start, end] = [starts[breath], starts[breath + 1] ?? dictation.length];
  const from = start + Math.floor(draw() * (end - start));
  const to = Math.min(end, from + 1 + Math.floor(draw() * LONGEST));
  const right = dictation.slice(from, to);
  const places = right.flatMap((word, i) => (mistakenFor(word) ? i : []));
  const values = places.filter((i) => VALUE.test(right[i].said));
  const at = oneOf(values.length ? values : places);
  if (at === undefined || isPreposition(right.at(-1).said)) return undefined;

  const marked = (words, fate) => words.map((word) => ({ ...word, fate, isPaused: false }));
  const spoken = (text) => text.split(' ').map((said) => ({ word: said, said }));
  const wrong = right.map((word, i) => (i === at ? { ...word, ...mistakenFor(word) } : word));
  const isLater = draw() < 0.35;
  const [before, behind] = [draw() < 0.6, draw() < 0.3].map((isSaid, i) =>
    isSaid ? spoken(oneOf([BEFORE, BEHIND][i])) : [],
  );
  const put = [...marked(before, GOES), ...marked(right, STAYS), ...marked(behind, GOES)];
  const rest = dictation.slice(to, end);
  // «Киста в S4 11 мм, вернее, в S5», with the preposition or without it
  const first = at && isPreposition(right[at - 1].said) && draw() < 0.7 ? at - 1 : at;
  const later = [...marked(before, GOES), ...marked(right.slice(first, at + 1), NEW), ...marked(behind, GOES)];
  const now = isLater
    ? [
        ...wrong.map((word, i) => ({ ...word, fate: i >= first && i <= at ? WRONG : STAYS })),
        ...marked(rest, STAYS),
        ...later,
      ]
    : [...marked(wrong.slice(0, draw() < 0.6 ? at + 1 : wrong.length), GOES), ...put, ...marked(rest, STAYS)];
  if (isLater && before.length + behind.length === 0) return undefined;
  if (draw() < 0.2) (isLater ? later : put)[0].isPaused = true;
  now[0].isPaused = dictation[from].isPaused;
  const around = [starts[Math.max(0, breath - Math.floor(draw() * 4))], starts[breath + 1 + Math.floor(draw() * 4)]];
  return [...dictation.slice(around[0], from), ...now, ...dictation.slice(end, around[1])];
}

/** So many slips are made, each in a dictation without any. */
const MADE = 30000;

function* made(dictations) {
  const draw = random();
  const mistakenFor = mistakes(dictations, draw);
  for (let count = 0; count < MADE; ) {
    const words = slipMade(dictations[Math.floor(draw() * dictations.length)], mistakenFor, draw);
    if (!words) continue;
    yield words;
    count++;
  }
}

async function writeAll(file) {
  const numbers = new Map();
  const numberOf = (word) => {
    if (!numbers.has(word)) numbers.set(word, numbers.size);
    return numbers.get(word);
  };
  const out = createWriteStream(file);
  const write = (kind, words) =>
    out.write(
      `${JSON.stringify({
        kind,
        words: words.map(({ word }) => numberOf(word)),
        paused: words.map(({ isPaused }) => Number(isPaused)),
        again: report.againIn(words.map(({ said }) => said)),
        fates: words.map(({ fate = STAYS }) => fate),
      })}\n`,
    );
  for (const folder of Object.keys(HELD_BACK)) {
    const shown = passagesIn(folder, (name) => !name.startsWith('order')).filter(({ isHeldBack }) => !isHeldBack);
    for (const words of slipsIn(shown)) write(folder, words);
  }
  const dictations = heardDictations().map((line) => wordsIn(breathsOf(line)));
  for (const words of dictations) write('none', words);
  for (const words of made(dictations)) write('made', words);
  await new Promise((resolve) => out.end(resolve));
  return [...numbers.keys()].map((word) => report.traitsOf(word));
}

/** What `src/report/placing/learned-slips.json` holds. It goes on from what that has learned before. */
export async function learnSlips() {
  const folder = mkdtempSync(join(tmpdir(), 'quillora-slips-'));
  try {
    const [said, about, reading, weights] = ['said.jsonl', 'about.json', 'reading', 'weights'].map((name) =>
      join(folder, name),
    );
    const places = await writeAll(said);
    const pauses = [false, true].map(report.placeOfPause);
    writeFileSync(about, JSON.stringify({ step: STEP, titles: titlesOfReading(), pauses, places }));
    const weightsIn = (name) =>
      Buffer.from(JSON.parse(readFileSync(`${REPORT}placing/${name}.json`)).weights, 'base64');
    writeFileSync(reading, weightsIn('learned-reading'));
    if (existsSync(`${REPORT}placing/learned-slips.json`)) writeFileSync(weights, weightsIn('learned-slips'));
    await run('/usr/bin/python3', [join(HERE, 'slips.py'), said, about, reading, weights]);
    return { of: await slipsDigest(), step: STEP, weights: readFileSync(weights, 'base64') };
  } finally {
    rmSync(folder, { recursive: true });
  }
}

const titlesOfReading = () => JSON.parse(readFileSync(`${REPORT}placing/learned-reading.json`)).titles.length;

/** Changes with what the network sees of a word, and with what the reading knows of words. */
export async function slipsDigest() {
  const { weights } = JSON.parse(readFileSync(`${REPORT}placing/learned-reading.json`));
  return createHash('sha256')
    .update(await bundled(CODE))
    .update(report.traitsIn(Buffer.from(weights, 'base64')))
    .digest('hex')
    .slice(0, 16);
}
