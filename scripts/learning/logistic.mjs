// Learns to tell yes from no by what a case shows, by logistic regression.
import { PLACES } from './material.mjs';
import { adaGrad, averaged, eachOnce, hashOf, learnEach, shownOf } from './random.mjs';

const ROUNDS = 8;
const AVERAGED = 4;
/** So much of what a case shows is hidden each time, so that no single trait tells all. */
const DROPOUT = 0.3;

/** `cases`: the places of what each shows, whether it is a yes, and a text that tells it from others. Gives the weight of each of the `places`. */
export function learnAnswer(cases, places = PLACES) {
  const items = eachOnce(cases, ({ text, isYes, places }) => ({
    isYes,
    places: Int32Array.from(places),
    key: hashOf(text.toLowerCase()),
  }));
  const model = { weights: new Float32Array(places) };
  const adjust = adaGrad(model);
  function learn({ isYes, places }, draw) {
    const shown = shownOf(places, DROPOUT, draw);
    let score = 0;
    for (let i = 0; i < shown.length; i++) score += model.weights[shown[i]];
    const step = Number(isYes) - 1 / (1 + Math.exp(-score));
    if (Math.abs(step) > 1e-3) for (let i = 0; i < shown.length; i++) adjust.weights(shown[i], step);
  }
  const { weights } = averaged(model, { rounds: ROUNDS, last: AVERAGED }, (round) => learnEach(items, round, learn));
  return weights.map((weight) => weight * (1 - DROPOUT));
}
