// Learns whether a remark says only that things are normal, by logistic regression.
import { PLACES, placeOf, qualityFeatures, tokensOf } from './material.mjs';
import { random } from './random.mjs';

const ROUNDS = 12;
const RATE = 0.3;
/** Of what a remark shows, so much is hidden each time, so that no single trait tells all. */
const HIDDEN = 0.3;

/** `remarks`: each with its text, and whether that is normal. Gives the weight of each place. */
export function learnQuality(remarks) {
  const read = remarks.map(({ text, isNormal }) => ({
    isNormal,
    features: qualityFeatures(tokensOf(text).map(({ word }) => word)).map(placeOf),
  }));
  const weights = new Float32Array(PLACES);
  const sums = new Float32Array(PLACES).fill(0.3);
  const draw = random();
  for (let round = 0; round < ROUNDS; round++)
    for (let n = 0; n < read.length; n++) {
      const { features, isNormal } = read[Math.floor(draw() * read.length)];
      const shown = features.filter(() => draw() >= HIDDEN);
      const score = shown.reduce((sum, feature) => sum + weights[feature], 0);
      const step = Number(isNormal) - 1 / (1 + Math.exp(-score));
      if (Math.abs(step) < 1e-3) continue;
      for (const feature of shown) {
        sums[feature] += step * step;
        weights[feature] += (RATE * step) / Math.sqrt(sums[feature]);
      }
    }
  return weights.map((weight) => weight * (1 - HIDDEN));
}
