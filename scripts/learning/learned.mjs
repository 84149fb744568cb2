import { normalSizes, templates } from './material.mjs';
import { absentIn, findingsAmong, nounsOf } from './nouns.mjs';
import { packed } from './packed.mjs';
import { learnPath } from './path.mjs';
import { learnQuality } from './quality.mjs';

/** What `src/report/placing/learned.json` holds. */
export function learned(examples, dictations) {
  const said = dictations.flatMap(({ remarks }) =>
    remarks.map(({ breaths, isNormal }) => ({ text: breaths.join(' '), isNormal })),
  );
  const judged = [...examples, ...said].filter(({ isNormal }) => isNormal !== undefined);
  const textsOf = (remarks) => remarks.map(({ text }) => text);
  const nouns = nounsOf(textsOf([...examples, ...said]));
  return {
    ...packed(learnPath(examples, dictations, templates), learnQuality(judged)),
    sizes: normalSizes(examples),
    nouns: nouns.join(' '),
    findings: findingsAmong(judged, nouns).join(' '),
    absent: absentIn(textsOf(judged.filter(({ isNormal }) => isNormal))).join(' '),
  };
}
