// Learns to cut dictations into remarks and to find the section of each, as a conditional random field: what words tell of
// sections, what the words around a gap tell of its being the end of a remark, and which words go on about the last section.
import { gapFeatures, groupsOf, PLACES, pairOf, placeOf, tokensOf } from './material.mjs';
import { random } from './random.mjs';

const ROUNDS = 12;
/** What it knows after the last rounds is averaged. */
const AVERAGED = 8;
const RATE = 0.3;
/** Of what a dictation shows, so much is hidden each time, so that no single trait tells all. Rare words often have to. */
const HIDDEN = { words: 0.2, gaps: 0.4 };
/** Of so many examples each round puts one into made-up dictations, which show more words in more surroundings. */
const SHARE_OF_EXAMPLES = 2;
const REMARKS_TOGETHER = 3;

/**
 * Titles are compared by exact spelling. Every template gets this one and the next two as
 * candidates, even where it doesn't list them.
 */
const OTHERS = 'Дополнительно';
const STUDY = 'Исследование';
/** «МРТ коленного сустава» */
const NAME = 'Область исследования';
/** What a report has no section for. */
const ELSEWHERE = '';

/**
 * The first five letters of each word of three or more, so that inflected forms meet: «МРТ
 * коленного сустава» gives мрт, колен and суста. A title without such words gives an empty list.
 */
const stemsOf = (title) => (title.toLowerCase().match(/[а-яёa-z]{3,}/g) ?? []).map((word) => word.slice(0, 5));

/**
 * Numbers names from 0 in the order they first come. Asking for an unknown name adds it, so
 * whatever is sized by the count has to wait until the last name is in.
 */
function numbering() {
  const numbers = new Map();
  const numberOf = (name) => {
    if (!numbers.has(name)) numbers.set(name, numbers.size);
    return numbers.get(name);
  };
  return Object.assign(numberOf, { numbers });
}

