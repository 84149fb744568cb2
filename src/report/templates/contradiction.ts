/** How surely a finding makes a ready sentence untrue, as `npm run learn` has learned it. Above 0 it rather does. */
import { lazily } from '../../base/lazily.ts';
import { memoizeByText } from '../../base/memoizeByText.ts';
import { bytesIn } from '../placing/learned.ts';
import learned from './contradictions.json';
import { mostTold, stepsTo, traitsOf } from './contradictionTraits.ts';

const weights = lazily(() => bytesIn(learned.weights));

const scoresOf = memoizeByText((finding) =>
  memoizeByText((sentenceAndSteps): number => {
    const [title = '', sentence = '', steps] = sentenceAndSteps.split('\n');
    return mostTold(traitsOf(finding, title, sentence, Number(steps)), weights(), learned.step).score;
  }),
);

/** `share`: how probable it is that the finding speaks of the section. */
export const contradiction = (finding: string, title: string, sentence: string, share: number): number =>
  scoresOf(finding)(`${title}\n${sentence.replaceAll('\n', ' ')}\n${stepsTo(share)}`);
