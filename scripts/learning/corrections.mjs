// Learns what an order to change something means, and measures how well the program understands what a doctor takes back.
import { createHash } from 'node:crypto';
import { readdirSync, readFileSync } from 'node:fs';
import { basename } from 'node:path';
import { fileURLToPath } from 'node:url';
import { build } from 'esbuild';
import { REPORT, reportCode } from './code.mjs';
import { hashOf } from './random.mjs';
import { learnRanker } from './ranker.mjs';
import { heardReports, reports } from './sources.mjs';

const FOLDER = fileURLToPath(new URL('corrections/', import.meta.url));
const CODE = `
  export * from './editor/askedChanges.ts';
  export { ordinalIn, sideOf, wordsIn } from './placing/changedWords.ts';
  export { isFinding } from './placing/learned.ts';
  export { usual } from './editor/orders.ts';
  export { asWritten } from './language/spelling.ts';
`;

/** One passage in so many of each file is held back, to measure by. */
const HELD_BACK = 5;

/** Everyday slips, changes asked of the program, and those that were written to be hard. */
const kindOf = (file) => /^(?:flow|order|said)(?=-)/.exec(file)?.[0] ?? 'hard';

/** What was said, and behind «=» in lines of their own what may stand in the report. Between two breaths stands «/». */
const passages = () =>
  readdirSync(FOLDER)
    .sort()
    .flatMap((file) =>
      readFileSync(FOLDER + file, 'utf8')
        .trim()
        .split(/\n\n+/)
        .map((passage, i) => {
          const [said, ...meant] = passage.split('\n').map((line) => line.replace(/^= ?/, '').replaceAll(' / ', '\n'));
          return { kind: kindOf(file), said, meant, isHeldBack: i % HELD_BACK === HELD_BACK - 1 };
        }),
    );

const plain = (text) =>
  text
    .toLowerCase()
    .replaceAll('ё', 'е')
    .replace(/[^а-яa-z\d]+/g, ' ')
    .replace(/(?<![а-я])([вск])о(?![а-я])/g, '$1')
    .replace(/(?<=процент|градус)[а-я]+/g, '')
    .trim();

const percent = (some, suits) => Number(((100 * some.filter(suits).length) / some.length).toFixed(1));

/** For each kind percent of the slips held back that are put right, and that change into something else; and of what is none and stays as it was said. */
export function figuresOf(corrected) {
  const read = passages()
    .filter(({ isHeldBack }) => isHeldBack)
    .map(({ kind, said, meant }) => {
      const right = meant.map(plain);
      const [was, is] = [said, corrected(said)].map(plain);
      return { kind, isSlip: !right.includes(was), isRight: right.includes(is), isChanged: is !== was };
    });
  const figures = (kind) => {
    const own = read.filter((one) => one.kind === kind);
    const slips = own.filter(({ isSlip }) => isSlip);
    return {
      right: percent(slips, ({ isRight }) => isRight),
      wrong: percent(slips, ({ isRight, isChanged }) => isChanged && !isRight),
      kept: percent(
        own.filter(({ isSlip }) => !isSlip),
        ({ isRight }) => isRight,
      ),
    };
  };
  return { flow: figures('flow'), order: figures('order'), said: figures('said'), hard: figures('hard') };
}

const code = () => reportCode(CODE);

const spoken = (text, { asWritten }) =>
  text
    .split('\n')
    .map((breath) => asWritten(breath))
    .join('\n');
const textOfWords = (words) => words.map((word) => word.text).join(' ');
const textOf = (text, { wordsIn }) => textOfWords(wordsIn(text));

/** A passage up to the breath that changes something, as the program hears it. What was said later stands as it was said. */
function changeIn({ said, meant, ...passage }, report) {
  const breaths = spoken(said, report).split('\n');
  const all = meant.map((text) => textOf(spoken(text, report), report));
  if (all.includes(textOf(breaths.join('\n'), report))) return [];
  const leftBefore = (i) => {
    const rest = textOf(breaths.slice(i + 1).join('\n'), report);
    return all.flatMap((text) => (!rest ? text : text.endsWith(` ${rest}`) ? text.slice(0, -rest.length - 1) : []));
  };
  let at = breaths.length - 1;
  while (at > 1 && leftBefore(at - 1).length) at--;
  return at < 1
    ? []
    : [{ ...passage, told: breaths.slice(0, at).join('\n'), order: breaths[at], left: leftBefore(at) }];
}