export function learnPath(examples, dictations, templates, seed) {
  const wordId = numbering();
  const titleId = numbering();
  for (const { title } of examples) titleId(title);
  for (const { titles } of templates) titles.forEach(titleId);
  for (const title of [OTHERS, STUDY, NAME, ELSEWHERE]) titleId(title);
  // A title's place in this list is its number, and the rows of the model follow it, so the titles
  // of examples and templates are numbered first.
  const titles = [...titleId.numbers.keys()];

  // Groups and pairs share one numbering, and so one row of weights for each section. The first
  // word has no pair, as nothing stands before it.
  const read = (words) => ({
    words,
    groups: words.map((word) => groupsOf(word).map(wordId)),
    pairs: words.map((word, i) => (i ? pairOf(words[i - 1], word).map(wordId) : [])),
  });
  const wordsOf = (text) => tokensOf(text).map(({ word }) => word);
  const gapsOf = ({ words, paused }) => {
    const breaths = paused.flatMap((isPaused, i) => (isPaused ? [i] : []));
    return words.map((_, i) => (i ? gapFeatures(words, breaths, i).map(placeOf) : []));
  };

  const places = templates.map(({ id, titles: own }) => {
    const candidates = [...new Set([...own, OTHERS, STUDY, NAME])].map(titleId);
    const stems = new Set(own.flatMap((title) => (title === OTHERS ? [] : stemsOf(title))));
    // Sections from which a remark may be borrowed as one that this template has no place for. A
    // title that shares a stem with one of its own is left out, since its remarks could well
    // belong here.
    const foreign = titles.flatMap((title, i) =>
      candidates.includes(i) || !title || title === 'Сегмент' || stemsOf(title).some((stem) => stems.has(stem))
        ? []
        : [i],
    );
    return { id, candidates, foreign };
  });

  const said = dictations.map(({ template, remarks }) => {
    const item = { words: [], labels: [], begins: [], paused: [] };
    for (const { titles: suited, breaths, afterBreath } of remarks)
      for (const [b, breath] of breaths.entries())
        for (const [w, word] of wordsOf(breath).entries()) {
          item.words.push(word);
          item.labels.push(suited.map(titleId));
          // Only the first word of the first breath begins a remark, while the first word of any
          // later breath is paused. Breaths of 3 and 2 words give a beginning at 0 and a pause at
          // 3, and a pause at 0 only with afterBreath.
          item.begins.push(!b && !w);
          item.paused.push(!w && (b > 0 || afterBreath));
        }
    const { candidates } = places.find(({ id }) => id === template.id);
    return { ...item, ...read(item.words), gaps: gapsOf(item), candidates };
  });

  const phrases = examples.map(({ title, text }) => ({ title: titleId(title), ...read(wordsOf(text)) }));
  const byTitle = titles.map((_, i) => phrases.filter(({ title, words }) => title === i && words.length));
  const byPlace = places.map(({ candidates }) => candidates.flatMap((title) => byTitle[title]));

  // In words, the weight of a trait for a title stands at title * size + id. The arrays are made
  // only now because all words have to be numbered before their length is known.
  const model = {
    words: new Float32Array(titles.length * wordId.numbers.size),
    again: new Float32Array(wordId.numbers.size),
    gaps: new Float32Array(PLACES),
    holds: new Float32Array(PLACES),
    begins: new Float32Array(titles.length),
    cut: new Float32Array(1),
    stays: new Float32Array(1),
  };
  const draw = random(seed);
  const pick = (list) => list[Math.floor(draw() * list.length)];

  /** Examples of one template run together, now and then with one that it has no section for. */
  function madeUp() {
    const at = Math.floor(draw() * places.length);
    const { candidates, foreign } = places[at];
    const item = { words: [], labels: [], begins: [], paused: [], groups: [], pairs: [] };
    let lacks = draw() < 0.1;
    for (let n = 0; n < REMARKS_TOGETHER; n++) {
      let phrase = pick(byPlace[at]);
      let { title } = phrase;
      const others = draw() < 0.12 ? byTitle[pick(foreign)] : [];
      if (others.length) {
        phrase = pick(others);
        title = titleId(ELSEWHERE);
        lacks = true;
      }
      const afterBreath = draw() < 0.6;
      phrase.words.forEach((word, i) => {
        item.words.push(word);
        item.labels.push([title]);
        item.begins.push(!i);
        item.paused.push(i ? draw() < 0.1 : afterBreath);
        item.groups.push(phrase.groups[i]);
        // The pairs were read within the phrase, so its first word has none with the remark
        // before; the gaps are read from the joined words below.
        item.pairs.push(phrase.pairs[i]);
      });
    }
    return {
      ...item,
      gaps: gapsOf(item),
      candidates: lacks ? [...candidates, titleId(ELSEWHERE)] : candidates,
    };
  }

  /** A dictation whose report lacks one of the sections. */
  function lacking(item) {
    const gone = pick(item.candidates);
    if (draw() > 0.15 || [OTHERS, STUDY, NAME, 'Сегмент', 'Методика'].includes(titles[gone])) return item;
    const stems = stemsOf(titles[gone]);
    // Sections that share a stem with the one taken away go too, or they would catch its remarks.
    // A word keeps the labels that are left, and gets ELSEWHERE only if none is.
    const isLeft = (title) => title !== gone && !stemsOf(titles[title]).some((stem) => stems.includes(stem));
    const elsewhere = titleId(ELSEWHERE);
    const labels = item.labels.map((suited) => {
      const left = suited.filter(isLeft);
      return left.length ? left : [elsewhere];
    });
    return { ...item, labels, candidates: [...item.candidates.filter(isLeft), elsewhere] };
  }

  const rounds = [];
  for (let round = 0; round < ROUNDS; round++) {
    const count = Math.floor((examples.length * SHARE_OF_EXAMPLES) / REMARKS_TOGETHER);
    const items = [...said.map(lacking), ...Array.from({ length: count }, madeUp)];
    for (let i = items.length - 1; i > 0; i--) {
      const j = Math.floor(draw() * (i + 1));
      [items[i], items[j]] = [items[j], items[i]];
    }
    rounds.push(items);
  }
  const adjust = adjuster(model);
  const shown = (traits, hidden) => traits.map((ids) => ids.filter(() => draw() >= hidden));
  const sum = Object.fromEntries(Object.entries(model).map(([part, { length }]) => [part, new Float32Array(length)]));
  rounds.forEach((items, round) => {
    for (const { groups, pairs, gaps, ...item } of items)
      learn(
        {
          ...item,
          groups: shown(groups, HIDDEN.words),
          pairs: shown(pairs, HIDDEN.words),
          gaps: shown(gaps, HIDDEN.gaps),
        },
        model,
        adjust,
        wordId.numbers.size,
      );
    // With 12 rounds and 8 averaged, rounds 0 to 3 only train, and 4 to 11 each add an eighth of
    // every weight.
    if (round < ROUNDS - AVERAGED) return;
    for (const [part, values] of Object.entries(model))
      values.forEach((value, i) => {
        sum[part][i] += value / AVERAGED;
      });
  });
  Object.assign(model, sum);
  // All of it will be seen.
  const seen = { words: HIDDEN.words, again: HIDDEN.words, gaps: HIDDEN.gaps, holds: HIDDEN.gaps };
  // Training saw on average 0.8 of the word traits and 0.6 of the gap traits, so their weights
  // shrink by as much to keep the sums at the same height. The parts begins, cut and stays were
  // never hidden and remain as they are.
  for (const [part, hidden] of Object.entries(seen)) model[part] = model[part].map((value) => value * (1 - hidden));
  return { titles, model, words: [...wordId.numbers.keys()] };
}

