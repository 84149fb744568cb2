// Learns in which section a remark belongs, by multinomial logistic regression: what its words tell of each title, and what tells that it
// goes on about the section of the one before.
import { ADVICE, groupsOf, holdFeatures, PLACES, pairOf, placeOf } from './material.mjs';
import { adaGrad, averaged, eachOnce, hashOf, learnEach } from './random.mjs';

const ROUNDS = 6;
/** What it knows after the last rounds is averaged. */
const AVERAGED = 3;
/** So much of what a remark shows is hidden each time, so that no single trait tells all. Rare words often have to. */
const DROPOUT = 0.3;
/** A report may lack the section of a remark. */
const LACKING = 0.12;

const OTHERS = 'Дополнительно';
const STUDY = 'Исследование';
/** «МРТ коленного сустава» */
const NAME = 'Область исследования';
const SEGMENT = 'Сегмент';
/** What a report has no section for. */
const ELSEWHERE = '';
/** Every report may be told these. */
const ALWAYS = [OTHERS, STUDY, NAME, ADVICE];

const stemsOf = (title) => (title.toLowerCase().match(/[а-яёa-z]{3,}/g) ?? []).map((word) => word.slice(0, 5));

/** What the words of a remark show, each trait by its number. */
function traitsOf(words, numberOf) {
  const traits = new Set(words.flatMap((word, i) => [...groupsOf(word), ...(i ? pairOf(words[i - 1], word) : [])]));
  return [...traits].map(numberOf);
}

function numbering() {
  const numbers = new Map();
  return Object.assign(
    (name) => {
      if (!numbers.has(name)) numbers.set(name, numbers.size);
      return numbers.get(name);
    },
    { numbers },
  );
}

/** `remarks`: their words, the titles that suit, the template if there is one, and the titles of the remark before. */
export function learnSections(remarks, templates) {
  const titles = [
    ...new Set([...remarks.flatMap((remark) => remark.titles), ...templates.flatMap((one) => one.titles)]),
  ]
    .filter((title) => !ALWAYS.includes(title))
    .sort()
    .concat(ALWAYS, ELSEWHERE);
  const titleId = new Map(titles.map((title, i) => [title, i]));
  const elsewhere = titleId.get(ELSEWHERE);
  const traitId = numbering();
  const places = new Map(
    templates.map(({ id, titles: own }) => [id, [...new Set([...own, ...ALWAYS])].map((title) => titleId.get(title))]),
  );
  const holding = titles.map((_, title) => [...places].flatMap(([id, known]) => (known.includes(title) ? [id] : [])));
  const items = eachOnce(
    remarks.splice(0).filter(({ words }) => words.length),
    ({ words, titles: suited, isBeside, template, before }) => ({
      isBeside,
      traits: traitsOf(words, traitId),
      starts: before ? holdFeatures(before.words, before.titles[0], words).map(placeOf) : [],
      labels: suited.map((title) => titleId.get(title)),
      before: before?.titles.map((title) => titleId.get(title)) ?? [],
      template: template?.id,
      key: hashOf(`${template?.id} ${before?.words.join(' ')} ${words.join(' ')} ${suited}`),
    }),
  );

  const size = titles.length;
  const model = {
    words: new Float32Array(size * traitId.numbers.size),
    again: new Float32Array(traitId.numbers.size),
    holds: new Float32Array(PLACES),
    begins: new Float32Array(size),
  };
  const adjust = adaGrad(model);

  /** The titles that the remark may have in its report, and those that suit it there. */
  function choiceOf({ labels, template }, draw) {
    const possible = template ? [template] : holding[labels[0]];
    const known = places.get(possible[Math.floor(draw() * possible.length)]) ?? [];
    const chance = draw();
    // Whether it lacks one, nobody tells beforehand.
    if (chance >= LACKING && chance < 4 * LACKING) return { known: [...known, elsewhere], suited: labels };
    if (chance >= LACKING || labels.some((label) => [...ALWAYS, SEGMENT, 'Методика'].includes(titles[label])))
      return { known, suited: labels };
    const stems = labels.flatMap((label) => stemsOf(titles[label]));
    const left = known.filter(
      (title) => !labels.includes(title) && !stemsOf(titles[title]).some((stem) => stems.includes(stem)),
    );
    return { known: [...left, elsewhere], suited: [elsewhere] };
  }

  function learn(item, draw) {
    const { known, suited } = choiceOf(item, draw);
    if (!suited.some((title) => known.includes(title))) return;
    const traits = item.traits.filter(() => draw() >= DROPOUT);
    const starts = item.starts.filter(() => draw() >= DROPOUT);
    const last = item.before[Math.floor(draw() * item.before.length)] ?? -1;
    const scores = known.map((title) => {
      let score = model.begins[title];
      for (const trait of traits) score += model.words[trait * size + title];
      if (title === last) {
        for (const trait of traits) score += model.again[trait];
        for (const place of starts) score += model.holds[place];
      }
      return score;
    });
    const most = Math.max(...scores);
    const weights = scores.map((score) => Math.exp(score - most));
    const sumOf = (titlesOf) => weights.reduce((sum, weight, i) => sum + (titlesOf(known[i]) ? weight : 0), 0);
    const [all, right] = [sumOf(() => true), sumOf((title) => suited.includes(title))];
    known.forEach((title, i) => {
      const step = (suited.includes(title) ? weights[i] / right : 0) - weights[i] / all;
      if (Math.abs(step) < 1e-3 || Number.isNaN(step)) return;
      if (!item.isBeside) {
        adjust.begins(title, step);
        for (const trait of traits) adjust.words(trait * size + title, step);
      }
      if (title !== last) return;
      for (const trait of traits) adjust.again(trait, step);
      for (const place of starts) adjust.holds(place, step);
    });
  }

  const known = averaged(model, { rounds: ROUNDS, last: AVERAGED }, (round) => learnEach(items, round, learn));
  // All of it will be seen.
  for (const part of ['words', 'again', 'holds']) known[part] = known[part].map((value) => value * (1 - DROPOUT));
  return { titles, model: known, traits: traitId.numbers, places };
}
