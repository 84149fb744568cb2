// Learns to tell yes from no by what a case shows, by logistic regression.
import { PLACES } from './material.mjs';
import { adaGrad, averaged, eachOnce, hashOf, random, shownOf } from './random.mjs';

const ROUNDS = 8;
const AVERAGED = 4;
/** So much of what a case shows is hidden each time, so that no single trait tells all. */
const DROPOUT = 0.3;

/** `cases`: the places of what each shows, whether it is a yes, and a text that tells it from others. Gives the weight of each of the `places`. */
export function learnAnswer(cases, places = PLACES) {
  const items = eachOnce(cases, ({ text, isYes, places }) => ({ isYes, places, key: hashOf(text.toLowerCase()) }));
  const model = { weights: new Float32Array(places) };
  const adjust = adaGrad(model);
  const { weights } = averaged(model, { rounds: ROUNDS, last: AVERAGED }, (round) => {
    const order = items.map((item) => ({ item, key: hashOf(`${item.key} ${round}`) })).sort((a, b) => a.key - b.key);
    for (const { item, key } of order) {
      const draw = random(key);
      const shown = shownOf(item.places, DROPOUT, draw);
      let score = 0;
      for (const place of shown) score += model.weights[place];
      const step = Number(item.isYes) - 1 / (1 + Math.exp(-score));
      if (Math.abs(step) > 1e-3) for (const place of shown) adjust.weights(place, step);
    }
  });
  return weights.map((weight) => weight * (1 - DROPOUT));
}
