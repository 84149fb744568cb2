// How what was learned is written down: each weight as one letter, in steps that are fine enough.
export const STEP = 1 / 6;
const ZERO = 'O'.charCodeAt(0);
const MOST = 44;
/** The letter of the first title. */
const FIRST_TITLE = 'À'.charCodeAt(0);

const stepsOf = (weight) => Math.max(-MOST, Math.min(MOST, Math.round(weight / STEP)));
const letterOf = (steps) => String.fromCharCode(ZERO + steps);

export const bytes = (weights) => Buffer.from(Int8Array.from(weights, stepsOf).buffer).toString('base64');

/** What is learned of sections. «again» stands behind the titles. */
export function packedSections({ titles, model, traits }) {
  const ofWords = [...traits].flatMap(([trait, i]) => {
    const weights = [...titles.map((_, title) => model.words[i * titles.length + title]), model.again[i]];
    const told = weights.flatMap((weight, title) =>
      stepsOf(weight) ? [String.fromCharCode(FIRST_TITLE + title) + letterOf(stepsOf(weight))] : [],
    );
    return told.length ? [`${trait}\t${told.join('')}`] : [];
  });
  return {
    titles,
    begins: [...model.begins].map((value) => Number(value.toFixed(3))),
    words: ofWords.sort().join('\n'),
    holds: bytes(model.holds),
  };
}
