// npm run gravity: learns from the conclusions of the reports in scripts/learning/ which findings are the graver ones: they are
// told first, and lead to an oncologist, a biopsy or help at once.
import { readdirSync, readFileSync, writeFileSync } from 'node:fs';
import { reportCode } from './learning/code.mjs';

const { stem, wordsOf, isFinding } = await reportCode(`
  export { stem } from './drafting/pieces/words.ts';
  export { wordsOf } from './placing/words.ts';
  export { isFinding } from './placing/learned.ts';
`);
/** As `src/report/assistant/gravity.ts` looks them up. */
const rootOf = (word) => stem(word).replace(/(?<=^[а-я]{3,4})[аяыиуюоеьй]$/, '');

const FOLDER = new URL('learning/reports/', import.meta.url);
const GRAVE = /онколог|биопси|срочн|экстренн|неотложн|госпитализ/i;
/** So many reports in which nothing tells of a finding count beside those that have it. */
const DOUBT = 3;
const ROUNDS = 60;

const conclusions = readdirSync(FOLDER)
  .sort()
  .flatMap((name) => readFileSync(new URL(name, FOLDER), 'utf8').split('\n'))
  .map((line) => [...line.matchAll(/\[Заключение[^\]]*\]([^[]*)/g)].map(([, sentence]) => sentence))
  .filter((sentences) => sentences.length);
const known = new Set(conclusions.flat().flatMap(wordsOf).filter(isFinding).map(rootOf));
const findingsIn = (sentence) =>
  new Set(
    wordsOf(sentence)
      .map(rootOf)
      .filter((word) => known.has(word)),
  );

const counter = () => new Map([...known].map((word) => [word, 0]));
const add = (counts, word, by = 1) => counts.set(word, counts.get(word) + by);

/** How much likelier a conclusion that begins with the finding asks for such help. */
function urgency() {
  const [all, grave] = [counter(), counter()];
  for (const sentences of conclusions)
    for (const word of findingsIn(sentences[0])) {
      add(all, word);
      if (GRAVE.test(sentences.join())) add(grave, word);
    }
  const sum = (counts) => [...counts.values()].reduce((a, b) => a + b);
  const usual = sum(grave) / sum(all);
  const odds = (share) => Math.log(share / (1 - share));
  return (word) => odds((grave.get(word) + DOUBT * usual) / (all.get(word) + DOUBT)) - odds(usual);
}

/** The Bradley–Terry model: a finding beats those that are told after it. */
function precedence() {
  const [wins, games] = [counter(), new Map()];
  for (const sentences of conclusions) {
    const findings = sentences.map(findingsIn);
    findings.forEach((before, i) => {
      for (const after of findings.slice(i + 1))
        for (const a of before)
          for (const b of after) {
            if (before.has(b) || after.has(a)) continue;
            add(wins, a);
            games.set(`${a} ${b}`, (games.get(`${a} ${b}`) ?? 0) + 1);
          }
    });
  }
  let strength = new Map([...known].map((word) => [word, 1]));
  for (let round = 0; round < ROUNDS; round++) {
    const met = new Map([...known].map((word) => [word, (2 * DOUBT) / (strength.get(word) + 1)]));
    for (const [pair, count] of games) {
      const [a, b] = pair.split(' ');
      const share = count / (strength.get(a) + strength.get(b));
      add(met, a, share);
      add(met, b, share);
    }
    strength = new Map([...known].map((word) => [word, (wins.get(word) + DOUBT) / met.get(word)]));
  }
  return (word) => Math.log(strength.get(word));
}

const [urgencyOf, precedenceOf] = [urgency(), precedence()];
const gravity = [...known].sort().map((word) => [word, Number((urgencyOf(word) + precedenceOf(word)).toFixed(1))]);
const told = Object.fromEntries(gravity.filter(([, value]) => value));
writeFileSync('src/report/assistant/gravity.json', `${JSON.stringify(told, null, 1)}\n`);
console.log(`${Object.keys(told).length} findings`);