/** «Исправь на 3 мм · надпочечники обычные» also teaches without what follows the order. */
function withoutRest({ told, order, left, ...passage }, report) {
  const [words, end] = [report.wordsIn(order), ` ${textOf(told, report).split(' ').at(-1)} `];
  const cut = words.findIndex(
    ({ start }, i) => i > 1 && left.every((text) => text.endsWith(end + textOf(order.slice(start), report))),
  );
  if (cut < 0) return { ...passage, told, order, left };
  const rest = textOf(order.slice(words[cut].start), report);
  return {
    ...passage,
    told,
    order: order.slice(0, words[cut].start).trim(),
    left: left.map((text) => text.slice(0, -rest.length - 1)),
  };
}

const ORDERS = fileURLToPath(new URL('orders/', import.meta.url));
const markedDictations = () =>
  readdirSync(ORDERS)
    .sort()
    .flatMap((file) => readFileSync(ORDERS + file, 'utf8').split('\n'));

/** One breath in so many of the marked dictations shows what changes nothing, where it could be meant so, and where hardly. */
const SHOWN = [4, 8];

/** One report in so many shows a breath with a value that changes none of those before. */
const REPORTS_SHOWN = 5;
const TELLS_VALUE = /\d|лев|прав|не |перв|втор|верх|ниж|сред/;

const fromReports = () =>
  [...reports(), ...heardReports()]
    .filter((line) => line.includes(' / ') && hashOf(line) % REPORTS_SHOWN === 0)
    .flatMap((line) => {
      const breaths = line.replace(/\[[^\]]*\] ?/g, '').split(/ ?\/ ?/);
      const places = breaths.flatMap((breath, at) => (at && TELLS_VALUE.test(breath) ? at : []));
      const at = places[hashOf(line) % places.length];
      return at ? { told: breaths.slice(Math.max(0, at - 12), at).join('\n'), order: breaths[at] } : [];
    });

/** Breaths that change nothing, with those before them. */
function unchanging(report, cues) {
  const dictated = markedDictations();
  const plainOf = (line) => line.replace(/\{[^}]*\}[a-z]+/g, ' ').trim();
  const fromDictations = dictated.flatMap((line, i) => {
    // Whatever is added elsewhere, the same are shown.
    const chance = hashOf(line);
    if (/^#|\}(?:edit|undo|size)/.test(line) || chance % SHOWN[0]) return [];
    const order = line.replace(/\}[a-z]+|[{<>]/g, '');
    if (chance % SHOWN[1] && !report.isMarked(order, cues)) return [];
    const before = dictated.slice(Math.max(0, i - 8), i);
    const told = before
      .slice(before.findLastIndex((one) => one[0] === '#') + 1)
      .map(plainOf)
      .filter(Boolean);
    return told.length ? { told: told.join('\n'), order } : [];
  });
  const fromPassages = passages().flatMap(({ said, meant, isHeldBack }, i) => {
    const breaths = said.split('\n');
    const at = 1 + (i % Math.max(1, breaths.length - 1));
    return isHeldBack || !meant.includes(said) || !breaths[at]
      ? []
      : { told: breaths.slice(0, at).join('\n'), order: breaths[at] };
  });
  return [...fromDictations, ...fromPassages, ...fromReports()].map(({ told, order }) => ({
    told: spoken(told, report),
    order: spoken(order, report),
    left: [],
  }));
}

/** What tells only that something changes: it neither stays in some form nor names what was said before. */
function cuesIn(orders, { isFinding, ordinalIn, sideOf, wordsIn }) {
  const [gone, all] = [new Map(), new Map()];
  const add = (times, word) => times.set(word, (times.get(word) ?? 0) + 1);
  for (const { told, order, left } of orders) {
    const others = wordsIn(`${told} ${left[0]}`).map(({ bare }) => bare);
    // «Седьмом» may become 7.
    const isSaid = (word) =>
      others.some((one) => one === word || (word.length > 3 && one.slice(0, 4) === word.slice(0, 4))) ||
      others.includes(String(ordinalIn(word)));
    for (const word of new Set(wordsIn(order).map(({ text }) => text))) {
      add(all, word);
      if (!isSaid(word)) add(gone, word);
    }
  }
  const isCue = ([word, times]) =>
    /^[а-я]+$/.test(word) && times > 3 && times / all.get(word) > 0.7 && !sideOf(word) && !isFinding(word);
  return [...new Set(['нет', 'не', 'а', 'это', 'на', ...[...gone].filter(isCue).map(([word]) => word)])].sort();
}

