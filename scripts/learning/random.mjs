// Chance that is the same in every run, and what all learning here has in common.
/** Numbers from 0 to 1, the same in every run. */
export function random(seed = 1) {
  let state = (seed % 2147483646) + 1;
  const next = () => {
    state = (state * 16807) % 2147483647;
    return state / 2147483647;
  };
  next();
  return next;
}

/** A whole number for a text. */
export function hashOf(text) {
  let hash = 0x811c9dc5;
  for (let i = 0; i < text.length; i++) hash = Math.imul(hash ^ text.charCodeAt(i), 0x01000193);
  hash = Math.imul(hash ^ (hash >>> 16), 0x85ebca6b);
  hash = Math.imul(hash ^ (hash >>> 13), 0xc2b2ae35);
  return (hash ^ (hash >>> 16)) >>> 0;
}

const RATE = 0.3;

/** AdaGrad: steps towards what is right, small ones where much was learned already. */
export function adaGrad(model) {
  return Object.fromEntries(
    Object.entries(model).map(([part, weights]) => {
      const known = new Float32Array(weights.length).fill(0.3);
      return [
        part,
        (at, step) => {
          known[at] += step * step;
          weights[at] += (RATE * step) / Math.sqrt(known[at]);
        },
      ];
    }),
  );
}

/** The weights of a model after its last rounds, on average: averaged stochastic gradient descent. */
export function averaged(model, { rounds, last }, learnRound) {
  const sums = Object.fromEntries(Object.entries(model).map(([part, { length }]) => [part, new Float32Array(length)]));
  for (let round = 0; round < rounds; round++) {
    learnRound(round);
    if (round < rounds - last) continue;
    for (const [part, values] of Object.entries(model))
      for (let i = 0; i < values.length; i++) if (values[i]) sums[part][i] += values[i] / last;
  }
  return sums;
}
