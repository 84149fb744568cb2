/** How likely each of several options is, as a small neural network has learned it of their traits. */
import { lazily } from '../../base/lazily.ts';
import { bytesIn } from './learned.ts';

interface Learned {
  /** A line each. For each of them there are as many weights as hidden units, and one more. */
  traits: string;
  weights: string;
  step: number;
  bias: number[];
  out: number[];
}

export function rankerOf({ traits, weights, step, bias, out }: Learned): (traits: readonly string[]) => number {
  const known = lazily(() => ({
    places: new Map(traits.split('\n').map((trait, i) => [trait, i * (bias.length + 1)])),
    weights: bytesIn(weights),
  }));
  /** What speaks for an option; 0 is as likely as none. */
  return (own) => {
    const { places, weights } = known();
    const units = bias.map((one) => one / step);
    let score = 0;
    for (const trait of own) {
      const place = places.get(trait);
      if (place === undefined) continue;
      for (let i = 0; i < units.length; i++) units[i]! += weights[place + i]!;
      score += weights[place + units.length]!;
    }
    for (const [i, unit] of units.entries()) if (unit > 0) score += unit * out[i]!;
    return score * step;
  };
}