/** Small steps where much was learned already. */
function adjuster(model) {
  // Starting at 0.5 avoids a division by zero and tames the first step: a step of 1 moves a weight
  // by 0.3 / √1.5, about 0.24, and the next one by 0.3 / √2.5, about 0.19.
  const sums = Object.fromEntries(
    Object.entries(model).map(([part, { length }]) => [part, new Float32Array(length).fill(0.5)]),
  );
  return (part, at, step) => {
    if (step > -1e-3 && step < 1e-3) return;
    sums[part][at] += step * step;
    model[part][at] += (RATE * step) / Math.sqrt(sums[part][at]);
  };
}

/** What the model makes of each word: for each candidate, for going on about the last section, for a new remark. */
function scoresOf({ words, groups, pairs, gaps, candidates }, model, size) {
  const count = candidates.length;
  const scores = {
    alone: new Float64Array(words.length * count),
    withLast: new Float64Array(words.length * count),
    again: new Float64Array(words.length),
    cut: new Float64Array(words.length),
    hold: new Float64Array(words.length),
  };
  words.forEach((_, i) => {
    candidates.forEach((title, c) => {
      for (const id of groups[i]) scores.alone[i * count + c] += model.words[title * size + id];
      for (const id of pairs[i]) scores.withLast[i * count + c] += model.words[title * size + id];
    });
    for (const id of groups[i]) scores.again[i] += model.again[id];
    scores.cut[i] = model.cut[0];
    scores.hold[i] = model.stays[0];
    for (const id of gaps[i]) {
      scores.cut[i] += model.gaps[id];
      scores.hold[i] += model.holds[id];
    }
  });
  return scores;
}

/**
 * How probable each section is for each word, and each cut, over all paths; with `known` only over those that agree with the
 * marks. A word's state is its section, and whether its remark goes on about the section of the one before.
 */
