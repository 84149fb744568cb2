// Learns by logistic regression whether a remark belongs to a conclusion, from its words and those of the remarks before it.
import { reportCode } from './code.mjs';
import { learnAnswer } from './logistic.mjs';
import { ADVICE, CONCLUSION, PLACES, tokensOf } from './material.mjs';
import { bytes } from './packed.mjs';
import { eachOnce } from './random.mjs';
import { sourcesDigest } from './sources.mjs';

const CODE = "export * from './placing/contextTraits.ts'";
const { contextPlaces } = await reportCode(CODE);

const wordsOf = ({ breaths }) => tokensOf(breaths.join(' ')).map(({ word }) => word);
const isAmong =
  (...titles) =>
  ({ named }) =>
    titles.includes(named[0]);
const concludes = isAmong(CONCLUSION, ADVICE);
const describes = (remark) => !concludes(remark) && !isAmong('Исследование', 'Показания', 'Методика')(remark);

/** Each remark behind the first one, with what it shows. */
function inContext(remarks) {
  const before = [];
  return remarks.flatMap((remark) => {
    const words = wordsOf(remark);
    const places = contextPlaces(before, words);
    if (words.length) before.push(words);
    return before.length > 1 && words.length ? { remark, text: remark.breaths.join(' '), places } : [];
  });
}

const stemsOf = (remark) => wordsOf(remark).flatMap((word) => (/^[а-яa-z]{5}/.test(word) ? word.slice(0, 5) : []));

/** The finding of which most is said again in a conclusion. */
function findingOf(remarks, conclusion) {
  const stems = stemsOf(conclusion);
  const again = (remark) => stemsOf(remark).filter((stem) => stems.includes(stem)).length;
  return remarks.filter((one) => describes(one) && again(one)).sort((a, b) => again(b) - again(a))[0];
}

/** Some describe by diagnoses alone, and some tell only one finding before they conclude. */
function concluding({ remarks }) {
  const conclusions = remarks.filter(isAmong(CONCLUSION));
  const finding = conclusions.length && findingOf(remarks, conclusions[0]);
  return [
    ...(remarks.length > 2 ? inContext(remarks) : []),
    ...(finding ? inContext([finding, conclusions[0], ...remarks.filter(isAmong(ADVICE))]) : []),
  ]
    .map((one) => ({ ...one, isYes: concludes(one.remark) }))
    .concat(inContext(conclusions).map((one) => ({ ...one, text: `${one.text} `, isYes: false })));
}

/** What `src/report/placing/learned-context.json` holds. */
export async function context(dictations) {
  const learn = (cases) => bytes(learnAnswer(eachOnce([...dictations], cases).flat(), PLACES / 4));
  return {
    of: await contextDigest(),
    concludes: learn(concluding),
  };
}

export const contextDigest = () => sourcesDigest(CODE, 'context.mjs');