const leftBy = (words, { from, to, now, turn }) =>
  [...words.slice(0, from).map(({ text }) => text), ...now, ...words.slice(to, turn).map(({ text }) => text)].join(' ');

/** So many of the options of a breath show what isn't meant. */
const OPTIONS = 150;

/** What `src/report/editor/learned-changes.json` holds. */
export async function changes() {
  const report = await code();
  const { changesBy, isMarked, wordsIn } = report;
  const shown = passages().filter(({ isHeldBack }) => !isHeldBack);
  const changing = shown.flatMap((passage) => changeIn(passage, report)).map((one) => withoutRest(one, report));
  const orders = changing.filter(({ kind }) => kind === 'order');
  const cues = cuesIn(orders, report);
  const known = new Set(cues);
  /** What an order names has to be there: another dictation that doesn't speak of it holds nothing that it may mean. */
  const ofOthers = orders.flatMap(({ told, order }, i) => {
    const namedIn = (text) =>
      wordsIn(order).some(({ bare }) => bare.length > 3 && !known.has(bare) && text.includes(bare.slice(0, 4)));
    const other = orders[(i + 7) % orders.length].told;
    return namedIn(told) && !namedIn(other) ? [{ told: other, order, left: [], kind: 'order' }] : [];
  });
  function* items() {
    for (const { told, order, left, kind } of [...changing, ...ofOthers, ...unchanging(report, known)]) {
      if (left.length > 0 && kind !== 'order' && !isMarked(order, known)) continue;
      const words = wordsIn(`${told}\n${order}`);
      const all = changesBy(words, wordsIn(told).length, known).map((change) => ({
        change,
        isRight: left.length > 0 && left.includes(leftBy(words, change)),
      }));
      const few = Math.ceil(all.length / OPTIONS);
      const options = all
        .filter(({ isRight }, i) => isRight || i % few === 0)
        .map(({ change, isRight }) => ({ traits: change.traits(), isRight }));
      yield { options };
    }
  }
  return { of: await changesDigest(), cues, ...learnRanker(items()) };
}

/** How many of the breaths held back that change something do it rightly and wrongly, in percent. */
export async function figuresOfChanges(edited) {
  const report = await code();
  const read = passages()
    .filter(({ isHeldBack }) => isHeldBack)
    .flatMap((passage) => changeIn(passage, report))
    .map(({ kind, told, order, left }) => {
      const now = edited(told, order);
      return { kind, is: now === undefined ? 'asked' : left.includes(textOf(now, report)) ? 'right' : 'wrong' };
    });
  const share = (kind, is) =>
    percent(
      read.filter((one) => one.kind === kind),
      (one) => one.is === is,
    );
  return Object.fromEntries(
    ['order', 'flow', 'said', 'hard'].map((kind) => [
      kind,
      { right: share(kind, 'right'), wrong: share(kind, 'wrong') },
    ]),
  );
}

/** What learning finds is none of the code, and only these parts of it tell what a breath may mean. */
const LEARNED = {
  'placing/learned': ['nouns', 'findings', 'structures', 'absent'],
  'placing/learned-context': [],
  'placing/learned-reading': [],
  'placing/learned-words': ['size', 'words', 'vectors'],
  'editor/learned-orders': ['usual'],
};

/** Changes with all that it learns from. */
export async function changesDigest() {
  const hash = createHash('sha256');
  for (const { said, meant } of passages()) hash.update([said, ...meant].join('\n'));
  hash.update([...markedDictations(), ...reports(), ...heardReports()].join('\n'));
  for (const [path, parts] of Object.entries(LEARNED)) {
    const known = JSON.parse(readFileSync(`${REPORT}${path}.json`, 'utf8'));
    for (const part of parts) hash.update(String(known[part]));
  }
  const { outputFiles } = await build({
    stdin: { contents: `${CODE} export * from '${fileURLToPath(import.meta.url)}'`, resolveDir: REPORT },
    external: Object.keys(LEARNED).map((path) => `*/${basename(path)}.json`),
    bundle: true,
    write: false,
    format: 'esm',
    platform: 'node',
    packages: 'external',
    minifySyntax: true,
    minifyWhitespace: true,
  });
  hash.update(outputFiles[0].text);
  return hash.digest('hex').slice(0, 16);
}