function marginals(item, scores, model, known) {
  const { words, labels, begins, candidates } = item;
  const [length, count] = [words.length, candidates.length];
  // Each candidate c has two states side by side: 2c for a remark that turned to its section, 2c +
  // 1 for one that goes on about the section of the remark before.
  const states = 2 * count;
  // Weights of the ways into a word: further in the same remark, a new remark on another section,
  // a new remark on the same one. A way left at 0 is forbidden.
  const goesOn = new Float64Array(length * states);
  const turns = new Float64Array(length * count);
  const stays = new Float64Array(length * count);
  for (let i = 0; i < length; i++) {
    const at = i * count;
    let most = -Infinity;
    for (let c = 0; c < count; c++)
      most = Math.max(most, scores.alone[at + c] + Math.max(scores.withLast[at + c], model.begins[candidates[c]]));
    // Taking the same amount from all ways into a word changes no probability but keeps the
    // exponentials small. A cut of 3 takes 3 from going on and leaves 0 for beginning; a cut of -2
    // leaves 0 and -2.
    const scale = Math.max(0, scores.cut[i]);
    for (let c = 0; c < count; c++) {
      if (known && !labels[i].includes(candidates[c])) continue;
      const score = scores.alone[at + c] - most;
      if (i > 0 && !(known && begins[i])) {
        const joined = score + scores.withLast[at + c] - scale;
        goesOn[i * states + 2 * c] = Math.exp(joined);
        goesOn[i * states + 2 * c + 1] = Math.exp(joined + scores.again[i]);
      }
      if (!known || begins[i]) {
        const begun = score + model.begins[candidates[c]] + (i ? scores.cut[i] - scale : 0);
        turns[at + c] = Math.exp(begun);
        if (i) stays[at + c] = Math.exp(begun + scores.hold[i] + scores.again[i]);
      }
    }
  }
  const before = new Float64Array(length * states);
  const behind = new Float64Array(length * states).fill(1, (length - 1) * states);
  const sums = new Float64Array(length);
  for (let i = 0; i < length; i++) {
    for (let c = 0; c < count; c++) {
      const [plain, again] = [i * states + 2 * c, i * states + 2 * c + 1];
      if (!i) before[plain] = turns[c];
      else {
        // The shares of the word before sum to 1, so 1 - same is what all other sections hold,
        // without a loop over them. With 0.7 on this section, 0.3 may turn to it and 0.7 may stay
        // on it.
        const same = before[plain - states] + before[again - states];
        before[plain] = before[plain - states] * goesOn[plain] + (1 - same) * turns[i * count + c];
        before[again] = before[again - states] * goesOn[again] + same * stays[i * count + c];
      }
      sums[i] += before[plain] + before[again];
    }
    // Keeps long dictations from underflowing, and makes the shares sum to 1 as the next word
    // needs. If no path agrees with the marks, the sum is 0 and NaN spreads, which learn checks
    // for.
    for (let s = i * states; s < (i + 1) * states; s++) before[s] /= sums[i];
  }
  const turned = new Float64Array(length * count);
  const stayed = new Float64Array(length * count);
  for (let i = length - 1; i > 0; i--) {
    let all = 0;
    for (let c = 0; c < count; c++) all += turns[i * count + c] * behind[i * states + 2 * c];
    for (let c = 0; c < count; c++) {
      const [plain, again] = [i * states + 2 * c, i * states + 2 * c + 1];
      const own = turns[i * count + c] * behind[plain];
      const stay = stays[i * count + c] * behind[again];
      // Here all - own stands for turning to any other section. Dividing by the sum from the
      // forward pass makes before times behind a probability outright.
      behind[plain - states] = (goesOn[plain] * behind[plain] + all - own + stay) / sums[i];
      behind[again - states] = (goesOn[again] * behind[again] + all - own + stay) / sums[i];
      const same = before[plain - states] + before[again - states];
      turned[i * count + c] = ((1 - same) * own) / sums[i];
      stayed[i * count + c] = (same * stay) / sums[i];
    }
  }
  for (let c = 0; c < count; c++) turned[c] = before[2 * c] * behind[2 * c];
  return { states: before.map((share, s) => share * behind[s]), turned, stayed };
}

/** One step towards the marks. */
function learn(item, model, adjust, size) {
  const { words, groups, pairs, gaps, candidates } = item;
  if (!words.length) return;
  const scores = scoresOf(item, model, size);
  // The gradient of a conditional random field: how often a trait counts over the paths that agree
  // with the marks, less how often it counts over all paths.
  const found = marginals(item, scores, model, false);
  const wanted = marginals(item, scores, model, true);
  if (Number.isNaN(found.states[0]) || Number.isNaN(wanted.states[0])) return;
  const count = candidates.length;
  words.forEach((_, i) => {
    let [again, cut, stays] = [0, 0, 0];
    candidates.forEach((title, c) => {
      const [state, at] = [2 * (i * count + c), i * count + c];
      const stay = wanted.stayed[at] - found.stayed[at];
      // This holds both kinds of beginning, since marginals adds begins and cut to both; stay
      // alone answers for the hold.
      const begun = wanted.turned[at] - found.turned[at] + stay;
      const onAgain = wanted.states[state + 1] - found.states[state + 1];
      const section = wanted.states[state] - found.states[state] + onAgain;
      again += onAgain;
      cut += begun;
      stays += stay;
      for (const id of groups[i]) adjust('words', title * size + id, section);
      adjust('begins', title, begun);
      // Pairs count only where the remark goes on, as in marginals, so the share of paths that
      // begin a remark here is taken off.
      for (const id of pairs[i]) adjust('words', title * size + id, section - begun);
    });
    if (!i) return;
    for (const id of groups[i]) adjust('again', id, again);
    for (const id of gaps[i]) {
      adjust('gaps', id, cut);
      adjust('holds', id, stays);
    }
    adjust('cut', 0, cut);
    adjust('stays', 0, stays);
  });
}
