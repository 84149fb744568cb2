// Chance that is the same in every run, and what all learning here has in common.
/** Numbers from 0 to 1, the same in every run. */
export function random(seed = 1) {
  let state = (seed % 2147483646) + 1;
  const next = () => {
    // 16807 times the last one, modulo 2^31 - 1, by steps that fit into 32 bits.
    const high = (state / 127773) | 0;
    state = 16807 * (state - high * 127773) - 2836 * high;
    if (state <= 0) state += 2147483647;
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

/** The places that aren't hidden this time, by `draw`. */
export function shownOf(places, dropout, draw) {
  const shown = new Int32Array(places.length);
  let count = 0;
  for (let i = 0; i < places.length; i++) if (draw() >= dropout) shown[count++] = places[i];
  return shown.subarray(0, count);
}

/** What `work` makes of each, worked on once if it counts several times. Takes them out of `all`: they need much room. */
export function eachOnce(all, work) {
  const known = new Map();
  return all.splice(0).map((one) => {
    if (!known.has(one)) known.set(one, work(one));
    return known.get(one);
  });
}

/** The logarithm of the sum of the first so many numbers, whose logarithms these are. */
export function sumOfLogs(logs, count) {
  let most = -Infinity;
  for (let i = 0; i < count; i++) most = Math.max(most, logs[i]);
  if (most === -Infinity) return most;
  let sum = 0;
  for (let i = 0; i < count; i++) sum += Math.exp(logs[i] - most);
  return most + Math.log(sum);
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

/** Their order has room for so many items, and a hash. */
const MOST = 2 ** 21;

/**
 * Learns from all items once, in an order that chance sets. What chance does to an item depends on its key and the round alone, so
 * that another one changes nothing here.
 */
export function learnEach(items, round, learn) {
  if (items.length > MOST) throw new Error(`No room for ${items.length} items`);
  const order = Float64Array.from(items, ({ key }, i) => MOST * hashOf(`${key} ${round}`) + i).sort();
  for (const one of order) learn(items[one % MOST], random(Math.floor(one / MOST)));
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
