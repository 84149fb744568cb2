// Learns which words of a breath are said to the program: a linear-chain conditional random field.
import { adaGrad, averaged, hashOf, learnEach, shownOf, sumOfLogs } from './random.mjs';

const ROUNDS = 6;
const AVERAGED = 3;
/** So much of what a word shows is hidden each time, so that no single trait tells all. */
const DROPOUT = 0.3;
/** Smaller steps change nothing. */
const LEAST = 2e-3;

/**
 * `rows`: for each breath the places of what each word shows of itself, and of its turn from the word before; the part that each
 * is, and a text that tells the breath from others. `parts` is how many there are, and `placeFor` where the weight for one stands.
 */
export function learnRows(rows, { parts, places, placeFor }) {
  const items = rows.map((row) => ({ ...row, key: hashOf(row.text) }));
  const model = { weights: new Float32Array(places) };
  const adjust = adaGrad(model);
  const longest = Math.max(...rows.map(({ shown }) => shown.length));
  const scores = new Float64Array(longest * parts * parts);
  const [before, behind] = [0, 1].map(() => new Float64Array((longest + 1) * parts));
  const logs = new Float64Array(parts);

  function learn({ shown, turns, is }, draw) {
    const { length } = shown;
    const [seen, lead] = [shown, turns].map((all) => all.map((one) => shownOf(one, DROPOUT, draw)));
    scores.fill(0);
    for (let at = 0; at < length; at++)
      for (let part = 1; part < parts; part++) {
        let own = 0;
        for (const place of seen[at]) own += model.weights[placeFor(place, part)];
        for (let last = 0; last < (at ? parts : 1); last++) {
          let sum = own;
          for (const place of lead[at]) sum += model.weights[placeFor(place, part, last)];
          scores[(at * parts + last) * parts + part] = sum;
        }
      }
    // The forward-backward algorithm, by sums of the logarithms.
    for (let part = 0; part < parts; part++) {
      before[part] = scores[part];
      behind[(length - 1) * parts + part] = 0;
    }
    for (let at = 1; at < length; at++)
      for (let part = 0; part < parts; part++) {
        for (let last = 0; last < parts; last++)
          logs[last] = before[(at - 1) * parts + last] + scores[(at * parts + last) * parts + part];
        before[at * parts + part] = sumOfLogs(logs, parts);
      }
    for (let at = length - 2; at >= 0; at--)
      for (let last = 0; last < parts; last++) {
        for (let part = 0; part < parts; part++)
          logs[part] = behind[(at + 1) * parts + part] + scores[((at + 1) * parts + last) * parts + part];
        behind[at * parts + last] = sumOfLogs(logs, parts);
      }
    const all = sumOfLogs(before.subarray((length - 1) * parts), parts);
    for (let at = 0; at < length; at++)
      for (let part = 1; part < parts; part++) {
        let own = 0;
        for (let last = 0; last < (at ? parts : 1); last++) {
          const way = (at ? before[(at - 1) * parts + last] : 0) + scores[(at * parts + last) * parts + part];
          const isSo = is[at] === part && (at ? is[at - 1] : 0) === last;
          const step = Number(isSo) - Math.exp(way + behind[at * parts + part] - all);
          own += step;
          if (Math.abs(step) > LEAST) for (const place of lead[at]) adjust.weights(placeFor(place, part, last), step);
        }
        if (Math.abs(own) > LEAST) for (const place of seen[at]) adjust.weights(placeFor(place, part), own);
      }
  }

  const { weights } = averaged(model, { rounds: ROUNDS, last: AVERAGED }, (round) => learnEach(items, round, learn));
  return weights.map((weight) => weight * (1 - DROPOUT));
}
